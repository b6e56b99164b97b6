#!/usr/bin/env node
// A turn of Codex: a command, then the answer.
import { answerProbes, given, print, takePrompt } from './given.mjs';

// A probe ends the process here, so the lines below run for real prompts alone.
answerProbes();
await takePrompt();

/**
 * Spread into the started and the completed item, so both carry the id item-1 and read as one
 * command.
 */
const command = { id: 'item-1', type: 'command_execution', command: 'ls' };
print(
  { type: 'thread.started', thread_id: 'thread-1' },
  { type: 'turn.started' },
  { type: 'item.started', item: { ...command, status: 'in_progress' } },
  { type: 'item.completed', item: { ...command, aggregated_output: 'index.html', exit_code: 0 } },
  { type: 'item.completed', item: { id: 'item-2', type: 'agent_message', text: given.answer } },
  { type: 'turn.completed', usage: { input_tokens: 12, cached_input_tokens: 4, output_tokens: 7 } },
);
