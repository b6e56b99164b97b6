import { isRecord, textOf } from '@vantrel/platform/records';

/** A readable text from an agent's error value, which may hold JSON within JSON. */
export function extractErrorMessage(value: unknown, fallback: string): string {
  if (typeof value === 'string') {
    const parsed = safeParseJson(value);
    return parsed === null ? value : extractErrorMessage(parsed, value);
  }
  if (!isRecord(value)) return fallback;
  const detail = textOf(value['detail']);
  if (detail) return detail;
  const message = textOf(value['message']);
  if (message) return extractErrorMessage(message, message);
  const { error, data } = value;
  if (typeof error === 'string' && error) return error;
  if (typeof error === 'object' && error !== null) return extractErrorMessage(error, fallback);
  return (isRecord(data) && extractErrorMessage(data, '')) || textOf(value['name']) || fallback;
}

/** A record or list, also when it comes as JSON text; null for anything else. */
export function safeParseJson(value: unknown): object | null {
  if (typeof value === 'object') return value;
  if (typeof value !== 'string') return null;
  try {
    const parsed: unknown = JSON.parse(value);
    return typeof parsed === 'object' ? parsed : null;
  } catch {
    return null;
  }
}
