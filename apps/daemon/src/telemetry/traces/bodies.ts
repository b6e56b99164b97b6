import type { RunTraceContext, ToolCallSummary } from './trace-context.ts';

export const INPUT_MAX_BYTES = 8192;
export const OUTPUT_MAX_BYTES = 16_384;
export const TOOL_INPUT_MAX_BYTES = 4096;
export const TOOL_OUTPUT_MAX_BYTES = 4096;
export const ARTIFACTS_MAX_ITEMS = 50;
export const SESSION_ID_MAX = 200;

type Body = Record<string, unknown>;

export function trace(context: RunTraceContext): Body {
  const { run, turn, runtime, conversationId } = context;
  const { startTime, input, output } = runFacts(context);
  return {
    id: run.runId,
    name: 'vantrel-turn',
    sessionId: conversationId.length > SESSION_ID_MAX ? undefined : conversationId,
    userId: context.installationId,
    tags: buildTagList(context),
    input,
    output,
    metadata: {
      success: succeeded(context),
      status: run.status,
      error: run.error,
      eventsSummary: context.eventsSummary,
      tokens: tokenCounts(context),
      ...artifactList(context),
      projectId: context.projectId || undefined,
      agent: context.agentId,
      model: turn?.model,
      reasoning: turn?.reasoning,
      skillId: turn?.skillId,
      designSystemId: turn?.designSystemId,
      appVersion: runtime.appVersion,
      appChannel: runtime.appChannel,
      packaged: runtime.packaged,
      nodeVersion: runtime.nodeVersion,
      os: runtime.os,
      osRelease: runtime.osRelease,
      arch: runtime.arch,
    },
    timestamp: startTime,
  };
}

export function buildTagList({ projectId, agentId, turn, runtime }: RunTraceContext): string[] {
  const known = {
    agent: agentId,
    model: turn?.model,
    skill: turn?.skillId,
    ds: turn?.designSystemId,
    os: runtime.os,
  };
  return [
    'vantrel',
    `project:${projectId}`,
    ...Object.entries(known)
      .filter(([, value]) => value)
      .map(([name, value]) => `${name}:${value}`),
  ];
}

export function agentSpan(context: RunTraceContext): Body {
  const { run, message, eventsSummary } = context;
  const { toolCalls, errors, durationMs } = eventsSummary;
  const messageId = message.messageId || undefined;
  return {
    id: agentSpanId(context),
    traceId: run.runId,
    name: 'agent-run',
    ...runFacts(context),
    metadata: { status: run.status, messageId, durationMs, toolCalls, errors },
  };
}

export function generation(context: RunTraceContext): Body {
  const { turn, eventsSummary } = context;
  const tokens = tokenCounts(context);
  return {
    ...underAgentSpan(context, 'gen'),
    name: 'llm',
    model: turn?.model,
    modelParameters: turn?.reasoning ? { reasoning: turn.reasoning } : undefined,
    ...runFacts(context),
    usage: tokens && { ...tokens, unit: 'TOKENS' },
    metadata: { durationMs: eventsSummary.durationMs },
  };
}

export function toolSpan(context: RunTraceContext, tool: ToolCallSummary): Body {
  return {
    ...underAgentSpan(context, `tool-${tool.id}`),
    name: `tool:${tool.name}`,
    startTime: isoTime(tool.startedAt),
    endTime: isoTime(tool.endedAt),
    input: sharedText(context, tool.input, TOOL_INPUT_MAX_BYTES),
    output: sharedText(context, tool.output, TOOL_OUTPUT_MAX_BYTES),
    level: tool.isError ? 'ERROR' : 'DEFAULT',
    metadata: {
      toolCallId: tool.id,
      toolName: tool.name,
      hasInput: tool.input !== undefined,
      hasOutput: tool.output !== undefined,
      isError: tool.isError ?? false,
    },
  };
}

export function artifactSummary(context: RunTraceContext): Body | undefined {
  const list = artifactList(context);
  if (!list?.artifacts.length) return undefined;
  return {
    ...underAgentSpan(context, 'artifacts'),
    name: 'artifact-summary',
    startTime: isoTime(context.run.endedAt),
    metadata: list,
  };
}

/** Also for a run that succeeded in spite of errors. */
export function errorEvent(context: RunTraceContext): Body | undefined {
  const { run, eventsSummary } = context;
  const { errors } = eventsSummary;
  if (succeeded(context) && errors === 0) return undefined;
  return {
    ...underAgentSpan(context, 'error'),
    name: succeeded(context) ? 'error-summary' : 'run-error',
    startTime: isoTime(run.endedAt),
    level: 'ERROR',
    statusMessage: run.error,
    metadata: { status: run.status, errors },
  };
}

const succeeded = ({ run }: RunTraceContext) => run.status === 'succeeded';

const agentSpanId = ({ run }: RunTraceContext) => `${run.runId}-agent`;

const underAgentSpan = (context: RunTraceContext, suffix: string): Body => ({
  id: `${context.run.runId}-${suffix}`,
  traceId: context.run.runId,
  parentObservationId: agentSpanId(context),
});

/** What the agent's span and its generation tell alike. */
const runFacts = (context: RunTraceContext) => ({
  startTime: isoTime(context.run.startedAt),
  endTime: isoTime(context.run.endedAt),
  input: sharedText(context, context.message.prompt, INPUT_MAX_BYTES),
  output: sharedText(context, context.message.output, OUTPUT_MAX_BYTES),
  level: succeeded(context) ? 'DEFAULT' : 'ERROR',
  statusMessage: context.run.error,
});

function tokenCounts({ message: { usage } }: RunTraceContext): Body | undefined {
  if (!usage) return undefined;
  return { input: usage.inputTokens, output: usage.outputTokens, total: usage.totalTokens };
}

function artifactList({ artifacts, prefs }: RunTraceContext) {
  if (prefs.artifactManifest !== true) return undefined;
  return {
    artifacts: artifacts.slice(0, ARTIFACTS_MAX_ITEMS),
    artifactsTruncated: artifacts.length > ARTIFACTS_MAX_ITEMS || undefined,
  };
}

const isoTime = (milliseconds: number) => new Date(milliseconds).toISOString();

function sharedText(
  { prefs }: RunTraceContext,
  text: string | undefined,
  maxBytes: number,
): string | undefined {
  return prefs.content === true && text ? cutToBytes(text, maxBytes) : undefined;
}

/** The longest start of the text that takes at most so many bytes in UTF-8, in whole characters. */
function cutToBytes(text: string, maxBytes: number): string {
  const { read } = new TextEncoder().encodeInto(text, new Uint8Array(maxBytes));
  return text.slice(0, read);
}
