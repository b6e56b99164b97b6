/*
 * Small checks that bring untyped JSON fields into the shape agent events need, without throwing
 * on a wrong type. The `OrNull` forms suit events that always carry the field, the `optional`
 * forms those where an absent field is left out.
 */
import type { UsageCounters } from '@vantrel/contracts/agent-events';
import { isRecord } from '@vantrel/platform/records';

type JsonRecord = Record<string, unknown>;

export const textOrNull = (value: unknown) => (typeof value === 'string' ? value : null);
export const numberOrNull = (value: unknown) => (typeof value === 'number' ? value : null);
export const recordOrNull = (value: unknown) => (isRecord(value) ? value : null);

export const optionalText = (value: unknown) => (typeof value === 'string' ? value : undefined);
export const optionalNumber = (value: unknown) => (typeof value === 'number' ? value : undefined);

/** Usage counters from an agent's own field names; what isn't a number is left out. */
export function usageCounters(
  source: JsonRecord,
  names: Partial<Record<keyof UsageCounters, string>>,
): UsageCounters {
  // The check is on type, so a counter of 0 is kept. With no numbers at all the result is an empty
  // object, not null.
  return Object.fromEntries(
    Object.entries(names)
      .map(([counter, name]) => [counter, source[name]])
      .filter(([, value]) => typeof value === 'number'),
  );
}

/** A tool's output as text. */
export function contentText(value: unknown): string {
  if (typeof value === 'string') return value;
  return value === null || value === undefined ? '' : JSON.stringify(value);
}
