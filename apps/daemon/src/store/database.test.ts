/*
 * Exercises the SQLite wrapper and the schema migration against real databases. The first test
 * opens files below one shared temporary folder through openDatabase, which keeps a single handle
 * per process. The others each build their own in-memory Database, so no rows pass between them.
 * They pin down what happens on repeated migration, failed commits, missing parameters, very large
 * integers and nested transactions.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, test } from 'node:test';
import { closeDatabase, Database, openDatabase } from './database.ts';
import { migrate } from './schema/migrate.ts';

const root = mkdtempSync(join(tmpdir(), 'vx-store-'));
after(() => {
  // The last handle opened below this folder is still open here, so it is closed before its files
  // are removed.
  closeDatabase();
  rmSync(root, { recursive: true });
});

const columnsOf = (db: Database, table: string) =>
  db.all<{ name: string }>(`PRAGMA table_info(${table})`).map((column) => column.name);

test('a new data folder gets the whole schema; one handle per file', () => {
  const dataDir = join(root, 'new', 'data');
  const db = openDatabase(root, { dataDir });
  const tables = db.all("SELECT name FROM sqlite_master WHERE type = 'table'");
  assert.equal(tables.length, 16);
  // Migration leaves user_version at 0, so that number can't tell whether a file is up to date.
  assert.deepEqual(db.get('PRAGMA user_version'), { user_version: 0 });
  assert.deepEqual(db.get('PRAGMA journal_mode'), { journal_mode: 'wal' });
  assert.deepEqual(columnsOf(db, 'messages').slice(-4), [
    'run_id',
    'run_status',
    'last_run_event_id',
    'comment_attachments_json',
  ]);
  // With dataDir given, the workspace root plays no part in the path; the same file gives the same
  // handle.
  assert.equal(openDatabase('elsewhere', { dataDir }), db);

  // Without dataDir the file lies in `.vx` below the root. It is another path, so the first handle
  // is closed before this one opens.
  const other = openDatabase(root);
  assert.notEqual(other, db);
  assert.throws(() => db.get('SELECT 1'), /not open/);
});

test('a file of an earlier release gains the missing columns, with their defaults', () => {
  const db = new Database(':memory:');
  db.exec(`
    CREATE TABLE deployments (id TEXT PRIMARY KEY, project_id TEXT, updated_at INTEGER);
    INSERT INTO deployments VALUES ('d', 'p', 1);
    CREATE TABLE plugin_marketplaces (id TEXT PRIMARY KEY, url TEXT NOT NULL);
    INSERT INTO plugin_marketplaces VALUES ('m', 'https://example.com');
  `);
  migrate(db);
  // A second pass over a migrated database must change nothing and must not fail on columns that
  // are already there.
  migrate(db);
  assert.deepEqual(db.get('SELECT status FROM deployments'), { status: 'ready' });
  assert.deepEqual(db.get('SELECT spec_version, version FROM plugin_marketplaces'), {
    spec_version: '1.0.0',
    version: '0.0.0',
  });
});

test('a new row that can not be committed is no row', () => {
  const db = new Database(':memory:');
  db.exec(`
    PRAGMA foreign_keys = ON;
    CREATE TABLE a (id INTEGER PRIMARY KEY);
    CREATE TABLE b (id INTEGER, a REFERENCES a DEFERRABLE INITIALLY DEFERRED);
  `);
  // The deferred reference is checked only at commit, after RETURNING has produced its row. The
  // error surfaces because `one` reads the statement to its end.
  assert.throws(() => db.one('INSERT INTO b VALUES (1, 2) RETURNING id'), /FOREIGN KEY/);
  assert.deepEqual(db.all('SELECT * FROM b'), []);
});

test('a parameter that is undefined or left out is refused, not stored as NULL', () => {
  const db = new Database(':memory:');
  db.exec("CREATE TABLE t (a, b DEFAULT ':x?')");
  const unchecked: { a?: string } = {};
  const calls: (() => unknown)[] = [
    () => db.run('INSERT INTO t VALUES (?, ?)', 1),
    () => db.run('INSERT INTO t VALUES (:a, :b)', { a: 1 }),
    () => db.run('INSERT INTO t VALUES (:a, 1)', Object.assign({ a: 1 }, { a: unchecked.a })),
    // An object in place of a value would be taken for named parameters.
    () => db.run('DELETE FROM t WHERE a = ?', {}),
  ];
  // In turn: one value for two places, a name left out, a name present but undefined, and a record
  // that leaves the one `?` without a value.
  for (const call of calls) assert.throws(call, TypeError);
  // An explicit null is a value and passes. The quoted ':b?' is text, so neither a name nor a
  // position is expected for it.
  db.run("INSERT INTO t VALUES (:a, ':b?')", { a: null });
  assert.deepEqual(db.all('SELECT * FROM t'), [{ a: null, b: ':b?' }]);
});

test('a number past the safe integers does not make its table unreadable', () => {
  const db = new Database(':memory:');
  db.exec('CREATE TABLE t (at INTEGER)');
  db.run('INSERT INTO t VALUES (?)', 1.7e18); // nanoseconds sent for milliseconds
  // The column holds a 64-bit integer, which is read as a bigint and turned back into a number.
  assert.deepEqual(db.all('SELECT at FROM t'), [{ at: 1.7e18 }]);
});

test('a failed transaction leaves nothing; a failed inner one only undoes itself', () => {
  const db = new Database(':memory:');
  db.exec('CREATE TABLE t (a)');
  const failing = (value: number) => () => {
    db.run('INSERT INTO t VALUES (?)', value);
    throw new Error('stop');
  };
  assert.throws(() => db.transaction(failing(1)), /stop/);
  db.transaction(() => {
    db.run('INSERT INTO t VALUES (2)');
    // The error is caught inside the outer task, so only the savepoint with 3 is rolled back and
    // the row with 2 commits.
    assert.throws(() => db.transaction(failing(3)), /stop/);
  });
  assert.deepEqual(db.all('SELECT a FROM t'), [{ a: 2 }]);
});
