import { constants, copyFile, link, rename, rm } from 'node:fs/promises';
import { basename, dirname, join } from 'node:path';
import { errorCode } from '@vantrel/platform/failure-text';
import { exists } from '@vantrel/platform/files';
import { renameOnceReleased } from '@vantrel/platform/held-files';
import { codedError } from './paths.ts';

const TEMPORARY_NAME_ATTEMPTS = 10;
/** What file systems without hard links (exFAT, some network shares) answer to `link`. */
const NO_HARD_LINKS: readonly unknown[] = ['EPERM', 'ENOTSUP', 'EOPNOTSUPP', 'ENOSYS'];

/**
 * Moves a file and never overwrites: a destination that exists, or appears meanwhile, fails with
 * EEXIST and the source keeps its name. The detour through a temporary name lets a mere change of
 * letter case succeed where the new name already means the source.
 */
export async function renameFilePath(source: string, destination: string): Promise<void> {
  if (source === destination) return;
  const temporary = await uniqueRenameTempPath(source);
  await renameOnceReleased(source, temporary);
  try {
    await placeExclusively(temporary, destination);
  } catch (error) {
    // When even the way back fails, the first error tells more.
    await rename(temporary, source).catch(() => {});
    throw error;
  }
  // The file has arrived; a second name left behind is hidden from every listing.
  await rm(temporary, { force: true }).catch(() => {});
}

async function placeExclusively(source: string, destination: string): Promise<void> {
  try {
    await link(source, destination);
  } catch (error) {
    if (!NO_HARD_LINKS.includes(errorCode(error))) throw error;
    await copyFile(source, destination, constants.COPYFILE_EXCL);
  }
}

async function uniqueRenameTempPath(source: string): Promise<string> {
  // A part of the name, for a long one has no room for more.
  const label = basename(source).slice(0, 50);
  for (let attempt = 0; attempt < TEMPORARY_NAME_ATTEMPTS; attempt++) {
    const name = `.vx-rename-${process.pid}-${Date.now()}-${attempt}-${label}.tmp`;
    const path = join(dirname(source), name);
    if (!(await exists(path))) return path;
  }
  throw codedError('EEXIST', 'could not allocate temporary rename path');
}
