import type { TerminalRunStatus } from '../../runs/run-record.ts';
import type { TelemetryConsent } from '../../settings/app-config-rules.ts';

/** All a trace tells of a finished run. Its texts hold no secrets; its times are epoch milliseconds. */
export interface RunTraceContext {
  installationId?: string | undefined;
  /** Empty when the run has none, as `conversationId` and `messageId`. */
  projectId: string;
  conversationId: string;
  agentId?: string | undefined;
  run: {
    runId: string;
    status: TerminalRunStatus;
    startedAt: number;
    endedAt: number;
    error?: string | undefined;
  };
  message: {
    messageId: string;
    prompt: string;
    output: string;
    usage?: TokenUsage | undefined;
  };
  artifacts: ArtifactSummary[];
  tools: ToolCallSummary[];
  eventsSummary: { toolCalls: number; errors: number; durationMs: number };
  prefs: TelemetryConsent;
  turn?: TurnInfo | undefined;
  runtime: RuntimeInfo;
}

export interface TokenUsage {
  inputTokens?: number | undefined;
  outputTokens?: number | undefined;
  totalTokens?: number | undefined;
}

export interface ArtifactSummary {
  slug: string;
  type: string;
  sizeBytes: number;
}

export interface ToolCallSummary {
  id: string;
  name: string;
  startedAt: number;
  endedAt: number;
  input?: string | undefined;
  output?: string | undefined;
  /** Absent until a result arrived. */
  isError?: boolean | undefined;
}

export interface TurnInfo {
  model?: string | undefined;
  reasoning?: string | undefined;
  skillId?: string | undefined;
  designSystemId?: string | undefined;
}

export interface RuntimeInfo {
  nodeVersion: string;
  os: string;
  osRelease: string;
  arch: string;
  appVersion?: string;
  appChannel?: string;
  packaged?: boolean;
}
