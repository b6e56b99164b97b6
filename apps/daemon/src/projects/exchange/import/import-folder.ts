import { lstat, realpath } from 'node:fs/promises';
import { dirname, isAbsolute, normalize } from 'node:path';
import { isInside } from '@vantrel/platform/files';

/** The real path of a folder that may become a project, or why it may not. */
export async function findImportFolder(
  path: string,
  dataFolder: string,
): Promise<{ folder: string } | { refusal: string }> {
  if (!isAbsolute(normalize(path))) return { refusal: 'baseDir must be absolute' };
  const found = await lookUp(path);
  if (!found) return { refusal: 'folder not found' };
  const { folder, status } = found;
  if (!status.isDirectory()) return { refusal: 'path must be a directory' };
  if (dirname(folder) === folder) return { refusal: 'cannot import the filesystem root' };
  if (isInside(dataFolder, folder)) return { refusal: 'cannot import the data directory' };
  return { folder };
}

async function lookUp(path: string) {
  try {
    const folder = await realpath(path);
    return { folder, status: await lstat(folder) };
  } catch {
    return undefined; // whatever the reason, there is no folder here to work in
  }
}
