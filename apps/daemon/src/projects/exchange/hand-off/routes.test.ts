/*
 * Exercises the finalize route end to end, with a real test daemon talking to a fake model
 * provider, and checks the transcript shortening directly. Both servers are shared by all tests,
 * so each test uses its own project and sets `reply` to script the provider before it sends a
 * request. The assertions look at the HTTP answer, at what the provider was sent and at the files
 * left in the project folder.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { mkdir, readdir, readFile, readlink, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { startTestDaemon, type TestDaemon } from '../../../testing/daemon.ts';
import {
  type ProviderReply,
  sendJson,
  startFakeProvider,
} from '../../../testing/model-provider.ts';
import { truncateTranscriptForPrompt } from './synthesis-prompt.ts';

const KEY = 'key-of-the-user';

let daemon: TestDaemon;
let provider: Awaited<ReturnType<typeof startFakeProvider>>;
/**
 * The handler given to the provider below reads this variable on each request, so assigning it
 * changes the answers of the running server.
 */
let reply: ProviderReply;
before(async () => {
  daemon = await startTestDaemon();
  provider = await startFakeProvider((request, response) => reply(request, response));
});
after(async () => {
  await daemon.stop();
  await provider.stop();
});

/**
 * The leading `thinking` block has no text and must be skipped. The usage leaves out the output
 * tokens, which the result then has to report as 0.
 */
const documentOf = (...texts: string[]) => ({
  content: [{ type: 'thinking' }, ...texts.map((text) => ({ type: 'text', text }))],
  usage: { input_tokens: 12 },
});

/**
 * `body` is spread last, so a test can replace any of the default fields with a bad one. The path
 * and trailing slash in `baseUrl` check how the API path is appended.
 */
const finalize = (id: string, body: object = {}) =>
  // biome-ignore lint/suspicious/noExplicitAny: each test knows the form of the answers it asks for
  daemon.api<any>('POST', `/api/projects/${id}/finalize/anthropic`, {
    apiKey: KEY,
    model: 'm',
    baseUrl: `${provider.url}/proxy/`,
    ...body,
  });

/**
 * Makes the folder itself, so that a test can put files there before the first finalize.
 */
async function createProject(id: string, fields: object = {}): Promise<string> {
  await daemon.api('POST', '/api/projects', { id, name: id, ...fields });
  const folder = join(daemon.dataDir, 'projects', id);
  await mkdir(folder, { recursive: true });
  return folder;
}

