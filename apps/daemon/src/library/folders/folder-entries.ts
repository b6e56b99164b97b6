import type { Dirent } from 'node:fs';
import { readdir } from 'node:fs/promises';

/** A folder's entries in ascending byte order of their names, on every platform. */
export async function folderEntries(folder: string): Promise<Dirent[]> {
  const entries = await readdir(folder, { withFileTypes: true });
  return entries.sort((one, other) =>
    Buffer.compare(Buffer.from(one.name), Buffer.from(other.name)),
  );
}
