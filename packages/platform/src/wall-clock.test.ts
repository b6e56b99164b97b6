/*
 * Drives atWallClock with mocked timers and a mocked clock, so that a month passes at once.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { atWallClock } from './wall-clock.ts';

test('a task waits for the wall clock, however far away, and can be cancelled', (t) => {
  t.mock.timers.enable({ apis: ['setTimeout', 'Date'], now: 0 });
  const month = 30 * 24 * 3_600_000; // longer than a single timer can wait
  let fired = 0;
  atWallClock({ epochMilliseconds: month }, () => fired++);
  const cancel = atWallClock({ epochMilliseconds: month }, () => fired++);
  t.mock.timers.tick(120_000);
  assert.equal(fired, 0);
  cancel();
  // Moves the clock without running timers; the pending sleep notices the new time when the next
  // tick ends it.
  t.mock.timers.setTime(month); // the machine slept
  t.mock.timers.tick(60_000);
  assert.equal(fired, 1);
});
