import { failureMessage } from '@vantrel/platform/failure-text';
import type { Redaction } from '@vantrel/platform/secret-redaction';
import type { ConnectionTestKind } from '../../providers/checks/result.ts';
import {
  isLikelyModelErrorText,
  smokeFailureDetail,
  truncateSample,
} from '../../providers/checks/smoke-reply.ts';
import { diagnoseClaudeCliFailure } from '../diagnosis/claude-failure.ts';
import { classifyAgentAuthFailure, cursorAuthGuidance } from '../diagnosis/cursor-login.ts';
import { endedBySession } from '../sessions/stop-agent.ts';
import type { ProcessEnv } from '../types.ts';

/** What ended the wait for the agent. */
export type AgentEnding =
  | { type: 'stream-error'; message: string }
  | { type: 'start-failure'; error: NodeJS.ErrnoException }
  | { type: 'closed'; code: number | null; signal: string | null }
  | { type: 'timeout' | 'aborted' };

/** What was seen of the agent until then. */
export interface AgentSigns {
  agentId: string;
  env: ProcessEnv;
  text: string;
  stderrTail: string;
  rawStdoutTail: string;
  /** The protocol session got the whole answer; it then ends a process that stays. */
  turnCompleted: boolean;
  sessionFailed: boolean;
  /** What the user can do about a failed start, with a blank in front. */
  guidance: string;
}

export interface AgentVerdict {
  kind: ConnectionTestKind;
  detail?: string;
  sample?: string;
  /** How the log calls this outcome. */
  label: string;
}

const SHOWN_TAIL_CHARS = 200;
const DIAGNOSED_TAIL_CHARS = 400;

export function judgeAgentEnding(
  ending: AgentEnding,
  signs: AgentSigns,
  clean: Redaction,
): AgentVerdict {
  switch (ending.type) {
    case 'timeout':
    case 'aborted':
      return { kind: 'timeout', label: ending.type };
    case 'stream-error':
      return judgeStreamError(signs.agentId, clean(ending.message));
    case 'start-failure': {
      const detail = clean(failureMessage(ending.error) + signs.guidance);
      const missing = ending.error.code === 'ENOENT';
      const kind = missing ? 'agent_not_installed' : 'agent_spawn_failed';
      return { kind, detail, label: 'spawn_failed' };
    }
    case 'closed':
      return judgeExit(ending, signs, clean);
  }
}

function judgeStreamError(agentId: string, detail: string): AgentVerdict {
  const login = missingLogin(agentId, detail);
  if (login) return login;
  return isLikelyModelErrorText(detail)
    ? { kind: 'not_found_model', detail, label: 'not_found_model' }
    : { kind: 'agent_spawn_failed', detail, label: 'stream_error' };
}

function judgeExit(
  { code, signal }: { code: number | null; signal: string | null },
  signs: AgentSigns,
  clean: Redaction,
): AgentVerdict {
  const cleanExit = code === 0 || endedBySession(signs.turnCompleted, code, signal);
  const text = clean(signs.text).trim();
  const sample = truncateSample(text);
  if (isLikelyModelErrorText(sample)) {
    return {
      kind: 'not_found_model',
      detail: smokeFailureDetail(sample),
      label: 'not_found_model',
    };
  }
  if (text && cleanExit) return { kind: 'success', sample, label: 'ok' };

  const stderr = clean(signs.stderrTail).trim();
  const stdout = clean(signs.rawStdoutTail).trim() || text;
  const seen = [
    code === null ? '' : `exit ${code}`,
    signal ? `signal ${signal}` : '',
    stderr && `stderr: ${stderr.slice(-SHOWN_TAIL_CHARS)}`,
    stdout && `stdout: ${stdout.slice(-SHOWN_TAIL_CHARS)}`,
  ];
  const detail = seen.filter(Boolean).join(' · ');
  const login = missingLogin(signs.agentId, detail);
  if (login) return login;
  const diagnosis = diagnoseClaudeCliFailure({
    agentId: signs.agentId,
    exitCode: code,
    signal,
    stderrTail: stderr.slice(-DIAGNOSED_TAIL_CHARS),
    stdoutTail: stdout.slice(-DIAGNOSED_TAIL_CHARS),
    env: signs.env,
  });
  if (diagnosis) {
    return { kind: 'agent_spawn_failed', detail: diagnosis.detail, label: 'claude_diagnostic' };
  }
  return {
    kind: signs.sessionFailed || !cleanExit ? 'agent_spawn_failed' : 'unknown',
    detail: (detail || 'Agent exited without producing assistant text') + clean(signs.guidance),
    label: text ? 'exit_failed' : 'no_text',
  };
}

function missingLogin(agentId: string, text: string): AgentVerdict | undefined {
  const login = classifyAgentAuthFailure(agentId, text);
  if (login?.status !== 'missing') return undefined;
  const detail = login.message ?? cursorAuthGuidance();
  return { kind: 'agent_auth_required', detail, label: 'auth_required' };
}
