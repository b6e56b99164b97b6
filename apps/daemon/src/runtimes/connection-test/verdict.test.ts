import assert from 'node:assert/strict';
import { test } from 'node:test';
import { redactionOf } from '@vantrel/platform/secret-redaction';
import { judgeAgentEnding } from './verdict.ts';

test('an agent ended by a signal passes only when its session had the whole answer', () => {
  const cases: [signal: string, turnCompleted: boolean, kind: string][] = [
    ['SIGTERM', true, 'success'],
    ['SIGKILL', true, 'success'],
    ['SIGTERM', false, 'agent_spawn_failed'],
    ['SIGSEGV', true, 'agent_spawn_failed'],
  ];
  for (const [signal, turnCompleted, kind] of cases) {
    const signs = {
      agentId: 'hermes',
      env: {},
      text: 'ok',
      stderrTail: '',
      rawStdoutTail: '',
      turnCompleted,
      sessionFailed: false,
      guidance: '',
    };
    const verdict = judgeAgentEnding({ type: 'closed', code: null, signal }, signs, redactionOf());
    assert.equal(verdict.kind, kind);
    if (kind !== 'success') assert.equal(verdict.detail, `signal ${signal} · stdout: ok`);
  }
});
