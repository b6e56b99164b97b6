import { randomBytes } from 'node:crypto';
import { link, lstat, open, rename, rm, stat, utimes } from 'node:fs/promises';
import { dirname, isAbsolute, join, relative, sep } from 'node:path';
import { errorCode } from './failure-text.ts';
import { renameOnceReleased } from './held-files.ts';

export interface WriteOptions {
  /** Permissions of the new file; by default those of the file it replaces. */
  mode?: number;
  finalNewline?: boolean;
  /** Waits until the disk has the new content, so that not even a power cut loses both. */
  flush?: boolean;
}

/**
 * Replaces a file in one step: readers see the old content or the new, never a part. The folder
 * must exist. A link at `path` is itself replaced, not followed.
 */
export async function writeFileAtomically(
  path: string,
  content: string | Uint8Array,
  { mode, finalNewline = false, flush = false }: WriteOptions = {},
): Promise<void> {
  const body =
    finalNewline && typeof content === 'string' && !content.endsWith('\n')
      ? `${content}\n`
      : content;
  const finalMode = mode ?? (await modeOfFile(path));
  const temporary = join(dirname(path), `.vx-write-${randomBytes(8).toString('hex')}.tmp`);
  const file = await open(temporary, 'wx', finalMode ?? 0o666);
  try {
    try {
      // The mode of `open` is cut by the process's umask; secrets and shared files need it exact.
      if (finalMode !== undefined) await file.chmod(finalMode).catch(passOverMissingModes);
      await file.writeFile(body);
      if (flush) await file.sync();
    } finally {
      await file.close();
    }
    await renameOnceReleased(temporary, path);
  } catch (error) {
    await rm(temporary, { force: true }).catch(() => {});
    throw error;
  }
}

/** What file systems without modes (FAT, some network shares) answer to `chmod`. */
const NO_MODES: readonly unknown[] = ['EPERM', 'ENOTSUP', 'ENOSYS'];

/** A file without its mode is better than none. */
function passOverMissingModes(error: unknown): void {
  if (!NO_MODES.includes(errorCode(error))) throw error;
}

async function modeOfFile(path: string): Promise<number | undefined> {
  const existing = await lstat(path).catch(() => undefined);
  return existing?.isFile() ? existing.mode & 0o777 : undefined;
}

/** Two-space indentation; a final newline unless switched off. */
export async function writeJsonAtomically(
  path: string,
  value: unknown,
  { finalNewline = true, ...options }: WriteOptions = {},
): Promise<void> {
  const text = JSON.stringify(value, null, 2);
  if (text === undefined) throw new TypeError(`no JSON form to write to ${path}`);
  await writeFileAtomically(path, text, { finalNewline, ...options });
}

/** Compares the paths' texts only (links are not resolved); the folder itself counts as inside. */
export function isInside(folder: string, path: string): boolean {
  const rest = relative(folder, path);
  return rest !== '..' && !rest.startsWith(`..${sep}`) && !isAbsolute(rest);
}

export function isMissing(error: unknown): boolean {
  return errorCode(error) === 'ENOENT';
}

/** What a file operation gives; nothing when there is no such file or folder. */
export async function unlessMissing<T>(result: Promise<T>): Promise<T | undefined> {
  try {
    return await result;
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

/** True also for a link whose target is missing. */
export async function exists(path: string): Promise<boolean> {
  return (await unlessMissing(lstat(path))) !== undefined;
}

export class LockHeldError extends Error {
  readonly path: string;
  constructor(path: string) {
    super(`lock file exists: ${path}`);
    this.name = 'LockHeldError';
    this.path = path;
  }
}

/**
 * Runs the task while an empty file, created exclusively, keeps other processes out. A held lock
 * fails at once with `LockHeldError`. With `staleAfterMs`, a lock not renewed for that long counts
 * as left behind by a dead process and is taken over; the holder renews its own.
 */
export async function withLockFile<T>(
  path: string,
  { staleAfterMs }: { staleAfterMs?: number },
  task: () => T | Promise<T>,
): Promise<T> {
  if (staleAfterMs !== undefined) await removeStaleLock(path, staleAfterMs);
  await createLock(path);
  const renewal =
    staleAfterMs === undefined
      ? undefined
      : setInterval(() => void renewLock(path), Math.max(staleAfterMs / 3, 10)).unref();
  try {
    return await task();
  } finally {
    clearInterval(renewal);
    await rm(path, { force: true }).catch(() => {});
  }
}

async function createLock(path: string): Promise<void> {
  try {
    await (await open(path, 'wx')).close();
  } catch (error) {
    if (errorCode(error) === 'EEXIST') throw new LockHeldError(path);
    throw error;
  }
}

/** A renewal that fails only lets the lock age; the next one comes soon. */
async function renewLock(path: string): Promise<void> {
  const now = new Date();
  await utimes(path, now, now).catch(() => {});
}

async function removeStaleLock(path: string, staleAfterMs: number): Promise<void> {
  if (!(await isOlderThan(path, staleAfterMs))) return;
  // Another process may have replaced the stale lock since the test: move it aside, look again.
  const aside = `${path}.${randomBytes(4).toString('hex')}`;
  try {
    await rename(path, aside);
    if (!(await isOlderThan(aside, staleAfterMs))) await link(aside, path);
  } catch (error) {
    if (!isMissing(error)) throw error;
  } finally {
    await rm(aside, { force: true }).catch(() => {});
  }
}

async function isOlderThan(path: string, ageMs: number): Promise<boolean> {
  const found = await stat(path).catch(() => undefined);
  return found !== undefined && Date.now() - found.mtimeMs > ageMs;
}
