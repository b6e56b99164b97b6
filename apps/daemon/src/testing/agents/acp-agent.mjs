#!/usr/bin/env node
// Speaks the Agent Client Protocol on its standard streams, whatever its arguments are.
// FAKE_AGENT_RECEIVED names a file that gets every message it receives, one a line.
// With FAKE_AGENT_IGNORE_SIGTERM=1 only SIGKILL ends it.
// FAKE_AGENT_SWITCHES lists (with blanks between) what it does otherwise than usual:
//   config-options     offers its models through a config option
//   no-models          offers none
//   refuse-model=CODE  answers a model choice with that error code
//   ask                asks for permission and for a method nobody knows, before it answers
//   ask-reject         asks for a permission that can only be refused
//   no-session         opens no session
//   fail-prompt        answers the prompt with an error
//   exit-early         exits with code 0 when it gets the prompt
//   silent=METHOD      never answers that method
//   stay               runs on after its input has closed
import { appendFileSync } from 'node:fs';
import { createInterface } from 'node:readline';
import { answerProbes, given, print, recordRun } from './given.mjs';

answerProbes();

const switches = new Map(
  (process.env.FAKE_AGENT_SWITCHES ?? '')
    .split(' ')
    .filter(Boolean)
    .map((entry) => entry.split('=')),
);
// An upper limit, so that a test that fails leaves nothing running for long.
if (switches.has('stay')) setTimeout(() => {}, 60_000);
if (process.env.FAKE_AGENT_IGNORE_SIGTERM === '1') process.on('SIGTERM', () => {});

const send = (message) => print({ jsonrpc: '2.0', ...message });
const update = (sessionUpdate, text) =>
  send({
    method: 'session/update',
    params: { sessionId: 'session-1', update: { sessionUpdate, content: { type: 'text', text } } },
  });

function opened() {
  if (switches.has('no-session')) return {};
  const session = { sessionId: 'session-1' };
  if (switches.has('no-models')) return session;
  if (!switches.has('config-options')) {
    const availableModels = [{ modelId: 'fast', name: 'Fast' }, { modelId: 'deep' }];
    return { ...session, models: { availableModels, currentModelId: 'fast' } };
  }
  const options = [{ value: 'fast', name: 'Fast' }, { value: 'deep' }];
  const selector = { id: 'engine', category: 'model', type: 'select', currentValue: 'deep' };
  return { ...session, configOptions: [{ ...selector, options }] };
}

const waiting = new Map();
const ask = (id, method, params) =>
  new Promise((resolve) => {
    waiting.set(id, resolve);
    send({ id, method, params });
  });

async function answerPrompt(id) {
  recordRun();
  if (switches.has('exit-early')) process.exit(0);
  if (switches.has('fail-prompt')) {
    send({ id, error: { code: -32000, message: 'out of credit' } });
    return;
  }
  const refusal = { optionId: 'no', kind: 'reject_once', name: 'No' };
  if (switches.has('ask-reject')) {
    await ask(0, 'session/request_permission', { options: [refusal] });
  }
  if (switches.has('ask')) {
    const options = [refusal, { optionId: 'yes', kind: 'allow_once', name: 'Yes' }];
    await ask(0, 'session/request_permission', { options });
    await ask(1, 'fs/read_text_file', { path: 'index.html' });
  }
  update('agent_thought_chunk', 'Let me think.');
  update('agent_message_chunk', '');
  for (const word of given.answer.split(/(?<= )/)) update('agent_message_chunk', word);
  send({
    id,
    result: { stopReason: 'end_turn', usage: { inputTokens: 12, outputTokens: 7, note: 'x' } },
  });
}

function answer({ id, method }) {
  if (switches.get('silent') === method) return;
  if (method === 'initialize') send({ id, result: { protocolVersion: 1 } });
  else if (method === 'session/new') send({ id, result: opened() });
  else if (method === 'session/prompt') void answerPrompt(id);
  else if (switches.has('refuse-model')) {
    send({ id, error: { code: Number(switches.get('refuse-model')), message: 'no such model' } });
  } else send({ id, result: {} });
}

for await (const line of createInterface({ input: process.stdin })) {
  if (process.env.FAKE_AGENT_RECEIVED) appendFileSync(process.env.FAKE_AGENT_RECEIVED, `${line}\n`);
  const message = JSON.parse(line);
  if (message.method) answer(message);
  else waiting.get(message.id)?.();
}
