/*
 * Checks the age limit of a context with plain numbers, then drives the routes over HTTP against a
 * started daemon. The second test is one continuous story: each step reads the state that the step
 * before left, so its calls can't be reordered.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { startTestDaemon } from '../testing/daemon.ts';
import { isFresh } from './active-context-routes.ts';

test('a context lasts five minutes', () => {
  const context = { projectId: 'p', fileName: null, ts: 1000 };
  // 1000 plus 300 000 ms is 301 000, and the limit itself still counts as fresh.
  assert.equal(isFresh(context, 301_000), true);
  assert.equal(isFresh(context, 301_001), false);
});

test('the last page to speak says what the user looks at', async (t) => {
  const daemon = await startTestDaemon();
  t.after(() => daemon.stop());
  const read = async () => (await daemon.api('GET', '/api/active')).body;
  const say = (body: unknown, headers?: Record<string, string>) =>
    daemon.api('POST', '/api/active', body, headers);

  assert.deepEqual(await read(), { active: false });
  await daemon.api('POST', '/api/projects', { id: 'p', name: 'Menu' });
  const { ts, ...said } = (await say({ projectId: 'p', fileName: '' })).body;
  assert.deepEqual(said, { active: true, projectId: 'p', fileName: null });
  // The refused request names project x, and the read after it must still give p: a rejected page
  // changes nothing.
  assert.equal((await say({ projectId: 'x' }, { origin: 'https://foreign.test' })).status, 403);
  const { ageMs, ...active } = await read();
  assert.deepEqual(active, { ...said, projectName: 'Menu', ts });
  assert.equal(typeof ageMs, 'number');

  assert.equal((await say({ active: true })).status, 400);
  const portless = await daemon.api('GET', '/api/active', undefined, {
    origin: 'http://localhost',
  });
  assert.deepEqual(portless.body, { error: 'cross-origin request rejected' });
  // The projectId sent along doesn't matter here, since active: false clears the context before it
  // is read.
  await say({ active: false, projectId: 'p' });
  assert.deepEqual(await read(), { active: false });
});
