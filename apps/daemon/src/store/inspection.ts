/*
 * Reports on the state of an open SQLite database: its size, schema version and row counts on one
 * side, its integrity on the other. Each read catches its own failure, so a damaged database still
 * yields a report. The inspection replaces a failed read with an empty value, while the integrity
 * check turns it into an issue.
 */
import { stat } from 'node:fs/promises';
import { failureMessage } from '@vantrel/platform/failure-text';
import type { Database } from './database.ts';

export type DatabaseReport = {
  kind: 'sqlite';
  location: string;
  /** Of the database file with its write-ahead companions. */
  sizeBytes: number;
  /**
   * Null when the version can't be read; 0 is an ordinary value.
   */
  schemaVersion: number | null;
  tables: { name: string; rowCount: number }[];
  generatedAt: number;
};

export type IntegrityIssue = { kind: 'integrity' | 'foreign_key'; message: string };

export type IntegrityReport = {
  ok: boolean;
  mode: 'integrity_check' | 'quick_check';
  issues: IntegrityIssue[];
  elapsedMs: number;
  generatedAt: number;
};

/** What the database holds and the disk it takes; what can't be read is null, 0 or left out. */
export async function inspectSqliteDatabase({
  db,
  file,
}: {
  db: Database;
  file: string;
}): Promise<DatabaseReport> {
  const schemaVersion = readSchemaVersion(db);
  const tables = countTables(db);
  // The companion files may be absent, and an absent file adds 0.
  const sizes = await Promise.all([file, `${file}-wal`, `${file}-shm`].map(fileSize));
  return {
    kind: 'sqlite',
    location: file,
    sizeBytes: sizes.reduce((sum, size) => sum + size, 0),
    schemaVersion,
    tables,
    generatedAt: Date.now(),
  };
}

/** A check that itself fails is reported as an issue. Blocks the process while it runs. */
export function verifySqliteIntegrity({
  db,
  quick = false,
}: {
  db: Database;
  quick?: boolean;
}): IntegrityReport {
  // The quick check is faster because it doesn't compare the indexes with their tables.
  const mode = quick ? 'quick_check' : 'integrity_check';
  const start = performance.now();
  const issues = [...integrityIssues(db, mode), ...foreignKeyIssues(db)];
  return {
    ok: issues.length === 0,
    mode,
    issues,
    elapsedMs: Math.round(performance.now() - start),
    generatedAt: Date.now(),
  };
}

function readSchemaVersion(db: Database): number | null {
  try {
    return db.get<{ user_version: number }>('PRAGMA user_version')?.user_version ?? null;
  } catch {
    return null;
  }
}

function countTables(db: Database): DatabaseReport['tables'] {
  // Only plain names pass the filter, because a name can't be bound as a parameter and goes into
  // the SQL of countRows as text.
  try {
    return db
      .all<{ name: string }>("SELECT name FROM sqlite_master WHERE type = 'table' ORDER BY name")
      .filter(({ name }) => /^[A-Za-z_]\w*$/.test(name) && !name.startsWith('sqlite_'))
      .map(({ name }) => ({ name, rowCount: countRows(db, name) }));
  } catch {
    return [];
  }
}

/**
 * A table that can't be counted shows 0 rows and stays in the list, so one bad table doesn't empty
 * the report.
 */
function countRows(db: Database, table: string): number {
  try {
    return db.get<{ count: number }>(`SELECT COUNT(*) AS count FROM "${table}"`)?.count ?? 0;
  } catch {
    return 0;
  }
}

async function fileSize(path: string): Promise<number> {
  return stat(path).then(
    ({ size }) => size,
    () => 0,
  );
}

function integrityIssues(db: Database, pragma: IntegrityReport['mode']): IntegrityIssue[] {
  try {
    return db
      .all(`PRAGMA ${pragma}`)
      .map((row) => Object.values(row)[0])
      .filter((text) => typeof text === 'string' && text.toLowerCase() !== 'ok')
      .map((text) => ({ kind: 'integrity', message: String(text) }));
  } catch (error) {
    return [{ kind: 'integrity', message: `pragma ${pragma} threw: ${failureMessage(error)}` }];
  }
}

function foreignKeyIssues(db: Database): IntegrityIssue[] {
  try {
    // The rowid is null for a table declared WITHOUT ROWID, which shows as "?". The fkid tells
    // which of the table's foreign keys is broken.
    return db.all('PRAGMA foreign_key_check').map(({ table, rowid, parent, fkid }) => ({
      kind: 'foreign_key',
      message:
        `FK violation in ${table ?? '?'} (rowid=${rowid ?? '?'}) ` +
        `referencing ${parent ?? '?'} (fkid=${fkid ?? '?'})`,
    }));
  } catch (error) {
    return [
      { kind: 'foreign_key', message: `pragma foreign_key_check threw: ${failureMessage(error)}` },
    ];
  }
}
