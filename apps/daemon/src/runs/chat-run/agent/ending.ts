import { diagnoseClaudeCliFailure } from '../../../runtimes/diagnosis/claude-failure.ts';
import {
  classifyAgentAuthFailure,
  cursorAuthGuidance,
} from '../../../runtimes/diagnosis/cursor-login.ts';
import { endedBySession } from '../../../runtimes/sessions/stop-agent.ts';
import type { ProcessEnv } from '../../../runtimes/types.ts';
import type { TerminalRunStatus } from '../../run-record.ts';
import type { RunFailure } from '../failure.ts';

/** How an agent process ended, and what was seen of it before. */
export interface AgentExit {
  agentId: string;
  code: number | null;
  signal: string | null;
  cancelled: boolean;
  /** The agent reported a failure of its own, which the run has told already. */
  failed: boolean;
  /** Its protocol session got the whole answer, and then ends a process that stays. */
  turnCompleted: boolean;
  /** It should have said something and didn't. */
  silent: boolean;
  stdoutTail: string;
  stderrTail: string;
  env: ProcessEnv;
}

export interface RunEnding {
  status: TerminalRunStatus;
  code: number | null;
  signal: string | null;
  failure?: RunFailure;
}

const NO_OUTPUT: RunFailure = {
  code: 'AGENT_EXECUTION_FAILED',
  message:
    'Agent completed without producing any output. The model or provider may have returned an empty response — check the agent logs for upstream errors.',
  retryable: true,
};

export function endingOf(exit: AgentExit): RunEnding {
  const { code, signal } = exit;
  if (exit.failed) return { status: 'failed', code: code ?? 1, signal };
  if (exit.cancelled) return { status: 'canceled', code, signal };
  if (code === 0 || endedBySession(exit.turnCompleted, code, signal)) {
    return exit.silent
      ? { status: 'failed', code, signal, failure: NO_OUTPUT }
      : { status: 'succeeded', code, signal };
  }
  const login = classifyAgentAuthFailure(exit.agentId, `${exit.stderrTail}\n${exit.stdoutTail}`);
  if (login?.status === 'missing') {
    const message = cursorAuthGuidance();
    const failure = { code: 'AGENT_AUTH_REQUIRED', message, retryable: true };
    return { status: 'failed', code: code ?? 1, signal, failure };
  }
  const diagnosis = diagnoseClaudeCliFailure({ ...exit, exitCode: code });
  if (!diagnosis) return { status: 'failed', code, signal };
  const { message, detail, retryable } = diagnosis;
  const failure = { code: 'AGENT_EXECUTION_FAILED', message, details: { detail }, retryable };
  return { status: 'failed', code, signal, failure };
}
