import { isRecord, textOf } from '@vantrel/platform/records';
import { redactSecrets } from '@vantrel/platform/redaction';
import type { RunEvent } from '../../runs/run-record.ts';
import type { TokenUsage, ToolCallSummary } from './trace-context.ts';

const ERROR_MAX_CHARACTERS = 1000;

export function summarizeEvents(events: readonly RunEvent[]): {
  toolCalls: number;
  errors: number;
} {
  const ofAgent = (type: string) => events.filter((event) => agentEventOf(event, type)).length;
  return {
    toolCalls: ofAgent('tool_use'),
    errors: ofAgent('error') + events.filter(({ event }) => event === 'error').length,
  };
}

/** The newest usage report alone counts, whatever it lacks. */
export function findUsage(events: readonly RunEvent[]): TokenUsage | undefined {
  for (const event of events.toReversed()) {
    const usage = agentEventOf(event, 'usage')?.['usage'];
    if (!isRecord(usage)) continue;
    const inputTokens = numberOf(usage['input_tokens']);
    const outputTokens = numberOf(usage['output_tokens']);
    if (inputTokens === undefined && outputTokens === undefined) return undefined;
    const totalTokens =
      inputTokens === undefined || outputTokens === undefined
        ? undefined
        : inputTokens + outputTokens;
    return { inputTokens, outputTokens, totalTokens };
  }
  return undefined;
}

/** What the newest error event with a text says. */
export function pickRunError(events: readonly RunEvent[]): string | undefined {
  for (const { event, data } of events.toReversed()) {
    if (event !== 'error' || !isRecord(data)) continue;
    const { error, message } = data;
    const text = (isRecord(error) ? textOf(error['message']) : undefined) ?? textOf(message);
    if (text) return redactSecrets(text).slice(0, ERROR_MAX_CHARACTERS);
  }
  return undefined;
}

/** The run's tool calls in the order of their first appearance, each within the run's own time. */
export function collectToolCalls(
  events: readonly RunEvent[],
  run: { startedAt: number; endedAt: number },
): ToolCallSummary[] {
  const calls = new Map<string, ToolCallSummary>();
  for (const event of events) {
    const at = event.timestamp;
    const use = agentEventOf(event, 'tool_use');
    if (typeof use?.['id'] === 'string') {
      const { id, name, input } = use;
      calls.set(id, { ...newCall(id, name, at), input: toolPayloadText(input) });
    }
    const result = agentEventOf(event, 'tool_result');
    if (typeof result?.['toolUseId'] === 'string') {
      const { toolUseId: id, content, isError } = result;
      const call = calls.get(id) ?? newCall(id, undefined, at);
      calls.set(id, {
        ...call,
        endedAt: Math.max(call.startedAt, at),
        output: toolPayloadText(content) ?? call.output,
        isError: isError === true,
      });
    }
  }
  return [...calls.values()].map((call) => {
    const startedAt = within(call.startedAt, run.startedAt, run.endedAt);
    return { ...call, startedAt, endedAt: within(call.endedAt, startedAt, run.endedAt) };
  });
}

/** What a tool was given or gave back, as text; none for nothing. */
function toolPayloadText(payload: unknown): string | undefined {
  if (payload === undefined || payload === null) return undefined;
  if (typeof payload === 'string') return redactSecrets(payload);
  // Once the whole is JSON, since some secrets are known only by the name of the member that holds
  // them. Each text before that, as a marker there can't take in the quotes around it.
  return redactSecrets(
    JSON.stringify(payload, (_name, part) =>
      typeof part === 'string' ? redactSecrets(part) : part,
    ),
  );
}

const newCall = (id: string, name: unknown, at: number): ToolCallSummary => ({
  id,
  name: redactSecrets(textOf(name) ?? 'unknown'),
  startedAt: at,
  endedAt: at,
});

/** The agent's own event of that type, when this is one. */
function agentEventOf(
  { event, data }: RunEvent,
  type: string,
): Record<string, unknown> | undefined {
  return event === 'agent' && isRecord(data) && data['type'] === type ? data : undefined;
}

const numberOf = (value: unknown) => (typeof value === 'number' ? value : undefined);

const within = (time: number, earliest: number, latest: number) =>
  Math.min(Math.max(time, earliest), latest);
