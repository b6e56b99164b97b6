/*
 * Maps Gemini CLI records to agent events without keeping state. A record that doesn't fit a known
 * shape is answered with false, before anything was sent for it.
 */
import { isRecord, withoutUndefined } from '@vantrel/platform/records';
import type { AgentEventSink } from '../types.ts';
import { extractErrorMessage } from './error-message.ts';
import { optionalNumber, optionalText, usageCounters } from './fields.ts';

export function handleGeminiEvent(record: Record<string, unknown>, sink: AgentEventSink): boolean {
  const { type, role, content, stats } = record;
  if (type === 'init') {
    const model = optionalText(record['model']);
    sink(withoutUndefined({ type: 'status', label: 'initializing', model }));
    return true;
  }
  // The role check keeps the user's own prompt, which the stream repeats, out of the answer.
  if (type === 'message' && role === 'assistant' && typeof content === 'string' && content) {
    sink({ type: 'text_delta', delta: content });
    return true;
  }
  if (type === 'result' && isRecord(stats)) {
    const usage = usageCounters(stats, {
      input_tokens: 'input_tokens',
      output_tokens: 'output_tokens',
      cached_read_tokens: 'cached',
    });
    sink(
      withoutUndefined({ type: 'usage', usage, durationMs: optionalNumber(stats['duration_ms']) }),
    );
    // A failed run still has its usage reported, and the error follows it as a second event from
    // the same record.
    if (record['status'] === 'error') {
      sink({ type: 'error', message: extractErrorMessage(record['error'], 'Gemini CLI error') });
    }
    return true;
  }
  return false;
}
