#!/usr/bin/env node
// Speaks pi's RPC mode on its standard streams, and lists its models on standard error.
// FAKE_AGENT_RECEIVED names a file that gets every command it receives, one a line.
// With FAKE_AGENT_IGNORE_SIGTERM=1 only SIGKILL ends it.
// FAKE_AGENT_SWITCHES lists (with blanks between) what it does otherwise than usual:
//   ask             asks its user something and waits for the answer
//   reject          rejects the prompt
//   silent          takes the prompt and says nothing more
//   empty           ends its turn without an answer
//   refused         is refused by its model's provider
//   retry           tries again after that, with success
//   stay            runs on after its input has closed
import { appendFileSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { answerProbes, given, print, recordRun } from './given.mjs';

answerProbes();
if (given.args.includes('--list-models')) {
  console.error('provider  model\nacme      fast\nacme      deep');
  process.exit();
}

const switches = new Set((process.env.FAKE_AGENT_SWITCHES ?? '').split(' '));
// An upper limit, so that a test that fails leaves nothing running for long.
if (switches.has('stay')) setTimeout(() => {}, 60_000);
if (process.env.FAKE_AGENT_IGNORE_SIGTERM === '1') process.on('SIGTERM', () => {});

const said = (assistantMessageEvent) => ({ type: 'message_update', assistantMessageEvent });

function answer() {
  if (switches.delete('refused')) {
    print({
      type: 'agent_end',
      messages: [{ stopReason: 'error', errorMessage: '401 wrong key' }],
    });
    if (!switches.has('retry')) return;
    print({ type: 'auto_retry_start' });
    setTimeout(answer, 1200);
    return;
  }
  if (!switches.has('empty')) {
    const call = { toolCallId: 'call-1', toolName: 'bash' };
    print(
      { type: 'agent_start' },
      { type: 'turn_start' },
      { type: 'tool_execution_start', ...call, args: { command: 'ls' } },
      {
        type: 'tool_execution_end',
        ...call,
        result: { content: [{ type: 'text', text: 'index.html' }] },
      },
      ...given.answer.split(/(?<= )/).map((delta) => said({ type: 'text_delta', delta })),
      { type: 'turn_end', message: { usage: { input: 12, output: 7, cost: { total: 0.5 } } } },
    );
  }
  print({ type: 'agent_end' }, said({ type: 'text_delta', delta: 'too late' }));
}

for await (const line of createInterface({ input: process.stdin })) {
  if (process.env.FAKE_AGENT_RECEIVED) appendFileSync(process.env.FAKE_AGENT_RECEIVED, `${line}\n`);
  const { id, type } = JSON.parse(line);
  if (type === 'extension_ui_response') answer();
  if (type !== 'prompt') continue;
  recordRun();
  print({ type: 'response', id, command: 'prompt', success: !switches.has('reject') });
  if (switches.has('silent') || switches.has('reject')) continue;
  const question = { type: 'extension_ui_request', id: 'ui-1', method: 'select' };
  if (switches.has('ask')) print({ ...question, params: { options: ['alpha', 'beta'] } });
  else answer();
}
