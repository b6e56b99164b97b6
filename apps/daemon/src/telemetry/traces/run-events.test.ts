/*
 * Checks how a run's event list is boiled down to tool calls, token usage, an error text and
 * counts. The events are built in memory with timestamps that follow from their position, so an
 * expected time can be worked out from an event's place in the list.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { collectToolCalls, findUsage, pickRunError, summarizeEvents } from './run-events.ts';

/** Events 10 ms apart, the first one at 10 ms. */
const eventsOf = (...events: [event: string, data: unknown][]) =>
  events.map(([event, data], index) => ({ id: index, event, data, timestamp: (index + 1) * 10 }));

const use = (id: string | null, name?: string) =>
  ['agent', { type: 'tool_use', id, name }] as const;
const result = (toolUseId: string, more = {}) =>
  ['agent', { type: 'tool_result', toolUseId, ...more }] as const;

test('tool calls are paired with their results and lie within the run', () => {
  const events = eventsOf(
    [...use('a', 'Read')],
    [...use('b', 'Write')],
    [...use(null, 'Lost')],
    [...result('a', { content: 'text' })],
    [...result('c', { isError: true })],
    [...result('a')],
    [...use('b', 'Edit')],
  );
  // Call a spans 10 to 60 and is cut to 15 to 55; its second result has no content, so the earlier
  // text stays. The second use of b replaces the first but keeps its place, and its time of 70
  // becomes 55. A result without a use makes c.
  assert.deepEqual(
    collectToolCalls(events, { startedAt: 15, endedAt: 55 }).map(
      ({ id, name, startedAt, endedAt, output, isError }) =>
        [id, name, startedAt, endedAt, output, isError] as const,
    ),
    [
      ['a', 'Read', 15, 55, 'text', false],
      ['b', 'Edit', 55, 55, undefined, undefined],
      ['c', 'unknown', 50, 50, undefined, true],
    ],
  );
  // Counts use events, not distinct calls: the one without an id and both of b are included.
  assert.equal(summarizeEvents(events).toolCalls, 4);
});

test('the newest usage report counts alone', () => {
  const usage = (counters: unknown): [string, unknown] => [
    'agent',
    { type: 'usage', usage: counters },
  ];
  const full = usage({ input_tokens: 3, output_tokens: 4, total_tokens: 99 });
  const whole = { inputTokens: 3, outputTokens: 4, totalTokens: 7 };
  // The null report is skipped, and the total is 3 + 4, not the reported 99.
  assert.deepEqual(findUsage(eventsOf(full, usage(null))), whole);
  // A newest report with neither counter ends the search; the older, full one isn't used instead.
  assert.equal(findUsage(eventsOf(full, usage({ total_tokens: 9 }))), undefined);
  assert.equal(findUsage(eventsOf(full, usage({ input_tokens: 1 })))?.totalTokens, undefined);
});

test('the error of a run is the newest one that says something', () => {
  const events = eventsOf(
    ['error', { message: 'old', error: { message: 'x'.repeat(1001) } }],
    ['agent', { type: 'error', message: 'seen by the agent' }],
    ['error', { message: '', error: {} }],
  );
  // The last error has only empty texts and is passed over; in the older one the nested message
  // wins over "old".
  assert.equal(pickRunError(events), 'x'.repeat(1000));
  assert.equal(summarizeEvents(events).errors, 3);
});
