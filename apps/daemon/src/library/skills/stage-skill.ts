import { lstat, mkdir, rm, stat, unlink } from 'node:fs/promises';
import { isAbsolute, join } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { unlessMissing } from '@vantrel/platform/files';
import { renameOnceReleased } from '@vantrel/platform/held-files';
import { inTurn } from '@vantrel/platform/in-turn';
import { copyWithoutLinks } from '../folders/copy-folder.ts';
import { inScratchFolder } from '../folders/scratch-folder.ts';
import { SKILLS_CWD_ALIAS } from './skill-root.ts';

export type StagingResult =
  { staged: true; stagedPath: string } | { staged: false; reason: string };

const refused = (reason: string): StagingResult => ({ staged: false, reason });

/** Whether a folder name can stand below the staging folder without leading out of it. */
export function isSafeAliasSegment(name: string): boolean {
  return name !== '' && name !== '.' && name !== '..' && !/[/\\\0]/.test(name) && !isAbsolute(name);
}

/**
 * Copies a skill into the working folder, so that the agent can open its files without reaching
 * outside. Replaces an earlier copy whole. Never fails: the result says what stood in the way.
 */
export async function stageActiveSkill(
  cwd: string | null | undefined,
  folder: string,
  sourceDir: string,
  log: (message: string) => void = () => {},
): Promise<StagingResult> {
  if (!cwd) return refused('no project cwd');
  if (!isSafeAliasSegment(folder)) return refused(`unsafe folder name "${folder}"`);
  try {
    if (!(await stat(sourceDir)).isDirectory()) return refused('source is not a directory');
  } catch (error) {
    return refused(`source missing: ${failureMessage(error)}`);
  }
  const root = join(cwd, SKILLS_CWD_ALIAS);
  return inTurn(`staged skills ${root}`, async () => {
    try {
      if (!(await prepareStagingFolder(root, log))) {
        return refused('alias root taken by a non-directory entry');
      }
      const stagedPath = join(root, folder);
      await replaceByCopy(sourceDir, stagedPath, root);
      return { staged: true, stagedPath };
    } catch (error) {
      log(`[vx] skill-stage failed: ${failureMessage(error)}`);
      return refused(failureMessage(error));
    }
  });
}

async function prepareStagingFolder(
  root: string,
  log: (message: string) => void,
): Promise<boolean> {
  const found = await unlessMissing(lstat(root));
  if (found?.isSymbolicLink()) {
    log(`[vx] skill-stage: replacing legacy symlink at ${root} with a real directory`);
    await unlink(root);
  } else if (found && !found.isDirectory()) {
    log(`[vx] skill-stage: ${root} exists and is not a directory; refusing to stage`);
    return false;
  }
  return true;
}

/** The copy is made beside its place, so that a running agent never meets a half-copied skill. */
async function replaceByCopy(source: string, destination: string, root: string): Promise<void> {
  await mkdir(root, { recursive: true });
  await inScratchFolder(root, async (folder) => {
    const copy = join(folder, 'copy');
    await copyWithoutLinks(source, copy);
    await rm(destination, { recursive: true, force: true, maxRetries: 3 });
    await renameOnceReleased(copy, destination);
  });
}
