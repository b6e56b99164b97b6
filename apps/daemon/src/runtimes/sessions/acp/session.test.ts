/*
 * Plays whole turns of a session against a scripted agent in a child process and checks both
 * sides: what the session reported to its sink, and what the agent wrote down as received.
 * Switches passed in the environment make the agent fail, stay silent, linger or ask for
 * permission. Each turn is awaited until the process closes, so a session that failed to end its
 * agent would leave its test hanging.
 */
import assert from 'node:assert/strict';
import { type ChildProcess, spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, readFile, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { after, before, test } from 'node:test';
import type { AgentSessionHandle } from '../../types.ts';
import { type AcpSessionOptions, attachAcpSession } from './session.ts';

const AGENT = path.join(import.meta.dirname, '../../../testing/agents/acp-agent.mjs');

let folder: string;
before(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'acp-session-'));
});
after(() => rm(folder, { recursive: true }));

interface Turn {
  /** What the session reported; times are left out. */
  reported: unknown[];
  errors: string[];
  /** What the agent received. */
  received: { id?: number; method?: string; params?: Record<string, unknown> }[];
  session: AgentSessionHandle;
  /**
   * Arguments of the close event: exit code, then signal.
   */
  exit: unknown[];
}

/**
 * Numbers the files, because the failure cases run side by side in one folder and must not share
 * one.
 */
let turns = 0;
async function playTurn(
  switches: string,
  options: Partial<AcpSessionOptions> = {},
  onAgentEvent?: (session: AgentSessionHandle, child: ChildProcess) => void,
  env: Record<string, string> = {},
): Promise<Turn> {
  turns += 1;
  const file = path.join(folder, `received-${turns}`);
  // The environment is not inherited: the agent gets just the given variables and the two set
  // here, which cannot be overridden through env.
  const child = spawn(process.execPath, [AGENT], {
    env: { ...env, FAKE_AGENT_RECEIVED: file, FAKE_AGENT_SWITCHES: switches },
  });
  const reported: unknown[] = [];
  const errors: string[] = [];
  const session: AgentSessionHandle = attachAcpSession({
    child,
    prompt: 'Make a page',
    cwd: folder,
    model: null,
    send: (name: string, data: object) => {
      // Taken under any event name and before the filter below, since errors are not sent as agent
      // events.
      if ('message' in data) errors.push(String(data.message));
      if (name !== 'agent') return;
      reported.push(withoutTimes(data));
      // An agent event follows output of the child, which arrives after attachAcpSession has
      // returned, so session is assigned by now.
      onAgentEvent?.(session, child);
    },
    ...options,
  });
  // The session put its own close listener on the child first, so its final state is set when this
  // wait ends.
  const exit = await once(child, 'close');
  // The text ends in a newline, so the last piece of the split is empty and is cut off. A missing
  // file counts as nothing received.
  const lines = (await readFile(file, 'utf8').catch(() => '')).split('\n').slice(0, -1);
  return { reported, errors, received: lines.map((line) => JSON.parse(line)), session, exit };
}

/**
 * Both values depend on the clock and would differ from run to run.
 */
function withoutTimes(event: object): object {
  return Object.fromEntries(
    Object.entries(event).filter(([key]) => key !== 'ttftMs' && key !== 'durationMs'),
  );
}

const methods = ({ received }: Turn) => received.map(({ id, method }) => `${id} ${method}`);

test('a turn opens a session in the project folder and streams the answer', async () => {
  const turn = await playTurn('');
  assert.deepEqual(methods(turn), ['1 initialize', '2 session/new', '3 session/prompt']);
  assert.deepEqual(turn.received[1]?.params, { cwd: folder, mcpServers: [] });
  assert.deepEqual(turn.received[2]?.params, {
    sessionId: 'session-1',
    prompt: [{ type: 'text', text: 'Make a page' }],
  });
  // The two opening events, thinking_start and the streaming status, come once each, ahead of the
  // first piece of their kind and not before later pieces.
  assert.deepEqual(turn.reported, [
    { type: 'status', label: 'model', model: 'fast' },
    { type: 'thinking_start' },
    { type: 'thinking_delta', delta: 'Let me think.' },
    { type: 'status', label: 'streaming' },
    { type: 'text_delta', delta: 'Hello ' },
    { type: 'text_delta', delta: 'from ' },
    { type: 'text_delta', delta: 'the ' },
    { type: 'text_delta', delta: 'agent.' },
    { type: 'usage', usage: { input_tokens: 12, output_tokens: 7 } },
  ]);
  assert.equal(turn.session.completedSuccessfully?.(), true);
  // Closing the input, or a gentler signal, has to be enough for an agent that behaves.
  assert.notEqual(turn.exit[1], 'SIGKILL');
});

