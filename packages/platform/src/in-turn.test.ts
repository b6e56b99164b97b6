/*
 * Checks the queue of `inTurn` by recording when each task begins and ends.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inTurn } from './in-turn.ts';

test('tasks of one key never overlap and outlive a failure; other keys do not wait', async () => {
  const events: string[] = [];
  const task = (name: string) => async () => {
    events.push(`${name} begins`);
    await new Promise((done) => setTimeout(done, 5));
    events.push(`${name} ends`);
    if (name === 'first') throw new Error('first failed');
    return name;
  };
  const first = inTurn('a', task('first'));
  // Queued while the first task is pending, it must still run after that one rejects.
  const second = inTurn('a', task('second'));
  const other = inTurn('b', async () => events.push('other'));
  await assert.rejects(first, /first failed/);
  assert.equal(await second, 'second');
  await other;
  assert.deepEqual(
    events.filter((each) => each !== 'other'),
    ['first begins', 'first ends', 'second begins', 'second ends'],
  );
  // The other key's task needs no timer, so it is recorded while the first still waits its 5 ms.
  assert.ok(events.indexOf('other') < events.indexOf('first ends'));
});
