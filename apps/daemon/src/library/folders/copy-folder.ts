import { copyFile, mkdir, readdir, realpath, stat, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { unlessMissing } from '@vantrel/platform/files';
import { SKILLS_CWD_ALIAS } from '../skills/skill-root.ts';

/** Never part of a skill: a clone's history, and skills staged where the skill itself is edited. */
const LEFT_OUT = new Set(['.git', SKILLS_CWD_ALIAS]);

/**
 * Copies a file or folder with everything in it. Each link becomes a copy of what it points at, so
 * the copy holds only files and folders of its own; links that lead nowhere are left out.
 */
export async function copyWithoutLinks(
  source: string,
  destination: string,
  above: readonly string[] = [],
): Promise<void> {
  const found = await unlessMissing(stat(source));
  if (found?.isFile()) {
    await copyFile(source, destination);
    await utimes(destination, found.atime, found.mtime);
  } else if (found?.isDirectory()) {
    const folder = await realpath(source);
    if (above.includes(folder)) throw new Error(`${source} leads back to a folder above it`);
    await mkdir(destination, { recursive: true });
    for (const name of await readdir(source)) {
      if (LEFT_OUT.has(name)) continue;
      await copyWithoutLinks(join(source, name), join(destination, name), [...above, folder]);
    }
  }
}
