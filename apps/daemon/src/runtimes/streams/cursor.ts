/*
 * Maps Cursor records to agent events: the opening record to a status, assistant messages to text,
 * the result to usage. Anything else is answered with false and left to the caller. Text is
 * compared with all that was sent before, so one state object must stay with a run from start to
 * end.
 */
import { isRecord, withoutUndefined } from '@vantrel/platform/records';
import type { AgentEventSink } from '../types.ts';
import { optionalNumber, optionalText, usageCounters } from './fields.ts';

export interface CursorState {
  /** All assistant text of the run so far. */
  cursorTextSoFar: string;
}

export function handleCursorEvent(
  record: Record<string, unknown>,
  sink: AgentEventSink,
  state: CursorState,
): boolean {
  const { type, subtype, usage } = record;
  if (type === 'system' && subtype === 'init') {
    const model = optionalText(record['model']);
    sink(withoutUndefined({ type: 'status', label: 'initializing', model }));
    return true;
  }
  if (type === 'assistant') {
    const text = extractCursorText(record['message']);
    // A message without text is reported as unknown, while one that merely repeats known text
    // counts as handled though nothing is sent.
    if (!text) return false;
    emitCursorTextDelta(text, sink, state);
    return true;
  }
  if (type === 'result' && isRecord(usage)) {
    const counters = usageCounters(usage, {
      input_tokens: 'inputTokens',
      output_tokens: 'outputTokens',
      cached_read_tokens: 'cacheReadTokens',
      cached_write_tokens: 'cacheWriteTokens',
    });
    const durationMs = optionalNumber(record['duration_ms']);
    sink(withoutUndefined({ type: 'usage', usage: counters, durationMs }));
    return true;
  }
  return false;
}

function extractCursorText(message: unknown): string {
  if (!isRecord(message) || !Array.isArray(message['content'])) return '';
  // Blocks of other types turn into empty strings, and the texts are joined without a separator.
  return message['content']
    .filter(isRecord)
    .map((block) => (block['type'] === 'text' && optionalText(block['text'])) || '')
    .join('');
}

/** Cursor Agent prints now a new piece, now the whole text so far: only what is new goes out. */
export function emitCursorTextDelta(text: string, sink: AgentEventSink, state: CursorState): void {
  const known = state.cursorTextSoFar;
  const repeatsAll = text.startsWith(known);
  const delta = repeatsAll ? text.slice(known.length) : text;
  // Holds exactly what has been sent. `He` and `llo` make `Hello`; a repeated `Hello` then adds
  // nothing, and `Hello world` adds ` world`.
  state.cursorTextSoFar = known + delta;
  if (delta) sink({ type: 'text_delta', delta });
}