test('a model is chosen through the selector, or by its own method', async () => {
  const selected = await playTurn('config-options', { model: 'fast' });
  // The configId is the id that the selector had in the session/new reply, not a fixed name.
  assert.deepEqual(selected.received[2], {
    jsonrpc: '2.0',
    id: 3,
    method: 'session/set_config_option',
    params: { sessionId: 'session-1', configId: 'engine', value: 'fast' },
  });
  assert.equal(selected.received[3]?.id, 4);
  // The model the session opened with is reported first, and the chosen one after the agent has
  // accepted it.
  assert.deepEqual(selected.reported.slice(0, 2), [
    { type: 'status', label: 'model', model: 'deep' },
    { type: 'status', label: 'model', model: 'fast' },
  ]);

  // The code -32601 is among the recoverable ones, so the prompt is still sent. The session had
  // named no model, which leaves "default" to report.
  const refused = await playTurn('no-models refuse-model=-32601', { model: 'fast' });
  assert.deepEqual(refused.received[2]?.params, { sessionId: 'session-1', modelId: 'fast' });
  assert.deepEqual(refused.reported[0], { type: 'status', label: 'model', model: 'default' });
  assert.equal(refused.session.completedSuccessfully?.(), true);
});

test('the agent gets its permission, and an answer to what the daemon does not know', async () => {
  const { received, session } = await playTurn('ask');
  // The first three messages are the daemon's own requests. The agent counts its requests
  // separately: id 0 must not pass for a missing id, nor id 1 for the reply to initialize.
  assert.deepEqual(received.slice(3), [
    { jsonrpc: '2.0', id: 0, result: { outcome: { outcome: 'selected', optionId: 'yes' } } },
    { jsonrpc: '2.0', id: 1, error: { code: -32601, message: 'Method not found' } },
  ]);
  assert.equal(session.completedSuccessfully?.(), true);
});

test('a failed session says why, once, and ends the agent', async () => {
  // With stay the agent does not leave by itself, so those turns finish only because the failed
  // session ends the process. The code -32000 is not a recoverable one, unlike the refusal in the
  // model test above.
  const cases: [string, RegExp, Partial<AcpSessionOptions>?][] = [
    ['fail-prompt stay', /^json-rpc id 3: out of credit$/],
    ['refuse-model=-32000 stay', /^json-rpc id 3: no such model$/, { model: 'fast' }],
    ['no-session stay', /^invalid session\/new response: \{.*"result":\{\}/],
    ['ask-reject stay', /^unhandled ACP permission request: \{.*"reject_once"/],
    ['exit-early', /exited before it answered/],
    ['silent=session/prompt stay', /^ACP \S+ timed out after 700ms$/, { stageTimeoutMs: 700 }],
  ];
  await Promise.all(
    cases.map(async ([switches, message, options]) => {
      const { errors, session } = await playTurn(switches, options);
      // The switches serve as the message, to show which of the parallel cases failed.
      assert.equal(errors.length, 1, switches);
      assert.match(errors[0] ?? '', message);
      assert.equal(session.hasFatalError(), true);
      assert.equal(session.completedSuccessfully?.(), false);
    }),
  );
});

test('an agent that stays after its answer is ended, by force when need be', async () => {
  // The agent ignores SIGTERM, so only SIGKILL can end it. The turn still counts as a success,
  // because it was completed before the process was stopped.
  const turn = await playTurn('stay', {}, undefined, { FAKE_AGENT_IGNORE_SIGTERM: '1' });
  assert.deepEqual(turn.exit, [null, 'SIGKILL']);
  assert.equal(turn.session.completedSuccessfully?.(), true);
});

test('an aborted turn is cancelled at the agent and goes no further', async () => {
  // The second abort must do nothing, so just one session/cancel is expected. An abort does not
  // end the process, which is why the test closes the input itself.
  const turn = await playTurn('', {}, (session, child) => {
    session.abort();
    session.abort();
    child.stdin?.end();
  });
  // It was aborted when the model in use became known, before the prompt.
  assert.deepEqual(methods(turn), ['1 initialize', '2 session/new', '3 session/cancel']);
  // The agent leaves without having answered, yet an aborted turn does not report that as an
  // error.
  assert.deepEqual(turn.errors, []);
  assert.equal(turn.session.completedSuccessfully?.(), false);
  assert.equal(turn.session.hasFatalError(), false);
});

test('an executable that cannot be started fails the session with its reason', async () => {
  // For a missing executable spawn does not throw; it emits an error event later, when the session
  // is already listening.
  const child = spawn(path.join(folder, 'missing'));
  const errors: unknown[] = [];
  const session = attachAcpSession({
    child,
    prompt: '',
    cwd: '',
    model: null,
    send: (_name: string, data: object) => errors.push(data),
  });
  await new Promise((resolve) => child.on('close', resolve));
  // All events are collected and the pattern covers the whole array, so a second report, for
  // instance about the dead input, would fail here.
  assert.match(JSON.stringify(errors), /^\[\{"message":"spawn .*ENOENT"\}\]$/);
  assert.equal(session.hasFatalError(), true);
});
