import { isRecord, textOf } from '@vantrel/platform/records';

/** What a run event adds to the agent's answer. */
export function spokenText(event: string, data: unknown): string {
  if (!isRecord(data)) return '';
  const { type, delta, chunk } = data;
  if (event === 'agent' && type === 'text_delta') return textOf(delta) ?? '';
  // Agents that print plain text.
  return event === 'stdout' ? (textOf(chunk) ?? '') : '';
}
