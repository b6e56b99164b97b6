/** Counters that the stream readers fill; a counter the agent didn't report is absent. */
export type UsageCounters = {
  input_tokens?: number;
  output_tokens?: number;
  cached_read_tokens?: number;
  cached_write_tokens?: number;
  thought_tokens?: number;
  total_tokens?: number;
};

export type StatusEvent = {
  type: 'status';
  label: string;
  model?: string | null;
  sessionId?: string | null;
  /** Milliseconds until the first token. */
  ttftMs?: number;
  qodercliVersion?: string;
};

export type TextDeltaEvent = { type: 'text_delta'; delta: string };
export type ThinkingStartEvent = { type: 'thinking_start' };
export type ThinkingDeltaEvent = { type: 'thinking_delta'; delta: string };
export type ThinkingEndEvent = { type: 'thinking_end' };

export type ToolUseEvent = {
  type: 'tool_use';
  id: string | null;
  name: string | null;
  input: unknown;
};

export type ToolResultEvent = {
  type: 'tool_result';
  /** The `id` of the tool use that this answers. */
  toolUseId: string | null;
  /** Absent when the agent gave the result no content. */
  content?: string;
  isError: boolean;
};

export type UsageEvent = {
  type: 'usage';
  /** `UsageCounters`, or the agent's own record where its reader passes that through. */
  usage: Record<string, unknown> | null;
  costUsd?: number | null;
  durationMs?: number | null;
  stopReason?: string | null;
  modelUsage?: unknown;
  isError?: boolean;
};

export type AgentErrorEvent = {
  type: 'error';
  message: string;
  /** The line or record that reported the failure. */
  raw?: string | Record<string, unknown>;
};

export type RawEvent = { type: 'raw'; line: string };

/** What any agent program reports while it works, in the one vocabulary all readers share. */
export type AgentEvent =
  | StatusEvent
  | TextDeltaEvent
  | ThinkingStartEvent
  | ThinkingDeltaEvent
  | ThinkingEndEvent
  | ToolUseEvent
  | ToolResultEvent
  | UsageEvent
  | AgentErrorEvent
  | RawEvent;
