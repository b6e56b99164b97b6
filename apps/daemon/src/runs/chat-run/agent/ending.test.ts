import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type AgentExit, endingOf } from './ending.ts';

const exit: AgentExit = {
  agentId: 'codex',
  code: 0,
  signal: null,
  cancelled: false,
  failed: false,
  turnCompleted: false,
  silent: false,
  stdoutTail: '',
  stderrTail: '',
  env: {},
};

test('how an agent ended decides how its run ends', () => {
  const terminated = { code: null, signal: 'SIGTERM' };
  const killed = { code: null, signal: 'SIGKILL' };
  const cases: [Partial<AgentExit>, string, number | null, string?][] = [
    [{}, 'succeeded', 0],
    [{ code: 3 }, 'failed', 3],
    [terminated, 'failed', null],
    [{ ...terminated, turnCompleted: true }, 'succeeded', null],
    [{ ...killed, turnCompleted: true }, 'succeeded', null],
    [{ code: 1, turnCompleted: true }, 'failed', 1],
    [{ silent: true }, 'failed', 0, 'AGENT_EXECUTION_FAILED'],
    [
      { ...terminated, turnCompleted: true, silent: true },
      'failed',
      null,
      'AGENT_EXECUTION_FAILED',
    ],
    [{ ...terminated, cancelled: true, silent: true }, 'canceled', null],
    [{ cancelled: true }, 'canceled', 0],
    [{ ...terminated, failed: true, cancelled: true }, 'failed', 1],
    [{ failed: true }, 'failed', 0],
    [
      { agentId: 'cursor-agent', code: 2, stderrTail: 'Not logged in' },
      'failed',
      2,
      'AGENT_AUTH_REQUIRED',
    ],
    [
      { agentId: 'claude', code: 1, stderrTail: 'Invalid API key' },
      'failed',
      1,
      'AGENT_EXECUTION_FAILED',
    ],
    [{ agentId: 'claude', code: 3, stderrTail: 'Segmentation fault' }, 'failed', 3],
  ];
  for (const [facts, status, code, failure] of cases) {
    const ending = endingOf({ ...exit, ...facts });
    assert.deepEqual(
      [ending.status, ending.code, ending.failure?.code],
      [status, code, failure],
      JSON.stringify(facts),
    );
  }
});