test('the model sees the design system and the artifact on screen, and writes DESIGN.md', async () => {
  const system = join(daemon.dataDir, 'design-systems', 'mine');
  await mkdir(system);
  await writeFile(join(system, 'DESIGN.md'), 'Only green.');
  const folder = await createProject('p', { designSystemId: 'mine' });
  // Both pages have a manifest and therefore both qualify; the active tab set below is what makes
  // `open.html` the expected one.
  for (const name of ['open', 'newer']) {
    await writeFile(join(folder, `${name}.html`), `<p>${name}</p>`);
    await writeFile(join(folder, `${name}.html.artifact.json`), '{}');
  }
  await daemon.api('PUT', '/api/projects/p/tabs', { tabs: ['open.html'], active: 'open.html' });

  reply = (_request, response) => sendJson(response, 200, documentOf('# DESIGN', '.md'));
  const { status, body } = await finalize('p');
  assert.equal(status, 200, JSON.stringify(body));
  // The two text blocks are joined without a separator: `# DESIGN` has 8 bytes and `.md` has 3,
  // hence 11. `updatedAt` is null because the manifests are empty objects.
  assert.deepEqual(body, {
    designMdPath: join(folder, 'DESIGN.md'),
    bytesWritten: 11,
    model: 'm',
    inputTokens: 12,
    outputTokens: 0,
    artifact: { name: 'open.html', updatedAt: null },
    transcriptMessageCount: 0,
    designSystemId: 'mine',
  });
  assert.equal(await readFile(body.designMdPath, 'utf8'), '# DESIGN.md');

  const request = provider.requests.at(-1);
  assert.equal(request?.path, '/proxy/v1/messages');
  assert.equal(request?.headers['x-api-key'], KEY);
  assert.equal(request?.body.max_tokens, 16_000);
  const prompt = request?.body.messages[0].content;
  assert.match(prompt, /^## Active design system: mine\nOnly green\.$/m);
  assert.match(prompt, /^## Current artifact: open\.html\n<p>open<\/p>$/m);
  // Even without a message the exported transcript has a header line, and it reaches the prompt.
  assert.match(prompt, /^\{"kind":"header",.*"projectId":"p"/m);
});

test("a linked folder's own DESIGN.md is kept beside the new one", async () => {
  const baseDir = join(daemon.folder, 'site');
  await mkdir(baseDir);
  await writeFile(join(baseDir, 'DESIGN.md'), 'by hand');
  const imported = await daemon.api<{ project: { id: string } }>('POST', '/api/import/folder', {
    baseDir,
  });
  reply = (_request, response) => sendJson(response, 200, documentOf('by the model'));
  assert.equal((await finalize(imported.body.project.id)).status, 200);
  const [backup = '', ...rest] = await readdir(baseDir);
  // Exactly two entries remain, so the lock file is gone again as well.
  assert.deepEqual(rest, ['DESIGN.md']);
  assert.match(backup, /^DESIGN\.backup-.+Z\.md$/);
  assert.equal(await readFile(join(baseDir, backup), 'utf8'), 'by hand');
  assert.equal(await readFile(join(baseDir, 'DESIGN.md'), 'utf8'), 'by the model');

  // A cloned folder may point anywhere: what lies there must not be copied into the project.
  await Promise.all([rm(join(baseDir, backup)), rm(join(baseDir, 'DESIGN.md'))]);
  await symlink('/etc/hostname', join(baseDir, 'DESIGN.md'));
  assert.equal((await finalize(imported.body.project.id)).status, 200);
  // The only entries are links or files made by this run, and the first must be the backup.
  // `readlink` would reject if the target's content had been copied into a plain file.
  const [link = ''] = await readdir(baseDir);
  assert.equal(await readlink(join(baseDir, link)), '/etc/hostname');
});

test("a provider's failure is told without the key and leaves the project free", async () => {
  const folder = await createProject('failing');
  // Each case lists the statuses that the provider gives in turn, its body, and the status and
  // code the client should see. A 400 is not asked again and becomes 502; after 503 a second
  // attempt is made, and its 429 is what counts.
  const cases: [statuses: number[], body: unknown, status: number, code: string][] = [
    [[401], { said: KEY }, 401, 'UNAUTHORIZED'],
    [[400], { said: KEY }, 502, 'UPSTREAM_UNAVAILABLE'],
    [[503, 429], { said: KEY }, 429, 'RATE_LIMITED'],
    [[200], { content: [{ type: 'tool_use' }] }, 502, 'UPSTREAM_UNAVAILABLE'],
    [[200], KEY, 502, 'UPSTREAM_UNAVAILABLE'],
  ];
  for (const [statuses, upstream, status, code] of cases) {
    const asked = provider.requests.length;
    reply = (_request, response) => {
      // The current request is already in the list when this runs, so the first one gives `asked +
      // 1 - asked - 1`, which is 0. A request beyond the listed statuses would get 500.
      const index = provider.requests.length - asked - 1;
      response.writeHead(statuses[index] ?? 500);
      response.end(typeof upstream === 'string' ? upstream : JSON.stringify(upstream));
    };
    const answer = await finalize('failing');
    assert.deepEqual([answer.status, answer.body.error.code], [status, code]);
    // Proves the number of attempts: two for the 503, one for the others.
    assert.equal(provider.requests.length - asked, statuses.length);
    // The parser would quote the beginning of the key.
    assert.doesNotMatch(JSON.stringify(answer.body), /key-of/);
  }
  // The transcript is exported before the model is asked, so it stays. Neither a lock file nor a
  // `DESIGN.md` may be left.
  assert.deepEqual(await readdir(folder), ['.transcript.jsonl']);
  assert.doesNotMatch(daemon.log.join('\n'), /key-of/);
});

test('one synthesis at a time; it ends when its client leaves', { timeout: 10_000 }, async () => {
  const folder = await createProject('busy');
  const asked = Promise.withResolvers<void>();
  const dropped = Promise.withResolvers<void>();
  // Never answers, which keeps the first synthesis waiting and its lock held until the client
  // leaves.
  reply = (_request, response) => {
    once(response, 'close').then(() => dropped.resolve());
    asked.resolve();
  };
  const client = new AbortController();
  const first = fetch(`${daemon.url}/api/projects/busy/finalize/anthropic`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ apiKey: KEY, model: 'm', baseUrl: provider.url }),
    signal: client.signal,
  });
  // The lock is taken before the provider is asked, so from this moment the second request is
  // certain to find it held.
  await asked.promise;
  const second = await finalize('busy');
  assert.deepEqual([second.status, second.body.error.code], [409, 'CONFLICT']);

  client.abort();
  await assert.rejects(first);
  // Resolves only if the daemon passes the client's departure on by closing its own connection to
  // the provider.
  await dropped.promise;
  reply = (_request, response) => sendJson(response, 200, documentOf('done'));
  // The lock is released shortly after the connection drops, and nothing announces it, so the
  // folder is polled. The test's time limit ends the loop if the lock stays.
  while ((await readdir(folder)).includes('.finalize.lock')) await new Promise(setImmediate);
  assert.equal((await finalize('busy')).status, 200);
});

