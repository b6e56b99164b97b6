/*
 * Drives the memory routes over HTTP against a real daemon process, with fake agents and a fake
 * model provider standing in for the outside. All tests share one daemon, one data folder and one
 * provider, so their order matters: the first leaves a "Board run" entry that the second still
 * looks for in the index, and it also replaces the daemon that later tests talk to.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { setTimeout as delay } from 'node:timers/promises';
import { startTestDaemon, type TestDaemon } from '../testing/daemon.ts';
import { fakeAgentRuns, installFakeAgents } from '../testing/fake-agents.ts';
import { sendJson, startFakeProvider } from '../testing/model-provider.ts';
import type { ExtractionAttempt } from './extraction/extraction-log.ts';

const KEY = 'sk-secret-0123456789';
/**
 * Has no description on purpose: the prompt must then show "(no description)".
 */
const proposed = (name: string) =>
  JSON.stringify({ entries: [{ type: 'reference', name, body: 'On Linear.' }] });

/** Every form of answer at once: each protocol reads its own. */
const answerOf = (text: string) => ({
  choices: [{ message: { content: text } }],
  content: [{ type: 'text', text }],
  candidates: [{ content: { parts: [{ text }] } }],
});

let folder: string;
let record: string;
let dataDir: string;
let daemon: TestDaemon;
let provider: Awaited<ReturnType<typeof startFakeProvider>>;

// The provider has to run before the daemon starts, since `start` puts its URL into the
// environment. The first path segment names the proposed entry, so `/run/v1/messages` yields
// "Board run" and shows which base URL was called. Paths under `/refuse` get a 401 that repeats
// the key and the headers, which gives the redaction something to remove.
before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-memory-routes-'));
  record = join(folder, 'record.jsonl');
  dataDir = join(folder, 'data');
  await installFakeAgents(join(folder, 'bin'), { claude: 'claude', qwen: 'plain' });
  provider = await startFakeProvider(({ path, headers }, response) => {
    if (path.startsWith('/refuse')) sendJson(response, 401, { error: `bad key ${KEY}`, headers });
    else sendJson(response, 200, answerOf(proposed(`Board ${path.split('/')[1]}`)));
  });
  daemon = await start();
});

after(async () => {
  await daemon.stop();
  await provider.stop();
  await rm(folder, { recursive: true, force: true });
});

/**
 * Uses the same `dataDir` at each call, so a second daemon finds what the first one wrote.
 */
const start = () =>
  startTestDaemon({
    dataDir,
    path: [join(folder, 'bin')],
    env: {
      FAKE_AGENT_RECORD: record,
      ANTHROPIC_API_KEY: KEY,
      ANTHROPIC_BASE_URL: `${provider.url}/run`,
    },
  });

/**
 * Reads the event stream to its end before looking at the record, so that the agent's input has
 * been written by then. The last run in the record is the one just made.
 */
async function promptOfTurn(agentId: string, message: string): Promise<string> {
  const { body } = await daemon.api('POST', '/api/runs', { agentId, projectId: 'p', message });
  await Array.fromAsync(daemon.events(`/api/runs/${body['runId']}/events`));
  return (await fakeAgentRuns(record)).at(-1)?.input ?? '';
}

/**
 * Extraction goes on after the request that caused it was answered, so this polls every 10 ms
 * until the first attempt in the list is of the given kind and no longer running.
 */
async function endedAttempt(kind: string): Promise<ExtractionAttempt> {
  for (;;) {
    const { body } = await daemon.api<{ extractions: ExtractionAttempt[] }>(
      'GET',
      '/api/memory/extractions',
    );
    const attempt = body.extractions[0];
    if (attempt?.kind === kind && attempt.phase !== 'running') return attempt;
    await delay(10);
  }
}

