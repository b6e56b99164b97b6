/*
 * Runs the inspection functions against a real database file in WAL mode, first intact and then
 * with a reference that points at no row.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, statSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { Database } from './database.ts';
import { inspectSqliteDatabase, verifySqliteIntegrity } from './inspection.ts';

test('a report counts the log into the size; a broken reference is an issue', async (t) => {
  const folder = mkdtempSync(join(tmpdir(), 'vx-store-'));
  const file = join(folder, 'app.sqlite');
  const db = new Database(file);
  t.after(() => {
    db.close();
    rmSync(folder, { recursive: true });
  });
  db.exec(`
    PRAGMA journal_mode = WAL;
    CREATE TABLE b (id INTEGER PRIMARY KEY AUTOINCREMENT, parent REFERENCES a(id));
    CREATE TABLE a (id INTEGER PRIMARY KEY);
    CREATE TABLE "not-plain" (id);
  `);
  // The tables are still empty, so the quick check and the reference check both find nothing.
  assert.deepEqual(verifySqliteIntegrity({ db, quick: true }).issues, []);

  // With enforcement off, a row may name a parent that doesn't exist.
  db.exec('PRAGMA foreign_keys = OFF; INSERT INTO b VALUES (7, 1)');
  const report = await inspectSqliteDatabase({ db, file });
  assert.equal(report.schemaVersion, 0);
  // Two tables are left out: "not-plain" for its name, and sqlite_sequence, which AUTOINCREMENT
  // creates.
  assert.deepEqual(report.tables, [
    { name: 'a', rowCount: 0 },
    { name: 'b', rowCount: 1 },
  ]);
  // Strictly greater, because the shared-memory file counts as well.
  assert.ok(report.sizeBytes > statSync(file).size + statSync(`${file}-wal`).size);

  const { ok, mode, issues } = verifySqliteIntegrity({ db });
  assert.deepEqual(
    { ok, mode, issues },
    {
      ok: false,
      mode: 'integrity_check',
      issues: [
        {
          kind: 'foreign_key',
          message: 'FK violation in b (rowid=7) referencing a (fkid=0)',
        },
      ],
    },
  );
});
