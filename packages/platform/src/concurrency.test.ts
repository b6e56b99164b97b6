/*
 * Drives the limiter with hand-opened gates, so the order of starts depends on no timer.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createLimiter } from './concurrency.ts';

test('a limiter runs waiting tasks in order, also after a failure', async () => {
  const limited = createLimiter(2);
  const log: string[] = [];
  const gates = [0, 1, 2, 3].map(() => Promise.withResolvers<void>());
  // With a limit of 2, tasks 0 and 1 start and 2 and 3 wait.
  const results = gates.map((gate, index) =>
    limited(async () => {
      log.push(`start ${index}`);
      await gate.promise;
      if (index === 0) throw new Error('failed');
      log.push(`end ${index}`);
    }),
  );
  // Task 0 fails first, and its slot must still pass to task 2.
  gates[0]?.resolve();
  await assert.rejects(results[0] ?? Promise.resolve(), { message: 'failed' });
  for (const gate of gates.slice(1)) gate.resolve();
  await Promise.all(results.slice(1));
  assert.deepEqual(log.slice(0, 3), ['start 0', 'start 1', 'start 2']);
  assert.equal(log.filter((line) => line.startsWith('end')).length, 3);
});
