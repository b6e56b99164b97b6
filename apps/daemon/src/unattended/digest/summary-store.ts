import { mkdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { unlessMissing, writeJsonAtomically } from '@vantrel/platform/files';
import { isRecord, parseJson, recordOf, trimmed } from '@vantrel/platform/records';
import type { OrbitRunSummary } from './records.ts';

export interface OrbitSummaryStore {
  lastRun: OrbitRunSummary | null;
  /** The newest run with each template, by skill id. */
  lastRunsByTemplate: Record<string, OrbitRunSummary>;
}

const SUMMARY_FILE = 'activity-summary.json';

const summaryFolder = (dataDir: string) => join(dataDir, 'orbit');

/** Unreadable text counts as no runs. */
export async function readSummaryStore(dataDir: string): Promise<OrbitSummaryStore> {
  const file = join(summaryFolder(dataDir), SUMMARY_FILE);
  return normalizeSummaryStore(parseJson((await unlessMissing(readFile(file, 'utf8'))) ?? ''));
}

export async function writeLastSummary(dataDir: string, summary: OrbitRunSummary): Promise<void> {
  const { lastRunsByTemplate } = await readSummaryStore(dataDir);
  await mkdir(summaryFolder(dataDir), { recursive: true });
  await writeJsonAtomically(join(summaryFolder(dataDir), SUMMARY_FILE), {
    lastRun: summary,
    lastRunsByTemplate: { ...lastRunsByTemplate, ...byTemplate(summary) },
  } satisfies OrbitSummaryStore);
}

/** Reads the current form of the file, and the old one that held a single summary. */
export function normalizeSummaryStore(raw: unknown): OrbitSummaryStore {
  if (isOrbitRunSummary(raw)) {
    const only = byTemplate(raw);
    return { lastRun: Object.values(only)[0] ?? raw, lastRunsByTemplate: only };
  }
  const { lastRun, lastRunsByTemplate } = recordOf(raw);
  const newest = isOrbitRunSummary(lastRun) ? lastRun : null;
  const stored = Object.entries(recordOf(lastRunsByTemplate)).flatMap(([id, summary]) =>
    id && isOrbitRunSummary(summary) ? [[id, { ...summary, templateSkillId: id }] as const] : [],
  );
  return {
    lastRun: newest,
    lastRunsByTemplate: { ...(newest && byTemplate(newest)), ...Object.fromEntries(stored) },
  };
}

/** The summary under its template's id; nothing when it had none. */
function byTemplate(summary: OrbitRunSummary): OrbitSummaryStore['lastRunsByTemplate'] {
  const id = trimmed(summary.templateSkillId);
  return id ? { [id]: { ...summary, templateSkillId: id } } : {};
}

/** Only what readers depend on is checked, so that summaries of other versions stay readable. */
function isOrbitRunSummary(value: unknown): value is OrbitRunSummary {
  return (
    isRecord(value) &&
    typeof value['completedAt'] === 'string' &&
    typeof value['markdown'] === 'string' &&
    typeof value['connectorsChecked'] === 'number' &&
    typeof value['connectorsSucceeded'] === 'number' &&
    typeof value['connectorsFailed'] === 'number' &&
    typeof value['connectorsSkipped'] === 'number'
  );
}
