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
export function compactDatabase({ db, file }: { db: Database; file: string }): CompactionReport {
  // Pages that still sit in the write-ahead log would count into either size.
  const sizeBytes = () => {
    db.exec('PRAGMA wal_checkpoint(TRUNCATE)');
    return inspectSqliteDatabase({ db, file }).sizeBytes;
  };
  const beforeBytes = sizeBytes();
  const startedAt = Date.now();
  db.exec('VACUUM');
  const elapsedMs = Date.now() - startedAt;
  const afterBytes = sizeBytes();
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