test('a request that cannot work is refused before the provider hears of it', async () => {
  const cases: [body: object, status: number, message: string][] = [
    [{ apiKey: ' ' }, 400, 'apiKey is required'],
    [{ baseUrl: 'http://10.0.0.1' }, 403, 'Internal IPs blocked'],
    [{ baseUrl: 'ftp://example.com' }, 400, 'Only http/https allowed'],
    [{ maxTokens: 0 }, 400, 'maxTokens must be a positive number when provided'],
    [{}, 404, 'project not found'],
  ];
  // The project `none` does not exist. The body is checked before the project is looked up, so
  // only the last case, with a valid body, gets as far as 404.
  for (const [body, status, message] of cases) {
    const answer = await finalize('none', body);
    assert.deepEqual([answer.status, answer.body.error.message], [status, message]);
  }
});

test('a long transcript keeps its beginning and its end', () => {
  // `ü` takes two bytes in UTF-8, so a limit counted in characters would fail the byte checks
  // below.
  const lines = Array.from({ length: 100 }, (_, index) => `line ${index} ü`);
  const transcript = `header\n${lines.join('\n')}\n`;
  assert.equal(truncateTranscriptForPrompt(transcript, Buffer.byteLength(transcript)), transcript);

  const cut = truncateTranscriptForPrompt(transcript, 300);
  assert.ok(Buffer.byteLength(cut) <= 300);
  const parts = cut.split('\n');
  const at = parts.findIndex((line) => line.startsWith('{'));
  const { omittedBytes } = JSON.parse(parts[at] ?? '');
  // The transcript ends in a newline, which makes the last part empty and puts the last real line
  // at -2.
  assert.deepEqual([parts[0], parts[1], parts.at(-2)], ['header', 'line 0 ü', 'line 99 ü']);
  // Without the marker line, what remains is exactly the kept text, so the reported count must
  // equal the difference in bytes.
  const kept = parts.toSpliced(at, 1).join('\n');
  assert.equal(omittedBytes, Buffer.byteLength(transcript) - Buffer.byteLength(kept));
});
