/*
 * Moves a mocked clock and interval ahead and back to see when `onLocalClockChange` runs its task.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { onLocalClockChange } from './wall-times.ts';

const MINUTE = 60_000;

test('a clock that was hours ahead counts as changed once it is right, a corrected one does not', (t) => {
  const start = Date.parse('2026-03-02T12:00Z');
  t.mock.timers.enable({ apis: ['setInterval'] });
  let now = 0;
  t.mock.method(Date, 'now', () => now);
  let changes = 0;
  onLocalClockChange(
    () => true,
    () => {
      changes += 1;
    },
  );
  // The first tick counts, as no zone is known yet. From 181 back to 2 is 179 minutes, over the
  // limit of 15; from 3 to 0 is within it.
  const seen = [0, 1, 180, 181, 2, 3, 0].map((minutes) => {
    now = start + minutes * MINUTE;
    t.mock.timers.tick(MINUTE);
    return changes;
  });
  assert.deepEqual(seen, [1, 1, 1, 1, 2, 2, 2]);
});
