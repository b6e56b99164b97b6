/*
 * Feeds Claude Code records to the stream handler and compares the events that come out. The
 * helpers build records as partial or whole messages, and read sends them through a fresh handler,
 * so no state passes from one test to another. The cases cover how pieces and whole messages are
 * matched, the other kinds of records, and the cutting of chunks into lines.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AgentEvent } from '@vantrel/contracts/agent-events';
import { createClaudeStreamHandler } from './claude.ts';

function read(...records: unknown[]): AgentEvent[] {
  const events: AgentEvent[] = [];
  const output = createClaudeStreamHandler((event) => events.push(event));
  for (const record of records) output.feed(`${JSON.stringify(record)}\n`);
  output.flush();
  return events;
}

const streamed = (event: object) => ({ type: 'stream_event', event });
const delta = (index: number, piece: object) =>
  streamed({ type: 'content_block_delta', index, delta: piece });
/**
 * A message as it arrives whole, with all its blocks.
 */
const whole = (id: string, ...content: object[]) => ({
  type: 'assistant',
  message: { id, content },
});

test('a message that came in pieces adds only its unannounced tool calls when it arrives whole', () => {
  // The input says "whole" so that the events show their source: a call put together from pieces
  // has the path "x" instead.
  const call = (id: string) => ({ type: 'tool_use', id, name: 'Read', input: { path: 'whole' } });
  const start = (index: number, block: object) =>
    streamed({ type: 'content_block_start', index, content_block: block });
  const json = (index: number, text: string) =>
    delta(index, { type: 'input_json_delta', partial_json: text });
  const stop = (index: number) => streamed({ type: 'content_block_stop', index });

  // Block 1 is never started, yet its text counts. "blank" gets no input pieces and "broken" only
  // half an object, so both wait for the whole message. "early" is announced by a whole message
  // while its block is still open, and the stop that follows must not announce it again.
  const events = read(
    streamed({ type: 'message_start', message: { id: 'm1' }, ttft_ms: 850 }),
    start(0, { type: 'thinking' }),
    delta(0, { type: 'thinking_delta', thinking: 'hm' }),
    stop(0),
    delta(1, { type: 'text_delta', text: 'Hel' }),
    delta(1, { type: 'text_delta', text: 'lo' }),
    start(2, call('pieces')),
    json(2, '{"path":'),
    json(2, '"x"}'),
    stop(2),
    start(3, call('blank')),
    stop(3),
    start(4, call('broken')),
    json(4, '{"path"'),
    stop(4),
    whole(
      'm1',
      { type: 'thinking', thinking: 'hm' },
      { type: 'text', text: 'Hello' },
      call('pieces'),
      call('blank'),
      call('broken'),
    ),
    start(5, call('early')),
    json(5, '{"path":"x"}'),
    whole('m1', call('early')),
    stop(5),
  );

  const input = { path: 'whole' };
  // "Hello" and the thinking appear only as pieces, and each of the four calls appears once.
  assert.deepEqual(events, [
    { type: 'status', label: 'streaming', ttftMs: 850 },
    { type: 'thinking_start' },
    { type: 'thinking_delta', delta: 'hm' },
    { type: 'text_delta', delta: 'Hel' },
    { type: 'text_delta', delta: 'lo' },
    { type: 'tool_use', id: 'pieces', name: 'Read', input: { path: 'x' } },
    { type: 'tool_use', id: 'blank', name: 'Read', input },
    { type: 'tool_use', id: 'broken', name: 'Read', input },
    { type: 'tool_use', id: 'early', name: 'Read', input },
  ]);
});

test('whole messages, tool results and the closing record', () => {
  const image = { type: 'image', source: 'x' };
  const results = [
    { type: 'tool_result', tool_use_id: 'a', content: [{ type: 'text', text: 'done' }, image] },
    { type: 'tool_result', tool_use_id: 'b', is_error: true },
  ];
  const events = read(
    { type: 'system', subtype: 'init', model: 'opus' },
    { type: 'system', subtype: 'status' },
    { type: 'system', subtype: 'api_retry', attempt: 1, error: 'authentication_failed' },
    whole('m1', { type: 'text', text: 'Hello' }),
    { type: 'user', message: { content: results } },
    { type: 'result' },
  );
  // The second result has no content, and its event leaves that field out instead of holding
  // undefined. The bare closing record still gives a usage event, with null for what it doesn't
  // tell.
  assert.deepEqual(events, [
    { type: 'status', label: 'initializing', model: 'opus', sessionId: null },
    { type: 'status', label: 'working' },
    { type: 'status', label: 'retrying' },
    { type: 'text_delta', delta: 'Hello' },
    {
      type: 'tool_result',
      toolUseId: 'a',
      content: `done\n${JSON.stringify(image)}`,
      isError: false,
    },
    { type: 'tool_result', toolUseId: 'b', isError: true },
    { type: 'usage', usage: null, costUsd: null, durationMs: null, stopReason: null },
  ]);
});

test('lines are cut from chunks of any size, and only what is not JSON becomes raw', () => {
  const events: AgentEvent[] = [];
  const output = createClaudeStreamHandler((event) => events.push(event));
  const line = JSON.stringify(whole('m1', { type: 'text', text: 'Hello' }));
  // The number, the list and the unknown type are valid JSON and pass without an event; the blank
  // line is skipped. The chunk ends 20 characters into a message, which must wait for its rest.
  output.feed(`  a warning \r\n\n42\n[]\n{"type":"new"}\n${line.slice(0, 20)}`);
  assert.deepEqual(events, [{ type: 'raw', line: 'a warning' }]);
  output.feed(`${line.slice(20)}\r\n${line}`);
  // The raw line and the first message; the second message has no line break yet and comes out
  // only with the flush.
  assert.equal(events.length, 2);
  output.flush();
  // The same id twice is no repetition to drop, because neither message came in pieces.
  assert.deepEqual(events.slice(1), [
    { type: 'text_delta', delta: 'Hello' },
    { type: 'text_delta', delta: 'Hello' },
  ]);
});
