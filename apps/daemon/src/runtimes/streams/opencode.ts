/*
 * Maps OpenCode records to agent events; most details sit in the record's `part`. A tool call can
 * appear in several records as its state moves on, so the state remembers which calls were
 * announced and must last for the whole stream. Unknown types and parts without the needed fields
 * are answered with false.
 */
import type { UsageCounters } from '@vantrel/contracts/agent-events';
import { isRecord, recordOf, textOf, withoutUndefined } from '@vantrel/platform/records';
import type { AgentEventSink } from '../types.ts';
import { extractErrorMessage, safeParseJson } from './error-message.ts';
import { contentText, optionalNumber, usageCounters } from './fields.ts';

export interface OpenCodeState {
  /** Session and call id of the tool calls already announced. */
  openCodeToolUses: Set<string>;
}

export function handleOpenCodeEvent(
  record: Record<string, unknown>,
  sink: AgentEventSink,
  state: OpenCodeState,
): boolean {
  const part = recordOf(record['part']);
  const { text, tool, callID } = part;
  switch (record['type']) {
    case 'step_start':
      sink({ type: 'status', label: 'running' });
      return true;
    case 'text':
      if (typeof text !== 'string' || !text) return false;
      sink({ type: 'text_delta', delta: text });
      return true;
    case 'tool_use': {
      if (typeof tool !== 'string' || typeof callID !== 'string') return false;
      // Makes the key `s1:c1`, so equal call ids in two sessions are two calls. The events
      // themselves carry the plain call id.
      const session = textOf(record['sessionID']) ?? 'session';
      readToolCall(`${session}:${callID}`, callID, tool, recordOf(part['state']), sink, state);
      return true;
    }
    case 'step_finish': {
      const usage = formatOpenCodeUsage(part['tokens']);
      if (usage)
        sink(withoutUndefined({ type: 'usage', usage, costUsd: optionalNumber(part['cost']) }));
      // Also true when there were no counters: the step was understood, and its record should not
      // turn up as `raw`.
      return true;
    }
    case 'error': {
      const message = extractErrorMessage(record['error'] ?? record['message'], 'OpenCode error');
      sink({ type: 'error', message, raw: JSON.stringify(record) });
      return true;
    }
    default:
      return false;
  }
}

function readToolCall(
  key: string,
  id: string,
  name: string,
  call: Record<string, unknown>,
  sink: AgentEventSink,
  state: OpenCodeState,
): void {
  // The input is taken from the first record of a call; what later ones hold there is ignored.
  if (!state.openCodeToolUses.has(key)) {
    state.openCodeToolUses.add(key);
    const input = parsedInput(call['input']);
    sink({ type: 'tool_use', id, name, input });
  }
  // Not an `else`: a call first seen when already completed gives its announcement and its result
  // from one record.
  if (call['status'] === 'completed') {
    const content = contentText(call['output']);
    sink({ type: 'tool_result', toolUseId: id, content, isError: false });
  }
}

/**
 * The text `{"a":1}` becomes an object. `plain` and `5` stay text, as only records and lists are
 * taken from JSON, and a missing input becomes null.
 */
const parsedInput = (input: unknown) => safeParseJson(input) ?? input ?? null;

export function formatOpenCodeUsage(tokens: unknown): UsageCounters | null {
  if (!isRecord(tokens)) return null;
  // Merges two levels: `{ input: 3, cache: { read: 2 } }` gives 3 input tokens and 2 cached read
  // tokens.
  const usage = {
    ...usageCounters(tokens, {
      input_tokens: 'input',
      output_tokens: 'output',
      thought_tokens: 'reasoning',
    }),
    ...usageCounters(recordOf(tokens['cache']), {
      cached_read_tokens: 'read',
      cached_write_tokens: 'write',
    }),
  };
  // Null tells the caller to send no usage event, which an empty object would not, being truthy.
  return Object.keys(usage).length > 0 ? usage : null;
}
