/*
 * Turns findings into one tagged text for the agent: a count by severity, the request for a new
 * artifact, then a block for each finding, gravest first.
 */
import type { LintFinding, Severity } from './finding.ts';

/** The findings as a message that has the agent send a corrected artifact; empty without any. */
export function renderFindingsForAgent(findings: readonly LintFinding[]): string {
  if (findings.length === 0) return '';
  const count = (severity: Severity) =>
    findings.filter((finding) => finding.severity === severity).length;
  // The sort makes a copy, as the list is readonly and belongs to the caller. It is stable, so
  // equal severities keep the order of the rules.
  return [
    '<artifact-lint>',
    'The artifact you just produced has the following anti-slop / design-token issues.',
    `${count('P0')} P0 (must fix), ${count('P1')} P1 (should fix), ${count('P2')} P2 (nice to have).`,
    'Re-emit a corrected `<artifact>` in your next turn — do not write a separate explanation; the user has the previous version already.',
    '',
    ...findings.toSorted((a, b) => rankOf(a) - rankOf(b)).flatMap(linesOf),
    '</artifact-lint>',
  ].join('\n');
}

function rankOf({ severity }: LintFinding): number {
  return severity === 'P0' ? 0 : severity === 'P1' ? 1 : 2;
}

/**
 * The empty last line separates this block from the next one or from the closing tag.
 */
function linesOf({ severity, id, message, fix, snippet }: LintFinding): string[] {
  return [
    `**[${severity}] ${id}** — ${message}`,
    `  Fix: ${fix}`,
    ...(snippet ? [`  Snippet: \`${snippet}\``] : []),
    '',
  ];
}
