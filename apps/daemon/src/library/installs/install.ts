import { lstat, unlink } from 'node:fs/promises';
import { dirname, join } from 'node:path';
import { recordOf } from '@vantrel/platform/records';
import { inScratchFolder, moveFolder } from '../folders/scratch-folder.ts';
import { installFromGithub2 } from './github-install.ts';
import { type InstallResult, refused } from './install-result.ts';
import { installFromLocal } from './local-install.ts';

export type LibraryKind = 'skill' | 'design-system';

/** Installs what a request names. `shippedNames` are folder names that no install may take. */
export async function installFromTarget(
  target: unknown,
  userDir: string,
  kind: LibraryKind,
  shippedNames: readonly string[] = [],
): Promise<InstallResult> {
  const manifest = kind === 'skill' ? 'SKILL.md' : 'DESIGN.md';
  const { source, url, path } = recordOf(target);
  if (source === 'github') return installFromGithub2(url, userDir, manifest, shippedNames);
  if (source === 'local') return installFromLocal(path, userDir, manifest, shippedNames);
  return refused('Invalid install source');
}

/** Of a linked folder only the link goes. Any other leaves the library whole, then the disk. */
export async function removeInstalled(dir: string): Promise<void> {
  const found = await lstat(dir);
  if (found.isSymbolicLink()) await unlink(dir);
  else if (found.isDirectory()) {
    await inScratchFolder(dirname(dirname(dir)), (folder) => moveFolder(dir, join(folder, 'gone')));
  }
}
