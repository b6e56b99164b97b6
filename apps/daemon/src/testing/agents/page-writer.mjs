#!/usr/bin/env node
// A turn of Claude Code that writes index.html into its working folder.
import { writeFileSync } from 'node:fs';
import { answerProbes, given, print, takePrompt } from './given.mjs';

answerProbes();
await takePrompt();

const content = `<!doctype html>
<html lang="en">
  <head><meta charset="utf-8"><title>A page</title></head>
  <body><h1>A page by the agent</h1></body>
</html>
`;
// Written before any record is printed, so the page exists by the time a reader learns of the
// Write call. The relative path puts it in the folder the agent was started in.
writeFileSync('index.html', content);
/**
 * The call reports the same content as the file on disk holds.
 */
const input = { file_path: 'index.html', content };
const message = (id, block) => ({ type: 'assistant', message: { id, content: [block] } });
print(
  { type: 'system', subtype: 'init', model: 'fake-model', session_id: 'session-1' },
  message('message-1', { type: 'tool_use', id: 'call-1', name: 'Write', input }),
  {
    type: 'user',
    message: { content: [{ type: 'tool_result', tool_use_id: 'call-1', content: 'written' }] },
  },
  message('message-2', { type: 'text', text: given.answer }),
  { type: 'result', usage: { input_tokens: 12, output_tokens: 7 }, stop_reason: 'end_turn' },
);
