import { mkdirSync } from 'node:fs';
import { join, resolve } from 'node:path';
import { DatabaseSync, type StatementSync } from 'node:sqlite';
import { parseJson } from '@vantrel/platform/records';
import { migrate } from './schema/migrate.ts';

export type SqlValue = string | number | bigint | null | Uint8Array;
export type Row = Record<string, SqlValue>;
/** Values for `?` in their order, or one record for `:name`. */
export type SqlParams = SqlValue[] | [Record<string, SqlValue>];

const STATEMENT_CACHE_SIZE = 500;
/** A daemon that is still stopping may hold the file for a moment. */
const LOCK_WAIT_MS = 5000;

interface Statement {
  native: StatementSync;
  names: string[];
  positions: number;
}

/**
 * One open SQLite file. All work is synchronous, so statements of different requests never
 * interleave. The row type of `all` and `get` states what the caller's SQL selects.
 */
export class Database {
  readonly #native: DatabaseSync;
  readonly #statements = new Map<string, Statement>();

  constructor(file: string) {
    this.#native = new DatabaseSync(file, { timeout: LOCK_WAIT_MS });
  }

  all<T extends object = Row>(sql: string, ...params: SqlParams): T[] {
    const { native, named, positional } = this.#bind(sql, params);
    return native.all(named, ...positional).map((row) => plainRow(row) as T);
  }

  get<T extends object = Row>(sql: string, ...params: SqlParams): T | undefined {
    // Not with the native `get`: it leaves a write after its first row and drops the failure of the
    // commit, so that a row that a full disk refused would count as stored.
    return this.all<T>(sql, ...params)[0];
  }

  /** The row of a statement that always gives one, such as an INSERT … RETURNING. */
  one<T extends object = Row>(sql: string, ...params: SqlParams): T {
    const row = this.get<T>(sql, ...params);
    if (!row) throw new Error(`no row from: ${sql}`);
    return row;
  }

  /** Runs one statement and gives the number of rows it changed. */
  run(sql: string, ...params: SqlParams): number {
    const { native, named, positional } = this.#bind(sql, params);
    return Number(native.run(named, ...positional).changes);
  }

  /** Runs a script of any number of statements, without parameters. */
  exec(script: string): void {
    this.#native.exec(script);
  }

  /** Runs a synchronous task whose writes take effect together or, when it throws, not at all. */
  transaction<T>(task: () => T): T {
    const nested = this.#native.isTransaction;
    this.exec(nested ? 'SAVEPOINT step' : 'BEGIN');
    try {
      const result = task();
      this.exec(nested ? 'RELEASE step' : 'COMMIT');
      return result;
    } catch (error) {
      // Some failures (a full disk) have ended the transaction already.
      if (this.#native.isTransaction) {
        this.exec(nested ? 'ROLLBACK TO step; RELEASE step' : 'ROLLBACK');
      }
      throw error;
    }
  }

  close(): void {
    this.#statements.clear();
    this.#native.close();
  }

  /**
   * Refuses a parameter that is undefined or left out: node:sqlite would store NULL without a word.
   */
  #bind(sql: string, params: SqlParams) {
    const { native, names, positions } = this.#prepare(sql);
    const [first] = params;
    const named = isPlainObject(first) ? first : {};
    const positional = params.filter((value): value is SqlValue => !isPlainObject(value));
    const missing = names.filter((name) => named[name] === undefined);
    if (missing.length > 0) throw new TypeError(`no value for ${missing.join(', ')} in: ${sql}`);
    if (positional.length !== positions || positional.some((value) => value === undefined)) {
      throw new TypeError(`${positions} values expected by: ${sql}`);
    }
    return { native, named, positional };
  }

  #prepare(sql: string): Statement {
    const known = this.#statements.get(sql);
    if (known) return known;
    const code = sql.replace(/'[^']*'|"[^"]*"|--[^\n]*/g, ' ');
    const native = this.#native.prepare(sql);
    // Without it, one number past the safe integers makes every read of its table fail.
    native.setReadBigInts(true);
    const statement = {
      native,
      names: Array.from(code.matchAll(/:(\w+)/g), (match) => match[1] ?? ''),
      positions: code.split('?').length - 1,
    };
    const oldest = this.#statements.keys().next();
    if (this.#statements.size >= STATEMENT_CACHE_SIZE && !oldest.done) {
      this.#statements.delete(oldest.value);
    }
    this.#statements.set(sql, statement);
    return statement;
  }
}

/** The row as an ordinary object, its integers as numbers. */
function plainRow(row: Row): Row {
  const plain: Row = {};
  for (const [column, value] of Object.entries(row)) {
    plain[column] = typeof value === 'bigint' ? Number(value) : value;
  }
  return plain;
}

function isPlainObject(value: unknown): value is Record<string, SqlValue> {
  return typeof value === 'object' && value !== null && !ArrayBuffer.isView(value);
}

let open: { database: Database; file: string } | undefined;

/** The process's one handle of `app.sqlite`, with its schema brought up to date. */
export function openDatabase(workspaceRoot: string, options: { dataDir?: string } = {}): Database {
  const folder = options.dataDir ? resolve(options.dataDir) : resolve(workspaceRoot, '.vx');
  const file = join(folder, 'app.sqlite');
  if (open?.file === file) return open.database;
  closeDatabase();
  mkdirSync(folder, { recursive: true });
  try {
    open = { database: openUpToDate(file), file };
    return open.database;
  } catch (error) {
    // "database is locked" and the like don't say which.
    console.error(`[vx] could not open ${file}`);
    throw error;
  }
}

function openUpToDate(file: string): Database {
  const database = new Database(file);
  try {
    database.exec('PRAGMA journal_mode = WAL; PRAGMA foreign_keys = ON;');
    database.transaction(() => migrate(database));
    return database;
  } catch (error) {
    database.close();
    throw error;
  }
}

export function closeDatabase(): void {
  const previous = open;
  open = undefined;
  previous?.database.close();
}

/** Reads a `_json` column: absent, empty or malformed text gives undefined. */
export function parseJsonOrUndef(value: unknown): unknown {
  return typeof value === 'string' ? parseJson(value) : undefined;
}
