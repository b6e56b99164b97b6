/*
 * Runs tables of records through the JSON event handler, by agent kind, and compares the emitted
 * events strictly and in order. Small builders make the records as each agent prints them and the
 * events expected in return. Every case gets a new handler, so nothing remembered in one can
 * affect the next. A last test, apart from the table, covers a line that grows past all measure.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AgentEvent } from '@vantrel/contracts/agent-events';
import { createJsonEventStreamHandler } from './json-event-stream.ts';

/**
 * Joins all records into one chunk, so a single `feed` has to cut it into lines itself. Each line
 * is closed, which makes `flush` unnecessary.
 */
function read(kind: string, records: unknown[]): AgentEvent[] {
  const events: AgentEvent[] = [];
  const output = createJsonEventStreamHandler(kind, (event) => events.push(event));
  output.feed(records.map((record) => `${JSON.stringify(record)}\n`).join(''));
  return events;
}

/**
 * Matches because the records are written with `JSON.stringify` too, and a raw event carries the
 * line's text rather than the parsed value.
 */
const raw = (record: unknown): AgentEvent => ({ type: 'raw', line: JSON.stringify(record) });
const text = (delta: string): AgentEvent => ({ type: 'text_delta', delta });

/**
 * The call id is `c1` in each session, so only the session id can tell two calls apart.
 */
const openCodeTool = (sessionID: string, state: object) => ({
  type: 'tool_use',
  sessionID,
  part: { tool: 'bash', callID: 'c1', state },
});
const openCodeUse = (input: unknown): AgentEvent => ({
  type: 'tool_use',
  id: 'c1',
  name: 'bash',
  input,
});
/**
 * The wanted text lies in `data.message`; `name` would be used only if there were none.
 */
const openCodeError = {
  type: 'error',
  error: { name: 'APIError', data: { message: 'no credit' } },
};

/**
 * Each argument becomes a text block of its own within one message.
 */
const cursorText = (...texts: string[]) => ({
  type: 'assistant',
  message: { content: texts.map((part) => ({ type: 'text', text: part })) },
});

/**
 * `item` is spread last, so a case can add an exit code or a status to the same command `i1`.
 */
const command = (type: string, item: object) => ({
  type,
  item: { type: 'command_execution', id: 'i1', command: 'ls', ...item },
});
const codexText = (said: string) => ({
  type: 'item.completed',
  item: { type: 'agent_message', text: said },
});
const bash: AgentEvent = { type: 'tool_use', id: 'i1', name: 'Bash', input: { command: 'ls' } };
/**
 * The content is empty because none of the commands here has an `aggregated_output`.
 */
const codexResult = (isError: boolean): AgentEvent => ({
  type: 'tool_result',
  toolUseId: 'i1',
  content: '',
  isError,
});
/**
 * The texts after the dots speak of timeouts and failures, yet the notice must come out as a
 * status with its wording unchanged.
 */
const reconnects = [
  'Reconnecting... 2/5 (timeout waiting for child process to exit)',
  'Reconnecting... 1/5 (unexpected status 503 Service Unavailable: overloaded)',
  'Reconnecting... waiting for network (Connection failed: error sending request)',
];
/**
 * An error as JSON inside a message string: it is parsed, then followed through `error` to
 * `message`, which gives `model not found`.
 */
const nested = JSON.stringify({ error: { message: 'model not found' } });

/**
 * Each case is a stream read from top to bottom, so later records lean on earlier ones. In the
 * first, session `s1` announces `c1` and then only gives its result, while `s2` announces the same
 * id anew. In the message case `four` gets no line end although `three` had none, because
 * `turn.started` lies between them. In the reconnect case the failed turn gives no event, as
 * `model not found` was already reported.
 */
