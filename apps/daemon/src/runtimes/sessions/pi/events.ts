/*
 * Turns the records that pi reports during a turn into agent events and hands them to a sink.
 * mapPiRpcEvent keeps "agent_end" apart as a return value and puts other records through
 * agentEvents, which chooses by type and may answer with no event, one or two. The context lives
 * as long as the turn: both durations are measured from its start, and its flag singles out the
 * first text. The same "agent_end" record can then be given to turnFailure, since its mapping
 * doesn't tell a good end from a refused one.
 */
import type { AgentErrorEvent, AgentEvent } from '@vantrel/contracts/agent-events';
import { isRecord, recordOf, textOf } from '@vantrel/platform/records';
import { usageCounters } from '../../streams/fields.ts';
import type { AgentSessionSink } from '../../types.ts';

export interface PiEventContext {
  /** Milliseconds since the epoch. */
  startedAt: number;
  /**
   * Set by the first text delta and not reset here, so one context yields at most one "streaming"
   * status.
   */
  firstTokenSeen: boolean;
}

type PiRecord = Record<string, unknown>;

/** Reports one event of pi as agent events; answers "agent_end" for the one that ends the turn. */
export function mapPiRpcEvent(
  event: PiRecord,
  send: AgentSessionSink,
  context: PiEventContext,
): 'agent_end' | undefined {
  // Nothing is sent for the end of a turn; the caller has to act on the answer.
  if (event['type'] === 'agent_end') return 'agent_end';
  for (const mapped of agentEvents(event, context)) send('agent', mapped);
  return undefined;
}

/** Why the model's provider refused the turn that this "agent_end" tells of, if it did. */
export function turnFailure({ messages }: PiRecord): string | undefined {
  // Only the last message decides, so an error that a later message followed is no failure. A
  // missing or empty list counts as no failure either.
  const last: unknown = Array.isArray(messages) ? messages.at(-1) : undefined;
  if (!isRecord(last) || last['stopReason'] !== 'error') return undefined;
  return textOf(last['errorMessage']) ?? 'Agent error';
}

function agentEvents(event: PiRecord, context: PiEventContext): AgentEvent[] {
  switch (event['type']) {
    case 'agent_start':
      return [{ type: 'status', label: 'working' }];
    case 'turn_start':
      return [{ type: 'status', label: 'thinking' }];
    case 'turn_end':
      return usageEvents(event, context);
    case 'message_update':
      return messageEvents(event, context);
    case 'tool_execution_start':
      return [
        {
          type: 'tool_use',
          id: textOf(event['toolCallId']) ?? null,
          name: textOf(event['toolName']) ?? null,
          input: event['args'] ?? null,
        },
      ];
    case 'tool_execution_end':
      return [
        {
          type: 'tool_result',
          toolUseId: textOf(event['toolCallId']) ?? null,
          content: toolResultText(event['result']),
          isError: event['isError'] === true,
        },
      ];
    case 'extension_error':
      return [failure(event, event['error'], 'Extension error')];
    case 'compaction_start':
      return [{ type: 'status', label: 'compacting' }];
    case 'auto_retry_start':
      return [{ type: 'status', label: 'retrying' }];
    case 'auto_retry_end':
      // Only an explicit false is a failure; a missing "success" stays silent like true.
      if (event['success'] !== false) return [];
      return [failure(event, event['finalError'], 'Auto-retry exhausted')];
    default:
      return [];
  }
}

function messageEvents(event: PiRecord, context: PiEventContext): AgentEvent[] {
  const part = event['assistantMessageEvent'];
  if (!isRecord(part)) return [];
  const { type, delta } = part;
  if (type === 'thinking_start' || type === 'thinking_end') return [{ type }];
  // Checked before the delta's type, because an error may come without any delta and must still be
  // told.
  if (type === 'error') {
    return [failure(event, textOf(part['reason']) ?? delta, 'Agent error')];
  }
  if (typeof delta !== 'string') return [];
  if (type === 'thinking_delta') return [{ type, delta }];
  if (type !== 'text_delta') return [];
  if (context.firstTokenSeen) return [{ type, delta }];
  // With a start at 1000 and the first text at 1850, the status carries ttftMs 850 and goes out
  // ahead of that text; later deltas go out alone.
  context.firstTokenSeen = true;
  const ttftMs = Date.now() - context.startedAt;
  return [
    { type: 'status', label: 'streaming', ttftMs },
    { type, delta },
  ];
}

function usageEvents({ message }: PiRecord, context: PiEventContext): AgentEvent[] {
  const reported = isRecord(message) ? message['usage'] : undefined;
  if (!isRecord(reported)) return [];
  const usage = usageCounters(reported, {
    input_tokens: 'input',
    output_tokens: 'output',
    cached_read_tokens: 'cacheRead',
    cached_write_tokens: 'cacheWrite',
    total_tokens: 'totalTokens',
  });
  // A report with a cost but no counters yields no usage event at all.
  if (Object.keys(usage).length === 0) return [];
  const cost = recordOf(reported['cost']);
  // The test is on the type, so a total of 0 is kept and "totalCost" is read only when "total" is
  // no number.
  const costUsd = [cost['total'], cost['totalCost']].find((value) => typeof value === 'number');
  const durationMs = Date.now() - context.startedAt;
  return [{ type: 'usage', usage, costUsd: costUsd ?? null, durationMs }];
}

function failure(raw: PiRecord, message: unknown, otherwise: string): AgentErrorEvent {
  return { type: 'error', message: textOf(message) ?? otherwise, raw };
}

/**
 * Joins the parts by line, keeping those that aren't text as JSON: a text "a" and then
 * {"type":"image"} become "a", a line break and {"type":"image"}.
 */
function toolResultText(result: unknown): string {
  const content = isRecord(result) ? result['content'] : undefined;
  if (typeof content === 'string') return content;
  if (!Array.isArray(content)) return '';
  return content
    .map((part: unknown) =>
      isRecord(part) && part['type'] === 'text'
        ? (textOf(part['text']) ?? '')
        : JSON.stringify(part),
    )
    .join('\n');
}
