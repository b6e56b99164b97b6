/*
 * Checks a folder path given by the user step by step and, once it passes, puts a link to it in
 * `userDir` under the folder's own name. Bad input comes back as a refusal in the result.
 */
import { realpath, stat, symlink } from 'node:fs/promises';
import { basename, isAbsolute, join } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { isBlocked } from '../../projects/linked-dirs.ts';
import {
  alreadyInstalled,
  type InstallResult,
  isFile,
  type Manifest,
  refused,
} from './install-result.ts';

/** Links a folder of the user into the library; the folder itself is left as it is. */
export async function installFromLocal(
  localPath: unknown,
  userDir: string,
  manifest: Manifest,
  shippedNames: readonly string[] = [],
): Promise<InstallResult> {
  if (typeof localPath !== 'string' || !isAbsolute(localPath)) {
    return refused('Path must be absolute');
  }
  // Links are resolved first, so the later checks and the name all go by the real folder: `/tmp/a`
  // linking to `/srv/deck` is installed as `deck`.
  const folder = await realpath(localPath).catch(() => undefined);
  const found = folder && (await stat(folder).catch(() => undefined));
  if (!folder || !found) return refused('Directory does not exist or is not accessible');
  if (!found.isDirectory()) return refused('Not a directory');
  if (isBlocked(folder)) return refused('System directory not allowed');
  if (!(await isFile(join(folder, manifest)))) {
    return refused(`Directory does not contain a ${manifest} file`);
  }
  const name = basename(folder);
  const link = join(userDir, name);
  // `stat` follows links, so a dangling link is not seen here; `symlink` then fails on the taken
  // name and gives a refusal.
  if (shippedNames.includes(name) || (await stat(link).catch(() => undefined))) {
    return alreadyInstalled(manifest, name);
  }
  try {
    // On Windows a junction needs no special privilege, while a directory symlink normally does.
    await symlink(folder, link, process.platform === 'win32' ? 'junction' : 'dir');
  } catch (error) {
    return refused(`Failed to create symlink: ${failureMessage(error)}`);
  }
  return { ok: true, dir: link };
}
