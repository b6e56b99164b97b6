/*
 * Turns an id into an installed folder and hands that to `removeInstalled`, after ruling out ids
 * that the built-in directory lists. The two kinds differ in how the id leads to a folder: a
 * listed skill carries its `dir`, while a design system's folder is named by its id.
 */
import { join } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { inTurn } from '@vantrel/platform/in-turn';
import { listDesignSystems } from '../design-systems/design-systems.ts';
import { listSkills } from '../skills/list-skills.ts';
import { type LibraryKind, removeInstalled } from './install.ts';

/**
 * `status` is set for a refused or unknown id; a removal that throws gives an error without one.
 */
export type UninstallResult = { ok: true } | { ok: false; error: string; status?: 403 | 404 };

/** Removes what the user installed; what ships with the program stays. */
export async function uninstallById(
  id: string,
  userDir: string,
  builtInDir: string,
  kind: LibraryKind,
): Promise<UninstallResult> {
  const shipped =
    kind === 'skill' ? await listSkills(builtInDir) : await listDesignSystems(builtInDir);
  // Checked before the user's items, so one that shares a built-in id is refused with 403 too.
  if (shipped.some((item) => item.id === id)) {
    return { ok: false, status: 403, error: 'Cannot uninstall built-in items' };
  }
  const dir =
    kind === 'skill' ? await skillFolder(userDir, id) : await designSystemFolder(userDir, id);
  if (!dir) return { ok: false, status: 404, error: 'Not found in user-installed items' };
  try {
    await inTurn(`library ${userDir}`, () => removeInstalled(dir));
    return { ok: true };
  } catch (error) {
    return { ok: false, error: `Failed to remove: ${failureMessage(error)}` };
  }
}

/** None for the card of an example page: the folder it lies in is its skill's. */
async function skillFolder(userDir: string, id: string): Promise<string | undefined> {
  const skills = await listSkills(userDir);
  const named = skills.find((skill) => skill.id === id);
  // The first skill listed with a folder counts as its owner. If `deck` and then `deck-example`
  // share a `dir`, asking for the second finds `deck` as the owner and gives undefined, which ends
  // in a 404. This rests on the skill being listed before its examples.
  const owner = skills.find((skill) => skill.dir === named?.dir);
  return owner === named ? named?.dir : undefined;
}

async function designSystemFolder(userDir: string, id: string): Promise<string | undefined> {
  // The id becomes part of a path only once it has matched a listed system.
  const installed = (await listDesignSystems(userDir)).some((system) => system.id === id);
  return installed ? join(userDir, id) : undefined;
}
