/** Readers for the free-form metadata record. */

export const textIn = (value: unknown): string => (typeof value === 'string' ? value : '');

export const textsIn = (value: unknown): string[] =>
  Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];

export function recordIn(value: unknown): Readonly<Record<string, unknown>> | undefined {
  return isRecord(value) ? value : undefined;
}

function isRecord(value: unknown): value is Record<string, unknown> {
  return typeof value === 'object' && value !== null && !Array.isArray(value);
}

/** A member that is there counts as chosen, even when it is an empty text. */
export function chosen(value: unknown): string | undefined {
  if (value === undefined || value === null) return undefined;
  return typeof value === 'string' ? value : JSON.stringify(value);
}

export const flagIn = (value: unknown): string | undefined =>
  typeof value === 'boolean' ? String(value) : undefined;

export const numberIn = (value: unknown): string | undefined =>
  typeof value === 'number' ? String(value) : undefined;

/** The line of one choice; an open one carries the question that the agent must ask. */
export function choiceLine(
  member: string,
  value: string | undefined,
  question: string,
  dash = '—',
): string {
  return `- **${member}**: ${value ?? `(unknown ${dash} ask: ${question})`}`;
}
