/*
 * Lists what lies in a skill folder as one flat array, depth first, with each folder right before
 * its contents. The same array is handed down through the recursion, so the entry limit counts
 * across the whole tree. A folder that can't be read adds nothing below its own entry.
 */
import { readdir, stat } from 'node:fs/promises';
import { join } from 'node:path';

export const SKILL_FILES_MAX_ENTRIES = 500;
/** The skill folder's own entries are level 0. */
export const SKILL_FILES_MAX_DEPTH = 6;

export interface SkillFileEntry {
  /** Relative to the skill folder, its parts separated by "/". */
  path: string;
  kind: 'file' | 'directory';
  size: number | null;
}

export async function listSkillFiles(dir: string): Promise<SkillFileEntry[]> {
  const files: SkillFileEntry[] = [];
  await addEntries(dir, '', 0, files);
  return files;
}

async function addEntries(
  dir: string,
  prefix: string,
  level: number,
  files: SkillFileEntry[],
): Promise<void> {
  // A folder at level 6 is still listed, but its contents would be level 7 and are not.
  if (level > SKILL_FILES_MAX_DEPTH) return;
  const entries = await readdir(dir, { withFileTypes: true }).catch(() => []);
  entries.sort((one, other) => one.name.localeCompare(other.name));
  for (const entry of entries) {
    if (files.length >= SKILL_FILES_MAX_ENTRIES) return;
    if (entry.name.startsWith('.')) continue;
    const path = prefix + entry.name;
    // A symbolic link is neither of the two kinds here, so it is left out and can't lead the walk
    // in circles.
    if (entry.isDirectory()) {
      files.push({ path, kind: 'directory', size: null });
      await addEntries(join(dir, entry.name), `${path}/`, level + 1, files);
    } else if (entry.isFile()) {
      const found = await stat(join(dir, entry.name)).catch(() => undefined);
      files.push({ path, kind: 'file', size: found?.size ?? null });
    }
  }
}
