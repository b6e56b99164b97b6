/*
 * Runs the extraction log through one long scenario, with a subscriber that collects the phase of
 * each event. The steps share the module's list of records, so their order matters. Waiting for
 * the next turn lets the queued events arrive.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { setImmediate as nextTurn } from 'node:timers/promises';
import { memoryEvents } from '../events.ts';
import {
  clearExtractions,
  listExtractions,
  markFailed,
  markProvider,
  markSuccess,
  removeExtraction,
  startExtraction,
} from './extraction-log.ts';

test('the log keeps the newest attempts and tells of each change later', async () => {
  const phases: string[] = [];
  memoryEvents.on('extraction', ({ phase }) => phases.push(phase));
  const first = startExtraction({ userMessage: `${'a'.repeat(118)}  ${'b'.repeat(80)}` });
  markProvider(first, { kind: 'openai', model: 'm', credentialSource: 'env' });
  // The line break becomes one space, so "one two " takes 8 characters, 231 x follow, and the
  // ellipsis makes it 240.
  markFailed(first, new Error(`one\r\ntwo ${'x'.repeat(300)}`));
  assert.deepEqual(phases, []);
  await nextTurn();
  // Three changes give three events, all 'failed', because each event reads the record at
  // delivery.
  assert.deepEqual(phases, ['failed', 'failed', 'failed']);
  const [record] = listExtractions();
  assert.equal(record?.userMessagePreview, `${'a'.repeat(118)}…`);
  assert.match(record?.error ?? '', /^one two x{231}…$/);

  // Twenty more attempts fill the log and push out the first, so marking or removing it below has
  // no effect.
  const others = Array.from({ length: 20 }, (_, number) =>
    startExtraction({ userMessage: String(number) }),
  );
  assert.deepEqual(
    listExtractions().map(({ id }) => id),
    others.toReversed(),
  );
  await nextTurn();
  phases.length = 0;
  markSuccess(first, { writtenCount: 1, writtenIds: ['x'] });
  assert.equal(removeExtraction(first), 0);
  assert.equal(removeExtraction(others[0] ?? ''), 1);
  assert.equal(clearExtractions(), 19);
  assert.equal(clearExtractions(), 0);
  await nextTurn();
  assert.deepEqual(phases, ['deleted', 'cleared']);
});
