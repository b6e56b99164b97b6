import type { Database } from '../store/database.ts';
import { inspectSqliteDatabase } from '../store/inspection.ts';

export interface CompactionReport {
  ok: true;
  beforeBytes: number;
  afterBytes: number;
  reclaimedBytes: number;
  elapsedMs: number;
}

/** Rewrites the database file without its free pages. No other request is served meanwhile. */
export async function compactDatabase({
  db,
  file,
}: {
  db: Database;
  file: string;
}): Promise<CompactionReport> {
  // Pages that still sit in the write-ahead log would count into either size.
  const sizeBytes = async () => {
    db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    return (await inspectSqliteDatabase({ db, file })).sizeBytes;
  };
  const beforeBytes = await sizeBytes();
  const startedAt = Date.now();
  db.exec('VACUUM');
  const elapsedMs = Date.now() - startedAt;
  const afterBytes = await sizeBytes();
  const reclaimedBytes = Math.max(0, beforeBytes - afterBytes);
  return { ok: true, beforeBytes, afterBytes, reclaimedBytes, elapsedMs };
}

export function countInstalledPlugins(db: Database): number {
  try {
    return db.get<{ count: number }>('SELECT count(*) AS count FROM installed_plugins')?.count ?? 0;
  } catch {
    // The status answer must not fail over a count.
    return 0;
  }
}
