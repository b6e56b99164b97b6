import type { AgentEvent } from '@vantrel/contracts/agent-events';

/** A choice in an agent's model picker; `id` is what its model flag gets. */
export interface ModelOption {
  id: string;
  label: string;
}

/** Passes no model flag: the agent uses the model of its own configuration. */
export const DEFAULT_MODEL_OPTION: ModelOption = Object.freeze({
  id: 'default',
  label: 'Default (CLI config)',
});

export interface ReasoningOption {
  id: string;
  label: string;
}

export type AgentStreamFormat =
  | 'claude-stream-json'
  | 'json-event-stream'
  | 'qoder-stream-json'
  | 'copilot-stream-json'
  | 'pi-rpc'
  | 'acp-json-rpc'
  | 'plain';

/** The environment handed to a child process. */
export type ProcessEnv = Record<string, string | undefined>;

export interface BuildArgsOptions {
  model?: string | null;
  reasoning?: string | null;
}

export interface AgentRuntimeContext {
  /** The run's working folder. */
  cwd?: string | undefined;
  /** The user's variables for this agent. */
  configured?: Readonly<Record<string, string>>;
}

/** Everything the daemon knows about one coding-agent program. */
export interface AgentDef {
  readonly id: string;
  readonly name: string;
  readonly bin?: string;
  /** Tried in order when `bin` is not found. */
  readonly fallbackBins?: readonly string[];
  readonly versionArgs: readonly string[];
  readonly helpArgs?: readonly string[];
  /** Flag text searched for in the help output → capability key. */
  readonly capabilityFlags?: Readonly<Record<string, string>>;
  readonly fallbackModels?: readonly ModelOption[];
  readonly listModels?: {
    readonly args: readonly string[];
    readonly parse: (stdout: string) => ModelOption[] | null;
    readonly timeoutMs?: number;
  };
  /** Model discovery of the agent's own; takes precedence over `listModels`. */
  readonly fetchModels?: (executablePath: string, env: ProcessEnv) => Promise<ModelOption[] | null>;
  readonly reasoningOptions?: readonly ReasoningOption[];
  /** The arguments of one run, without the executable. */
  readonly buildArgs: (
    prompt: string,
    imagePaths: readonly string[],
    extraAllowedDirs?: readonly string[],
    options?: BuildArgsOptions,
    runtimeContext?: AgentRuntimeContext,
  ) => string[];
  readonly promptViaStdin?: boolean;
  readonly streamFormat?: AgentStreamFormat;
  /** Mapper of the JSON event stream; the agent's `id` when absent. */
  readonly eventParser?: string;
  readonly env?: Readonly<Record<string, string>>;
  readonly mcpDiscovery?: 'mature-acp';
  /** The prompt is one command-line argument of at most this many UTF-8 bytes. */
  readonly maxPromptArgBytes?: number;
  readonly supportsImagePaths?: boolean;
}

export type AgentEventSink = (event: AgentEvent) => void;

/** Reads one agent process's standard output, decoded as UTF-8. Neither operation throws. */
export interface AgentOutput {
  feed(text: string): void;
  /** Called once, when the process has closed. */
  flush(): void;
}

/** A protocol session (ACP, pi) that drives one turn over the agent's standard streams. */
export interface AgentSessionHandle {
  hasFatalError(): boolean;
  /** True once the turn's answer arrived, unless the session failed or was aborted. */
  completedSuccessfully?(): boolean;
  /** Ends the turn; stopping the process is the caller's task. */
  abort(): void;
}

/** What a protocol session reports to its run. */
export interface AgentSessionSink {
  (event: 'agent', data: AgentEvent): void;
  (event: 'error', data: { message: string }): void;
}
