/*
 * Checks that `loadOnce` forgets a failed load but shares a successful one.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { loadOnce } from './on-demand.ts';

test('what could not be loaded is tried again, what is loaded stays', async () => {
  let calls = 0;
  const load = loadOnce(async () => {
    calls += 1;
    if (calls === 1) throw new Error('too many open files');
    return calls;
  });
  await assert.rejects(load(), /too many/);
  // Both calls get the same pending promise, so the counter stops at 2.
  assert.deepEqual(await Promise.all([load(), load()]), [2, 2]);
  assert.equal(await load(), 2);
});
