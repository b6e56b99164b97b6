/*
 * Sends a broken JSON body holding a key to a test daemon, then compares the log with the one
 * brief line expected.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setTimeout as delay } from 'node:timers/promises';
import { startTestDaemon } from '../testing/daemon.ts';

test('a body that does not parse is refused without a word of it in the log', async () => {
  const daemon = await startTestDaemon();
  const headers = { 'content-type': 'application/json' };
  const { status } = await daemon.api(
    'PUT',
    '/api/app-config',
    '{"apiKey": "sk-secret",}',
    headers,
  );
  assert.equal(status, 400);
  // It comes behind the answer, when the daemon finds the time.
  for (let waits = 0; waits < 500 && daemon.log.length < 3; waits += 1) await delay(20);
  await daemon.stop();
  const line = '[http] PUT /api/app-config answered 400: entity.parse.failed';
  // The first two entries are skipped. Comparing all the others exactly would expose the key in
  // any further line.
  assert.deepEqual(daemon.log.slice(2), [line]);
});
