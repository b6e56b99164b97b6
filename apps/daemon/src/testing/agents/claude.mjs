#!/usr/bin/env node
// A turn of Claude Code: a tool call, its result, then the answer.
import { answerProbes, given, print, takePrompt } from './given.mjs';

answerProbes({ '-p --help': 'Options:\n  --add-dir <dirs...>\n  --include-partial-messages' });
// Waits for the end of standard input, so nothing is printed before the whole prompt has arrived.
await takePrompt();

/**
 * The result names the call's id, which is how a reader pairs the two.
 */
const call = { type: 'tool_use', id: 'call-1', name: 'Bash', input: { command: 'ls' } };
const result = { type: 'tool_result', tool_use_id: 'call-1', content: 'index.html' };
print(
  { type: 'system', subtype: 'init', model: 'fake-model', session_id: 'session-1' },
  { type: 'assistant', message: { id: 'message-1', content: [call] } },
  { type: 'user', message: { content: [result] } },
);
if (given.args.includes('--include-partial-messages')) {
  // Rounds up, so an odd length puts the extra character in the first piece: the default answer's
  // 21 characters split into "Hello from " and "the agent.".
  const half = Math.ceil(given.answer.length / 2);
  const events = [
    { type: 'message_start', message: { id: 'message-2' }, ttft_ms: 5 },
    { type: 'content_block_start', index: 0, content_block: { type: 'text' } },
    ...[given.answer.slice(0, half), given.answer.slice(half)].map((piece) => ({
      type: 'content_block_delta',
      index: 0,
      delta: { type: 'text_delta', text: piece },
    })),
    { type: 'content_block_stop', index: 0 },
  ];
  print(...events.map((event) => ({ type: 'stream_event', event })));
}
// Printed with or without the stream above and under the same id, message-2, so a reader of both
// sees the answer twice and must count it once.
print(
  {
    type: 'assistant',
    message: { id: 'message-2', content: [{ type: 'text', text: given.answer }] },
  },
  {
    type: 'result',
    usage: { input_tokens: 12, output_tokens: 7 },
    total_cost_usd: 0.01,
    duration_ms: 20,
    stop_reason: 'end_turn',
  },
);
