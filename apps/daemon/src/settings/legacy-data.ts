/*
 * Moves a payload over in fixed steps: decide whether there is anything to do, check both folders,
 * copy into a staging folder, move the entries into place and write a marker. Refusals are thrown
 * as `LegacyMigrationError`, and failures of the file system pass through after cleaning up. The
 * order matters: because the check finds no payload in the data folder, `copyPayload` may delete
 * those names there when it fails. The marker makes later runs return early.
 */
import {
  cpSync,
  existsSync,
  lstatSync,
  mkdirSync,
  readdirSync,
  renameSync,
  rmSync,
  statSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import { failureText } from '@vantrel/platform/failure-text';

/**
 * Serves both to choose what is copied and to detect existing data. The two SQLite side files
 * belong with the database: the `-wal` file can hold committed rows that the main file does not
 * have yet.
 */
const PAYLOAD_ENTRIES = [
  'app.sqlite',
  'app.sqlite-shm',
  'app.sqlite-wal',
  'app-config.json',
  'media-config.json',
  'projects',
  'artifacts',
  'connectors',
  'composio',
];
const MARKER_FILE = '.migrated-from';

export type LegacyMigrationErrorCode =
  'legacy_dir_invalid' | 'data_dir_not_empty' | 'symlink_in_payload';

export class LegacyMigrationError extends Error {
  /**
   * Lets a caller tell the refusals apart without reading the message.
   */
  readonly code: LegacyMigrationErrorCode;
  constructor(code: LegacyMigrationErrorCode, message: string) {
    super(message);
    this.name = 'LegacyMigrationError';
    this.code = code;
  }
}

export type LegacyMigrationResult =
  | { status: 'noop' | 'skipped'; reason: string }
  | { status: 'migrated'; reason: string; copied: string[] };

type Logger = { info(message: string): void; warn(message: string): void };

const consoleLogger: Logger = {
  info: (message) => console.log(`[vx-migrate] ${message}`),
  warn: (message) => console.warn(`[vx-migrate] ${message}`),
};

/**
 * Copies the data folder of an earlier release, once, into a data folder that holds no data yet. It
 * is copied whole or not at all, and only read. Blocks until the copy is complete.
 */
export function migrateLegacyDataDirSync(options: {
  legacyDir: string | undefined;
  dataDir: string;
  logger?: Logger;
  /**
   * Replaces the function that writes the marker; when it throws, the copy is undone.
   */
  writeMarker?: typeof writeMarker;
}): LegacyMigrationResult {
  // An empty text must stop here too, since `resolve('')` would give the working directory.
  if (!options.legacyDir) return { status: 'noop', reason: 'VX_LEGACY_DATA_DIR not set' };
  const legacyDir = resolve(options.legacyDir);
  const dataDir = resolve(options.dataDir);
  if (legacyDir === dataDir) {
    return { status: 'noop', reason: 'VX_LEGACY_DATA_DIR equals VX_DATA_DIR' };
  }
  // Must come before `assertMigratable`, which would refuse the payload that a finished migration
  // has left in the data folder.
  if (existsSync(join(dataDir, MARKER_FILE))) {
    return { status: 'skipped', reason: 'migration marker already present' };
  }
  assertMigratable(legacyDir, dataDir);

  const logger = options.logger ?? consoleLogger;
  logger.info(`migrating legacy data from "${legacyDir}" to "${dataDir}"`);
  const copied = copyPayload(legacyDir, dataDir, options.writeMarker ?? writeMarker, logger);
  const entries = copied.length === 1 ? 'entry' : 'entries';
  logger.info(`migration complete: copied ${copied.length} ${entries} (${copied.join(', ')})`);
  return { status: 'migrated', reason: 'copied legacy payload', copied };
}

function assertMigratable(legacyDir: string, dataDir: string): void {
  // The database identifies a usable legacy folder. A missing path gives undefined instead of an
  // exception, and a directory of that name does not count.
  if (!statSync(join(legacyDir, 'app.sqlite'), { throwIfNoEntry: false })?.isFile()) {
    throw new LegacyMigrationError(
      'legacy_dir_invalid',
      `VX_LEGACY_DATA_DIR="${legacyDir}" is not a usable legacy data dir (expected app.sqlite ` +
        'directly inside it). Quit Vantrel, fix the path, and relaunch.',
    );
  }
  // `lstatSync` also finds a link whose target is gone, which `existsSync` would report as absent.
  const existing = PAYLOAD_ENTRIES.filter((name) =>
    lstatSync(join(dataDir, name), { throwIfNoEntry: false }),
  );
  if (existing.length > 0) {
    throw new LegacyMigrationError(
      'data_dir_not_empty',
      `VX_DATA_DIR="${dataDir}" already contains payload entries (${existing.join(', ')}); ` +
        'refusing to merge legacy data on top. Move the existing data aside or pick a fresh data ' +
        'root before re-running with VX_LEGACY_DATA_DIR.',
    );
  }
}

/** The marker comes last, so its presence means a complete copy. */
function copyPayload(
  legacyDir: string,
  dataDir: string,
  mark: typeof writeMarker,
  logger: Logger,
): string[] {
  mkdirSync(dirname(dataDir), { recursive: true });
  const stamp = `${process.pid}-${Date.now()}`;
  // Staging beside the data folder usually keeps both on one file system, so entries can be
  // renamed into place. The process id and time keep the names of separate runs apart.
  const stagingDir = join(dirname(dataDir), `${basename(dataDir)}.vx-migrate-${stamp}`);
  // Stays empty until staging is complete, so a failure during staging leaves no payload names to
  // delete from the data folder.
  let staged: string[] = [];
  try {
    staged = stagePayload(legacyDir, stagingDir);
    promoteStaged(stagingDir, dataDir, staged);
    mark(dataDir, legacyDir);
    return staged;
  } catch (error) {
    // The data folder held none of these before: what is there now came from this copy.
    for (const name of [...staged, MARKER_FILE]) removeLeftover(join(dataDir, name), logger);
    throw error;
  } finally {
    // Runs on success as well, when the folder is empty or still holds entries that had to be
    // copied instead of renamed.
    removeLeftover(stagingDir, logger);
  }
}

/** A leftover must neither hide the failure that caused it nor undo a copy that is complete. */
function removeLeftover(path: string, logger: Logger): void {
  try {
    // `force` accepts a missing path, which is normal for entries that were not yet moved when the
    // copy failed.
    rmSync(path, { recursive: true, force: true });
  } catch (error) {
    logger.warn(`could not remove "${path}": ${failureText(error)}`);
  }
}

function stagePayload(legacyDir: string, stagingDir: string): string[] {
  mkdirSync(stagingDir, { recursive: true });
  const present = PAYLOAD_ENTRIES.filter((name) => existsSync(join(legacyDir, name)));
  for (const name of present) {
    // Each entry is checked just before it is copied. A link in a later entry leaves earlier ones
    // staged, and the caller's `finally` clears them.
    assertNoSymlinks(join(legacyDir, name));
    cpSync(join(legacyDir, name), join(stagingDir, name), { recursive: true });
  }
  return present;
}

function assertNoSymlinks(path: string): void {
  // `lstatSync` describes the link itself; `statSync` would follow it and never report one.
  const entry = lstatSync(path);
  if (entry.isSymbolicLink()) {
    throw new LegacyMigrationError(
      'symlink_in_payload',
      `legacy payload contains a symlink at "${path}"; refusing to migrate`,
    );
  }
  if (entry.isDirectory()) {
    for (const name of readdirSync(path)) assertNoSymlinks(join(path, name));
  }
}

function promoteStaged(stagingDir: string, dataDir: string, names: string[]): void {
  // The folder may be missing or may already hold unrelated files; both are accepted.
  mkdirSync(dataDir, { recursive: true });
  for (const name of names) {
    const from = join(stagingDir, name);
    const to = join(dataDir, name);
    try {
      renameSync(from, to);
    } catch {
      // The data folder may be a mount of its own, where nothing can be renamed to.
      cpSync(from, to, { recursive: true });
    }
  }
}

function writeMarker(dataDir: string, legacyDir: string): void {
  const marker = join(dataDir, MARKER_FILE);
  // The content is written under another name and then renamed, so a half-written marker never
  // stands under the final name. That matters because only its presence is tested.
  const temporary = `${marker}.tmp-${process.pid}-${Date.now()}`;
  const content = { legacyDir, migratedAt: new Date().toISOString() };
  try {
    writeFileSync(temporary, `${JSON.stringify(content, null, 2)}\n`);
    renameSync(temporary, marker);
  } catch (error) {
    // The caller's cleanup knows only the final marker name, so the temporary file has to be
    // removed here.
    rmSync(temporary, { force: true });
    throw error;
  }
}
