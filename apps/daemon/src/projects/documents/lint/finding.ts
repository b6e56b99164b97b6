export type Severity = 'P0' | 'P1' | 'P2';

/** One mark of generic, machine-made design. P0 must be fixed, P1 should, P2 is nice to have. */
export type LintFinding = {
  severity: Severity;
  id: string;
  message: string;
  fix: string;
  /** The offending text, on one line and cut to a length that an agent can use. */
  snippet?: string;
};

const MAX_SNIPPET_LENGTH = 200;

export function clip(text: string): string {
  const line = text.replace(/\s+/g, ' ').trim();
  return line.length > MAX_SNIPPET_LENGTH ? `${line.slice(0, MAX_SNIPPET_LENGTH - 3)}…` : line;
}
