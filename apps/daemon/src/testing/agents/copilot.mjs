#!/usr/bin/env node
import { answerProbes, given, print, takePrompt } from './given.mjs';

answerProbes();
await takePrompt();
// The shared toolCallId ties the tool's start to its completion. The answer comes twice, first as
// a single delta and then as the whole message, so a reader must not add them up.
print(
  { type: 'session.tools_updated', data: { model: 'fake-model' } },
  { type: 'assistant.turn_start', data: {} },
  {
    type: 'tool.execution_start',
    data: { toolCallId: 'call-1', toolName: 'bash', arguments: { command: 'ls' } },
  },
  {
    type: 'tool.execution_complete',
    data: { toolCallId: 'call-1', success: true, result: { content: 'index.html' } },
  },
  { type: 'assistant.message_delta', data: { deltaContent: given.answer } },
  { type: 'assistant.message', data: { content: given.answer } },
  { type: 'result', success: true, exitCode: 0, usage: { sessionDurationMs: 20 } },
);
