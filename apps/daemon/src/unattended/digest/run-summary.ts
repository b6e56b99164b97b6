/*
 * Turns the end of an agent run into the stored summary, counts and markdown included. The agent
 * counts as the one connector checked, so a single status sets the three counters and the one
 * result. The explanation for a run without an artifact is built here too, before the result is
 * made.
 */
import type { OrbitAgentResult, OrbitResult, OrbitRunSummary } from './records.ts';

const NO_LIVE_ARTIFACT_SUMMARY =
  'Agent succeeded but did not register a live artifact for this Riviv run.';
const MAX_FINAL_EXPLANATION_CHARS = 2000;

type RunFacts = Pick<
  OrbitRunSummary,
  'id' | 'startedAt' | 'completedAt' | 'trigger' | 'templateSkillId'
>;

export function summariseRun(
  { id, startedAt, completedAt, trigger, templateSkillId }: RunFacts,
  { agentRunId, artifactId, artifactProjectId, summary, ...agent }: OrbitAgentResult,
): OrbitRunSummary {
  // Any other status, such as "canceled", becomes "skipped", so the three counters add up to one.
  const status =
    agent.status === 'succeeded' || agent.status === 'failed' ? agent.status : 'skipped';
  const connectorName = 'Riviv Agent';
  const run = {
    id,
    startedAt,
    completedAt,
    trigger,
    templateSkillId,
    connectorsChecked: 1,
    connectorsSucceeded: status === 'succeeded' ? 1 : 0,
    connectorsFailed: status === 'failed' ? 1 : 0,
    connectorsSkipped: status === 'skipped' ? 1 : 0,
    agentRunId,
    ...(artifactId && { artifactId }),
    ...(artifactProjectId && { artifactProjectId }),
    results: [{ connectorId: 'agent-runtime', connectorName, status, summary }],
  } satisfies Omit<OrbitRunSummary, 'markdown'>;
  // Rendered from the finished record, so text and counters cannot disagree.
  return { ...run, markdown: renderMarkdown(run) };
}

function renderMarkdown(summary: Omit<OrbitRunSummary, 'markdown'>): string {
  const { connectorsChecked, connectorsSucceeded, connectorsSkipped, connectorsFailed } = summary;
  // Each result ends with an empty line that parts it from the next; `trimEnd` removes the last
  // one.
  return [
    '# Daily Riviv Activity Summary',
    '',
    `Generated: ${summary.completedAt}`,
    `Trigger: ${summary.trigger}`,
    '',
    `Checked ${connectorsChecked} connector(s): ${connectorsSucceeded} succeeded, ${connectorsSkipped} skipped, ${connectorsFailed} failed.`,
    '',
    ...summary.results.flatMap(resultLines),
  ]
    .join('\n')
    .trimEnd();
}

function resultLines(result: OrbitResult): string[] {
  const { connectorName, accountLabel, error } = result;
  // `||` also passes over an empty title.
  const tool = result.toolTitle || result.toolName;
  return [
    `## ${connectorName}${accountLabel ? ` (${accountLabel})` : ''}`,
    `- Status: ${result.status}`,
    ...(tool ? [`- Tool: ${tool}`] : []),
    `- Summary: ${result.summary}`,
    ...(error ? [`- Error: ${error}`] : []),
    '',
  ];
}

/** The agent's own words usually tell why there is no digest. */
export function buildOrbitNoLiveArtifactSummary(answer: string): string {
  const text = answer.trim();
  if (!text) return NO_LIVE_ARTIFACT_SUMMARY;
  // An answer of 2,500 characters keeps its first 2,000, less trailing blanks, plus "...".
  const explanation =
    text.length > MAX_FINAL_EXPLANATION_CHARS
      ? `${text.slice(0, MAX_FINAL_EXPLANATION_CHARS).trimEnd()}...`
      : text;
  return `${NO_LIVE_ARTIFACT_SUMMARY}\n\n${explanation}`;
}