const cases: { name: string; kind: string; records: unknown[]; events: AgentEvent[] }[] = [
  {
    name: 'a tool call is announced once a session, its input parsed, its result given',
    kind: 'opencode',
    records: [
      openCodeTool('s1', { status: 'running', input: '{"a":1}' }),
      openCodeTool('s1', { status: 'completed', output: { ok: true } }),
      openCodeTool('s2', { status: 'error', input: 'plain' }),
    ],
    events: [
      openCodeUse({ a: 1 }),
      { type: 'tool_result', toolUseId: 'c1', content: '{"ok":true}', isError: false },
      openCodeUse('plain'),
    ],
  },
  {
    name: 'usage without counters is silent, empty text is raw, an error gives its inner message',
    kind: 'opencode',
    records: [
      { type: 'step_finish', part: { tokens: {} } },
      { type: 'step_finish', part: { cost: 0.5, tokens: { input: 3, cache: { read: 2 } } } },
      { type: 'text', part: { text: '' } },
      openCodeError,
    ],
    events: [
      { type: 'usage', usage: { input_tokens: 3, cached_read_tokens: 2 }, costUsd: 0.5 },
      raw({ type: 'text', part: { text: '' } }),
      { type: 'error', message: 'no credit', raw: JSON.stringify(openCodeError) },
    ],
  },
  {
    name: 'the echoed prompt is raw, the answer is text, statistics are usage, a failure is told',
    kind: 'gemini',
    records: [
      { type: 'init' },
      { type: 'message', role: 'user', content: 'hi' },
      { type: 'message', role: 'assistant', content: 'Hello' },
      { type: 'result', stats: { duration_ms: 9 } },
      { type: 'result', status: 'error', error: { message: 'key not valid' }, stats: {} },
    ],
    events: [
      { type: 'status', label: 'initializing' },
      raw({ type: 'message', role: 'user', content: 'hi' }),
      text('Hello'),
      { type: 'usage', usage: {}, durationMs: 9 },
      { type: 'usage', usage: {} },
      { type: 'error', message: 'key not valid' },
    ],
  },
  {
    name: 'pieces and repeated wholes give each character once',
    kind: 'cursor-agent',
    records: ['He', 'llo', 'Hello', 'Hello world'].map((said) => cursorText(said)),
    events: [text('He'), text('llo'), text(' world')],
  },
  {
    name: 'a command is announced once; its exit code outranks its status',
    kind: 'codex',
    records: [
      command('item.started', {}),
      command('item.completed', { exit_code: 0, status: 'failed' }),
      command('item.completed', { exit_code: 2 }),
      command('item.completed', { status: 'failed' }),
    ],
    events: [bash, codexResult(false), codexResult(true), codexResult(true)],
  },
  {
    name: 'consecutive messages are kept apart by one line end',
    kind: 'codex',
    records: [
      codexText('one'),
      codexText('two\n'),
      codexText('three'),
      { type: 'turn.started' },
      codexText('four'),
    ],
    events: [
      text('one'),
      text('\ntwo\n'),
      text('three'),
      { type: 'status', label: 'running' },
      text('four'),
    ],
  },
  {
    name: 'reconnecting is no error, and only the first error counts',
    kind: 'codex',
    records: [
      ...reconnects.map((message) => ({ type: 'error', message })),
      { type: 'error', message: nested },
      { type: 'turn.failed', error: { message: 'again' } },
      { type: 'item.completed', item: { type: 'reasoning' } },
    ],
    events: [
      ...reconnects.map((label): AgentEvent => ({ type: 'status', label })),
      { type: 'error', message: 'model not found' },
      raw({ type: 'item.completed', item: { type: 'reasoning' } }),
    ],
  },
  {
    name: 'everything is raw',
    kind: 'unheard-of',
    records: [{ a: 1 }, 3],
    events: [raw({ a: 1 }), raw(3)],
  },
];

for (const { name, kind, records, events } of cases) {
  test(`${kind}: ${name}`, () => assert.deepEqual(read(kind, records), events));
}

test('a line without an end does not take the next ones with it', () => {
  const events: AgentEvent[] = [];
  const output = createJsonEventStreamHandler('gemini', (event) => events.push(event));
  // One Mi characters, fed 600 times: more than a single string can hold in Node, so the reader
  // has to stop collecting. It does after 65 pieces, the first length above its limit of 64 Mi.
  const piece = 'x'.repeat(1024 * 1024);
  for (let count = 0; count < 600; count++) output.feed(piece);
  // The first line end closes the oversized line, which is dropped without an event. The record
  // behind it must be read as usual; its type is unknown to Gemini, hence `raw`.
  output.feed('\n{"type":"odd"}\n');
  assert.deepEqual(events, [raw({ type: 'odd' })]);
});
