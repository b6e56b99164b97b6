import type { ChildProcess } from 'node:child_process';
import type { AgentSessionHandle } from '../runtimes/types.ts';

export type TerminalRunStatus = 'succeeded' | 'failed' | 'canceled';
export type RunStatus = 'queued' | 'running' | TerminalRunStatus;

export const TERMINAL_RUN_STATUSES: ReadonlySet<string> = new Set<TerminalRunStatus>([
  'succeeded',
  'failed',
  'canceled',
]);

export interface RunEvent {
  id: number;
  event: string;
  data: unknown;
  timestamp: number;
}

/** A stream that follows a run live. */
export interface RunClient {
  send(event: string, data: unknown, id: number): unknown;
  end(): void;
  cleanup(): void;
}

/** What tells a run apart from others; a client may give each of them. */
export interface RunIdentity {
  projectId: string | null;
  conversationId: string | null;
  assistantMessageId: string | null;
  clientRequestId: string | null;
  agentId: string | null;
  appliedPluginSnapshotId: string | null;
  pluginId: string | null;
}

export interface RunRecord extends RunIdentity {
  readonly id: string;
  status: RunStatus;
  readonly createdAt: number;
  updatedAt: number;
  /** The newest events only; ids go on counting when old ones are dropped. */
  events: RunEvent[];
  nextEventId: number;
  readonly clients: Set<RunClient>;
  readonly waiters: Set<(body: RunStatusBody) => void>;
  child: ChildProcess | null;
  acpSession: AgentSessionHandle | null;
  exitCode: number | null;
  signal: string | null;
  cancelRequested: boolean;
  /** As the client asked for them, before any check. */
  userPrompt?: string;
  model?: string;
  reasoning?: string;
  skillId?: string;
  designSystemId?: string;
}

/** Ended, or told to end: nothing more may be started for it. */
export const isStopped = (run: RunRecord) =>
  run.cancelRequested || TERMINAL_RUN_STATUSES.has(run.status);

export interface RunStatusBody {
  id: string;
  projectId: string | null;
  conversationId: string | null;
  assistantMessageId: string | null;
  agentId: string | null;
  appliedPluginSnapshotId: string | null;
  pluginId: string | null;
  status: RunStatus;
  createdAt: number;
  updatedAt: number;
  exitCode: number | null;
  signal: string | null;
}

export const statusBody = (run: RunRecord): RunStatusBody => ({
  id: run.id,
  projectId: run.projectId,
  conversationId: run.conversationId,
  assistantMessageId: run.assistantMessageId,
  agentId: run.agentId,
  appliedPluginSnapshotId: run.appliedPluginSnapshotId,
  pluginId: run.pluginId,
  status: run.status,
  createdAt: run.createdAt,
  updatedAt: run.updatedAt,
  exitCode: run.exitCode,
  signal: run.signal,
});
