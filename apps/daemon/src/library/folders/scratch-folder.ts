import { cp, mkdtemp, readdir, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { errorCode } from '@vantrel/platform/failure-text';
import { renameOnceReleased } from '@vantrel/platform/held-files';

const PREFIX = '.vx-unfinished-';
/** Longer than any copy or clone takes. */
const ABANDONED_AFTER_MS = 60 * 60 * 1000;

/**
 * Gives the task a new folder inside `parent` to work in, out of the library's sight, and removes
 * it afterwards. What a killed process left there goes with a later call.
 */
export async function inScratchFolder<T>(
  parent: string,
  task: (folder: string) => Promise<T>,
): Promise<T> {
  await removeAbandoned(parent);
  const folder = await mkdtemp(join(parent, PREFIX));
  try {
    return await task(folder);
  } finally {
    await rm(folder, { recursive: true, force: true, maxRetries: 3 });
  }
}

async function removeAbandoned(parent: string): Promise<void> {
  for (const name of await readdir(parent)) {
    if (!name.startsWith(PREFIX)) continue;
    const folder = join(parent, name);
    const made = (await stat(folder).catch(() => undefined))?.mtimeMs ?? Date.now();
    if (Date.now() - made < ABANDONED_AFTER_MS) continue;
    // It only takes up room; whoever comes next tries again.
    await rm(folder, { recursive: true, force: true }).catch(() => {});
  }
}

/** Puts a folder in its place whole. Only onto another disk it has to be copied. */
export async function moveFolder(from: string, to: string): Promise<void> {
  try {
    await renameOnceReleased(from, to);
  } catch (error) {
    if (errorCode(error) !== 'EXDEV') throw error;
    await cp(from, to, { recursive: true, verbatimSymlinks: true });
    await rm(from, { recursive: true });
  }
}
