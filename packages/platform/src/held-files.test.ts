/*
 * Checks, with the platform passed in, that `onceReleased` repeats a task failing with EPERM on
 * win32 until its third call succeeds, and rejects at once on darwin.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { onceReleased } from './held-files.ts';

test('only Windows is asked again for a file that is held', async () => {
  const heldTwice = () => {
    let calls = 0;
    return async () => {
      calls += 1;
      if (calls < 3) throw Object.assign(new Error('held'), { code: 'EPERM' });
      return calls;
    };
  };
  assert.equal(await onceReleased(heldTwice(), 'win32'), 3);
  await assert.rejects(onceReleased(heldTwice(), 'darwin'), { code: 'EPERM' });
});
