#!/usr/bin/env node
import { answerProbes, given, print, takePrompt } from './given.mjs';

answerProbes();
await takePrompt();
// The answer comes whole in one assistant message, with no deltas and no tool call before it.
print(
  { type: 'system', subtype: 'init', model: 'fake-model', session_id: 'session-1' },
  { type: 'assistant', message: { content: [{ type: 'text', text: given.answer }] } },
  { type: 'result', is_error: false, usage: { input_tokens: 12, output_tokens: 7 } },
);
