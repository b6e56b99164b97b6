import type { AgentEvent, UsageCounters } from '@vantrel/contracts/agent-events';
import { isRecord, recordsOf, textOf } from '@vantrel/platform/records';
import { usageCounters } from '../../streams/fields.ts';

/** The agent's token counters under the daemon's names; null when it reported none. */
export function formatUsage(usage: unknown): UsageCounters | null {
  if (!isRecord(usage)) return null;
  const counters = usageCounters(usage, {
    input_tokens: 'inputTokens',
    output_tokens: 'outputTokens',
    cached_read_tokens: 'cachedReadTokens',
    thought_tokens: 'thoughtTokens',
    total_tokens: 'totalTokens',
  });
  return Object.keys(counters).length > 0 ? counters : null;
}

/** The option that lets the agent go on, the most lasting first; null when none does. */
export function choosePermissionOutcome(options: unknown): string | null {
  const offered = recordsOf(options);
  if (offered.some((option) => option['optionId'] === 'approve_for_session')) {
    return 'approve_for_session';
  }
  const firstOfKind = (kind: string) =>
    textOf(offered.find((option) => option['kind'] === kind)?.['optionId']);
  return firstOfKind('allow_always') ?? firstOfKind('allow_once') ?? null;
}

/** Turns the session's updates into agent events; tool calls, plans and modes are not reported. */
export function createUpdateReader(startedAt: number): (update: unknown) => AgentEvent[] {
  let thinking = false;
  let streaming = false;
  return (update) => {
    if (!isRecord(update) || !isRecord(update['content'])) return [];
    const delta = textOf(update['content']['text']);
    if (!delta) return [];
    if (update['sessionUpdate'] === 'agent_thought_chunk') {
      const first = !thinking;
      thinking = true;
      const event: AgentEvent = { type: 'thinking_delta', delta };
      return first ? [{ type: 'thinking_start' }, event] : [event];
    }
    if (update['sessionUpdate'] === 'agent_message_chunk') {
      const first = !streaming;
      streaming = true;
      const event: AgentEvent = { type: 'text_delta', delta };
      const ttftMs = Date.now() - startedAt;
      return first ? [{ type: 'status', label: 'streaming', ttftMs }, event] : [event];
    }
    return [];
  };
}
