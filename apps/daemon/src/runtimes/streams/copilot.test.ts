/*
 * Feeds one sequence of Copilot records through the stream handler and compares everything it
 * emits, in order, with a fixed list. Records that give no event are mixed in, so the strict
 * comparison also proves that they stay silent.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { AgentEvent } from '@vantrel/contracts/agent-events';
import { createCopilotStreamHandler } from './copilot.ts';

test('Copilot: streamed text, tool calls and the outcome', () => {
  const events: AgentEvent[] = [];
  const output = createCopilotStreamHandler((event) => events.push(event));
  // `data` is spread last, so a case adds just its own result or success flag to the shared call
  // id `c1`.
  const complete = (data: object) => ({
    type: 'tool.execution_complete',
    data: { toolCallId: 'c1', ...data },
  });
  // Five of these give nothing: the tool update without a model, the delta that is a number, the
  // whole message, the empty list, and none of them may show up as `raw` either.
  const records = [
    { type: 'session.tools_updated', data: {} },
    { type: 'assistant.message_delta', data: { deltaContent: 'Hello' } },
    { type: 'assistant.message_delta', data: { deltaContent: 5 } },
    { type: 'assistant.message', data: { content: 'Hello' } },
    { type: 'tool.execution_start', data: { toolCallId: 'c1' } },
    complete({ result: { content: 'short', detailedContent: 'long' } }),
    complete({ success: false }),
    { type: 'session.error', data: { errorType: 'authentication', message: 'HTTP 401' } },
    [],
    { type: 'result', exitCode: 0, usage: { sessionDurationMs: 4200 } },
    { type: 'result', success: false, exitCode: 1 },
  ];
  // Each record ends in a line end, so it is handled at once and no `flush` is needed.
  for (const record of records) output.feed(`${JSON.stringify(record)}\n`);

  assert.deepEqual(events, [
    { type: 'text_delta', delta: 'Hello' },
    { type: 'tool_use', id: 'c1', name: null, input: null },
    { type: 'tool_result', toolUseId: 'c1', content: 'short', isError: false },
    { type: 'tool_result', toolUseId: 'c1', content: '', isError: true },
    { type: 'error', message: 'HTTP 401' },
    {
      type: 'usage',
      usage: { sessionDurationMs: 4200 },
      stopReason: 'completed',
      durationMs: 4200,
    },
    { type: 'usage', usage: null, stopReason: 'error', durationMs: null },
  ]);
});