test('what a user tells in one chat stands in the next prompt, also after a crash', async () => {
  // The wording differs from the message itself, so the match proves that the memory was written
  // before the prompt of this same turn was put together.
  assert.match(
    await promptOfTurn('claude', '记住: 标题用 "Inter" 字体'),
    /备忘：标题用 "Inter" 字体/,
  );
  assert.equal((await endedAttempt('llm')).phase, 'success');
  const asked = provider.requests.at(-1)?.body.messages[0].content;
  assert.match(asked, /## User message\n记住: .*\n\n## Assistant reply\nHello from the agent\./);

  // SIGKILL leaves the daemon no chance to save anything on the way out: what the next one knows
  // must already be on disk.
  daemon.child.kill('SIGKILL');
  await once(daemon.child, 'close');
  await daemon.stop();
  daemon = await start();
  // Another agent than before: memory belongs to the user, not to one agent.
  const prompt = await promptOfTurn('qwen', 'Make a page');
  assert.match(prompt, /备忘：标题用 "Inter" 字体/);
  assert.match(prompt, /\*\*Board run\*\* — \(no description\)\n {2}On Linear\./);
});

test('entries are written, edited and removed; their files are the same thing', async () => {
  const entry = { type: 'user', name: 'Tone', body: 'Short.' };
  // `My-Note` doesn't have the form of an id, so the id comes from type and name: `user_tone`.
  const saved = await daemon.api('PUT', '/api/memory/My-Note', entry);
  assert.equal((saved.body['entry'] as { id: string }).id, 'user_tone');
  // The new text has no front matter, so the title falls back to the id, as the match below
  // expects.
  await writeFile(join(dataDir, 'memory', 'user_tone.md'), 'Shorter.');
  const { body } = await daemon.api('GET', '/api/memory/system-prompt');
  assert.match(String(body['body']), /\*\*user_tone\*\* .*\n {2}Shorter\./);
  assert.deepEqual((await daemon.api('DELETE', '/api/memory/user_tone')).body, { ok: true });

  // The array sent to POST counts as an empty object and fails for want of a name. The PUT shows
  // that `index` reaches its own route and isn't taken for an entry id.
  const refusals: [method: string, path: string, body: unknown, status: number, error: string][] = [
    ['GET', '/api/memory/Bad-Id', undefined, 404, 'memory not found'],
    ['POST', '/api/memory', [], 400, 'memory entry requires `name` and a valid `type`'],
    ['PUT', '/api/memory/index', { text: 'x' }, 400, 'memory index text required'],
  ];
  for (const [method, path, sent, status, error] of refusals) {
    const answer = await daemon.api(method, path, sent);
    assert.deepEqual([answer.status, answer.body], [status, { error }]);
  }
  assert.match(await readFile(join(dataDir, 'memory', 'MEMORY.md'), 'utf8'), /Board run/);
});

test('the stored key stays until it is replaced, and is never shown', async () => {
  const patch = async (extraction: unknown) => {
    const { body } = await daemon.api<{ extraction: Record<string, unknown> | null }>(
      'PATCH',
      '/api/memory/config',
      { extraction },
    );
    return body.extraction;
  };
  const first = await patch({ provider: 'openai', apiKey: KEY, model: 'm' });
  assert.deepEqual([first?.['apiKeyTail'], first?.['model']], ['6789', 'm']);
  // The key is left out and stays; the model is left out too, but comes back empty.
  const kept = await patch({ provider: 'openai' });
  assert.deepEqual([kept?.['apiKeyConfigured'], kept?.['model']], [true, '']);
  assert.equal((await patch({ provider: 'openai', apiKey: '' }))?.['apiKeyConfigured'], false);
  // Stores a key again, so that the change of provider below has one to drop.
  await patch({ provider: 'openai', apiKey: KEY });
  assert.equal((await patch({ provider: 'anthropic' }))?.['apiKeyConfigured'], false);
  assert.equal(await patch({ provider: 'mistral' }), null);
});

test('each provider is asked in its own way, and followed on the event stream', async () => {
  const events = daemon.events('/api/memory/events');
  // Waiting for this event ensures that the listeners are attached before the first extraction
  // starts.
  assert.equal((await events.next()).value?.event, 'connected');
  // The model name `m 1` shows the escaping where it is part of the path. Google takes the key in
  // the query, so its case names no header.
  const cases: [kind: string, path: string, header: string][] = [
    ['anthropic', '/anthropic/v1/messages', 'x-api-key'],
    ['openai', '/openai/v1/chat/completions', 'authorization'],
    ['ollama', '/ollama/v1/chat/completions', 'authorization'],
    ['azure', '/azure/openai/deployments/m%201/chat/completions?api-version=2024-10-21', 'api-key'],
    ['google', `/google/v1beta/models/m%201:generateContent?key=${KEY}`, ''],
  ];
  for (const [kind, path, header] of cases) {
    const answer = await daemon.api('POST', '/api/memory/extract', {
      userMessage: 'The board is on Linear',
      assistantMessage: 'Noted',
      chatProvider: {
        provider: kind,
        apiKey: KEY,
        baseUrl: `${provider.url}/${kind}/`,
        model: 'm 1',
      },
    });
    // The answer comes before the model's, so it can't list what will be written.
    assert.deepEqual(answer.body, { changed: [], attemptedLLM: true });
    const change = await events.next();
    assert.deepEqual([change.value?.event, change.value?.data.kind], ['extraction', 'llm']);
    // Skips events until the attempt succeeds. The next case expects its own extraction event
    // first, so success has to be the last event of an attempt.
    while ((await events.next()).value?.data.phase !== 'success');
    const request = provider.requests.at(-1);
    assert.equal(request?.path, path);
    // The optional `Bearer ` lets one pattern cover the authorization header and the plain key
    // headers.
    if (header) assert.match(String(request?.headers[header]), new RegExp(`^(Bearer )?${KEY}$`));
    assert.deepEqual((await endedAttempt('llm')).writtenIds, [`reference_board_${kind}`]);
  }
  await events.return(undefined);
});

test('a refused or unreachable provider fails the attempt without telling the key', async () => {
  const cases: [kind: string, baseUrl: string, error: RegExp][] = [
    ['google', `${provider.url}/refuse`, /^google 401: .*bad key \[REDACTED\]/],
    ['openai', 'http://127.0.0.1:9', /^fetch failed \(/],
    ['openai', 'http://10.0.0.1', /^Internal IPs blocked$/],
    ['google', 'nowhere', /^Invalid baseUrl$/],
  ];
  for (const [kind, baseUrl, error] of cases) {
    // Without this, `endedAttempt` could return the finished attempt of the case before.
    await daemon.api('DELETE', '/api/memory/extractions');
    await daemon.api('POST', '/api/memory/extract', {
      userMessage: 'x',
      assistantMessage: 'y',
      chatProvider: { provider: kind, apiKey: KEY, baseUrl },
    });
    const attempt = await endedAttempt('llm');
    assert.equal(attempt.phase, 'failed');
    assert.match(attempt.error ?? '', error);
  }
  assert.ok(!daemon.log.some((line) => line.includes(KEY)));
});
