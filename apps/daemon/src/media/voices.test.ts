/*
 * Runs the voice listing against a local HTTP server that records what it is asked and replies
 * with whatever the test has set. The single test is a sequence: no key, a refused key, a good
 * answer, cached calls, then another key. The recorded requests are compared at the end, which
 * shows the calls that were served from the cache.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { createServer } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { writeConfig } from './credentials.ts';
import { listElevenLabsVoiceOptions } from './voices.ts';

let root: string;
const asked: [url: string | undefined, key: unknown][] = [];
/**
 * Has to be set before the first request arrives, as the server reads it while replying.
 */
let answer: { status: number; body: string };
const provider = createServer((request, response) => {
  asked.push([request.url, request.headers['xi-api-key']]);
  response.writeHead(answer.status).end(answer.body);
});

before(async () => {
  root = await mkdtemp(join(tmpdir(), 'vx-voices-'));
  // The first assertion needs a run without a key, whatever the environment of the machine holds.
  delete process.env['VX_ELEVENLABS_API_KEY'];
  delete process.env['ELEVENLABS_API_KEY'];
  process.env['VX_MEDIA_CONFIG_DIR'] = root;
  // Port 0 lets the system choose a free port, which can be read once the server listens.
  await once(provider.listen(0, '127.0.0.1'), 'listening');
});
after(async () => {
  provider.close();
  await rm(root, { recursive: true, force: true });
});

test('voices come from the account of the stored key, once in ten minutes', async () => {
  await assert.rejects(listElevenLabsVoiceOptions(root), /^Error: no ElevenLabs API key/);
  const address = provider.address();
  const port = typeof address === 'object' ? address?.port : undefined;
  // The address ends in a slash on purpose: the recorded paths must still start with a single one.
  const useKey = (apiKey: string) =>
    writeConfig(root, {
      providers: { elevenlabs: { apiKey, baseUrl: `http://127.0.0.1:${port}/` } },
    });
  await useKey('one');
  answer = { status: 401, body: 'x'.repeat(300) };
  await assert.rejects(listElevenLabsVoiceOptions(root), {
    message: `elevenlabs voices 401: ${'x'.repeat(240)}`,
  });

  const voices = [
    { voice_id: ' a ', name: ' ', labels: { accent: ' Irish ', age: 4 }, preview_url: 'http://p' },
    { voice_id: 'b', name: 'Bea', category: 'cloned', labels: { age: ' ' } },
    { voice_id: ' ', name: 'nobody' },
    null,
  ];
  answer = { status: 200, body: JSON.stringify({ voices }) };
  const expected = [
    { voiceId: 'a', name: 'a', labels: { accent: 'Irish' }, previewUrl: 'http://p' },
    { voiceId: 'b', name: 'Bea', category: 'cloned' },
  ];
  const first = await listElevenLabsVoiceOptions(root, { limit: 250 });
  assert.deepEqual(first, expected);
  // Changes the returned labels, so the next call shows that the cache keeps a copy of its own.
  Object.assign(first[0]?.labels ?? {}, { accent: 'changed' });
  assert.deepEqual(await listElevenLabsVoiceOptions(root), expected);
  await listElevenLabsVoiceOptions(root, { limit: 7.9 });
  await listElevenLabsVoiceOptions(root, { limit: -1 });
  await useKey('two');
  await listElevenLabsVoiceOptions(root);
  // The first request is the refused one, which was not cached. The limit of 250 became 100, so
  // the call without a limit shares its entry and leaves no line here.
  assert.deepEqual(asked, [
    ['/v2/voices?page_size=100', 'one'],
    ['/v2/voices?page_size=100', 'one'],
    ['/v2/voices?page_size=7', 'one'],
    ['/v2/voices?page_size=1', 'one'],
    ['/v2/voices?page_size=100', 'two'],
  ]);
});
