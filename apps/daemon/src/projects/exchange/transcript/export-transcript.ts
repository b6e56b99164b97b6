/*
 * Exports one project under a lock: it builds the whole text in memory and then replaces the
 * transcript in one step, so a reader does not meet half a file. The header stands first but is
 * made after the other lines, since it holds their counts.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { LockHeldError, withLockFile, writeFileAtomically } from '@vantrel/platform/files';
import type { Database } from '../../../store/database.ts';
import { projectDir } from '../../files/paths.ts';
import { transcriptLines } from './message-lines.ts';

const SCHEMA_VERSION = 2;
/**
 * A lock file older than these five minutes counts as left behind and no longer blocks an export.
 */
const STALE_LOCK_MS = 5 * 60_000;

export interface ExportedTranscript {
  path: string;
  conversationCount: number;
  messageCount: number;
  bytesWritten: number;
}

export class TranscriptExportLockedError extends Error {
  constructor(projectId: string) {
    super(`transcript export for project ${projectId} is already in progress`);
    this.name = 'TranscriptExportLockedError';
  }
}

/**
 * Writes all that was said in a project as lines of JSON, in the project's folder below
 * `projectsRoot` even when it works in a linked one. Attachments are named, not embedded.
 */
export async function exportProjectTranscript(
  db: Database,
  projectsRoot: string,
  projectId: string,
  { now = () => new Date() }: { now?: () => Date } = {},
): Promise<ExportedTranscript> {
  const folder = projectDir(projectsRoot, projectId);
  // Has to come before the lock, whose file lies in this folder. A project that works in a linked
  // folder may not have one here yet.
  await mkdir(folder, { recursive: true });
  const path = join(folder, '.transcript.jsonl');
  const lockPath = join(folder, '.transcript.lock');
  try {
    return await withLockFile(lockPath, { staleAfterMs: STALE_LOCK_MS }, async () => {
      const { lines, counts } = transcriptLines(db, projectId);
      const header = JSON.stringify({
        kind: 'header',
        schemaVersion: SCHEMA_VERSION,
        projectId,
        exportedAt: now().toISOString(),
        ...counts,
        attachmentsInlined: false,
      });
      const text = `${[header, ...lines].join('\n')}\n`;
      await writeFileAtomically(path, text, { flush: true });
      const { conversationCount, messageCount } = counts;
      return { path, conversationCount, messageCount, bytesWritten: Buffer.byteLength(text) };
    });
  } catch (error) {
    // Only a held lock gets its own error, so a caller can tell an export under way from one that
    // failed.
    if (error instanceof LockHeldError) throw new TranscriptExportLockedError(projectId);
    throw error;
  }
}
