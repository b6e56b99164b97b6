/*
 * Checks the events made from Qoder's output, case by case, each with a handler of its own. The
 * output is handed over in the smallest possible pieces, so every case also tests that lines and
 * characters are put together again across calls.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AgentEvent } from '@vantrel/contracts/agent-events';
import { createQoderStreamHandler } from './qoder.ts';

/**
 * `JSON.stringify` leaves out undefined values: without an error the key is missing, and without
 * content `message` is an empty object.
 */
const assistant = (content: unknown, error?: unknown) => ({
  type: 'assistant',
  message: { content },
  error,
});
const thinking = { type: 'thinking', thinking: 'hm' };
const loggedOut = {
  type: 'result',
  is_error: true,
  stop_reason: 'stop_sequence',
  result: 'Not logged in',
};
/**
 * Has no `result` text, so the expected error message is built from the stop reason instead.
 */
const tooMany = { type: 'result', is_error: true, stop_reason: 'max_turns' };

/**
 * Shared by both failed results, which differ in their stop reason. `as const` keeps `type` a
 * literal, as the event type requires.
 */
const failedUsage = {
  type: 'usage' as const,
  usage: null,
  costUsd: null,
  durationMs: null,
  isError: true,
};

/**
 * Reasoning arrives in two messages, yet `thinking_start` is expected once, so the handler must
 * remember it between records.
 */
const cases: { name: string; records: unknown[]; events: AgentEvent[] }[] = [
  {
    name: 'reasoning starts once a run; several texts stay in order',
    records: [assistant([thinking]), assistant([thinking, { text: 'a' }, { text: 'ü' }])],
    events: [
      { type: 'thinking_start' },
      { type: 'thinking_delta', delta: 'hm' },
      { type: 'thinking_delta', delta: 'hm' },
      { type: 'text_delta', delta: 'a' },
      { type: 'text_delta', delta: 'ü' },
    ],
  },
  {
    name: 'an error counts only for a message without text',
    records: [assistant([{ text: 'a' }], 'ignored'), assistant(undefined, 'no login')],
    events: [
      { type: 'text_delta', delta: 'a' },
      { type: 'error', message: 'no login', raw: JSON.stringify(assistant(undefined, 'no login')) },
    ],
  },
  {
    name: 'a failed result gives usage, then the error in its own words',
    records: [tooMany, loggedOut],
    events: [
      { ...failedUsage, stopReason: 'max_turns' },
      { type: 'error', message: 'Qoder run failed: max_turns', raw: JSON.stringify(tooMany) },
      { ...failedUsage, stopReason: 'stop_sequence' },
      { type: 'error', message: 'Not logged in', raw: JSON.stringify(loggedOut) },
    ],
  },
  {
    name: 'records of other kinds and lists are raw, null is nothing',
    records: [{ type: 'user' }, null, []],
    events: [
      { type: 'raw', line: '{"type":"user"}' },
      { type: 'raw', line: '[]' },
    ],
  },
];

for (const { name, records, events } of cases) {
  test(`Qoder: ${name}`, () => {
    const seen: AgentEvent[] = [];
    const output = createQoderStreamHandler((event) => seen.push(event));
    // No line end follows the last record, so it can't be complete until `flush` is called.
    const bytes = Buffer.from(records.map((record) => JSON.stringify(record)).join('\n'));
    // `ü` takes two bytes in UTF-8 and is split over two calls; decoding each piece by itself
    // would garble it.
    for (const byte of bytes) output.feed(Uint8Array.of(byte));
    output.flush();
    assert.deepEqual(seen, events);
  });
}
