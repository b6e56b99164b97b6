import { mkdir, readdir, readFile, realpath } from 'node:fs/promises';
import { basename, dirname, join, resolve } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { exists, writeFileAtomically } from '@vantrel/platform/files';
import { parseFrontmatter } from '@vantrel/platform/front-matter';
import { inTurn } from '@vantrel/platform/in-turn';
import { isRecord, textOf } from '@vantrel/platform/records';
import { copyWithoutLinks } from '../folders/copy-folder.ts';
import { inScratchFolder, moveFolder } from '../folders/scratch-folder.ts';
import { listSkills } from './list-skills.ts';
import { readSkillInput, SkillImportError } from './skill-input.ts';
import { buildSkillMarkdown, settingsLines } from './skill-markdown.ts';
import { skillIdOf } from './skill-record.ts';

export interface SavedSkill {
  /** The id under which the library now lists it. */
  id: string;
  slug: string;
  dir: string;
}

/** Writes a new skill into a folder of its own below the user's skills. */
export async function importUserSkill(root: string, input: unknown): Promise<SavedSkill> {
  const { slug, ...skill } = readSkillInput(input);
  return inTurn(`library ${root}`, async () => {
    await mkdir(root, { recursive: true });
    const dir = join(root, slug);
    if (await isTaken(dir)) throw conflict(slug);
    await refuseNameOfAnother(root, skill.name, dir);
    await writeSkill(dir, buildSkillMarkdown(skill));
    return { id: skill.name, slug, dir };
  });
}

/**
 * Saves an edit of the skill in the input's `sourceDir`. A skill of the user changes where it lies;
 * of any other, or under a new name, a copy with all its files goes to the user's skills.
 */
export async function updateUserSkill(root: string, input: unknown): Promise<SavedSkill> {
  const { slug, ...skill } = readSkillInput(input);
  const sourceDir = isRecord(input) ? textOf(input['sourceDir']) : undefined;
  return inTurn(`library ${root}`, async () => {
    await mkdir(root, { recursive: true });
    const source = sourceDir === undefined ? undefined : await readSkillFile(sourceDir);
    const keepsName = source?.id === skill.name;
    const staysInPlace = keepsName && dirname(resolve(source.dir)) === resolve(root);
    const dir = staysInPlace ? source.dir : join(root, slug);
    if (!source || !(await isSameFolder(dir, source.dir))) {
      const there = await readSkillFile(dir);
      if (there && !(keepsName && there.id === skill.name)) throw conflict(slug);
    }
    await refuseNameOfAnother(root, skill.name, dir);
    const text = buildSkillMarkdown(skill, settingsLines(source?.text ?? ''));
    await writeSkill(dir, text, sourceDir);
    return { id: skill.name, slug, dir };
  });
}

const conflict = (slug: string) =>
  new SkillImportError('CONFLICT', `a user skill with slug "${slug}" already exists`);

async function isTaken(path: string): Promise<boolean> {
  try {
    return await exists(path);
  } catch (error) {
    const reason = failureMessage(error);
    throw new SkillImportError('INTERNAL_ERROR', `could not check skill dir: ${reason}`);
  }
}

/** Of two folders with one name the library lists a single one, so the other would be lost to view. */
async function refuseNameOfAnother(root: string, name: string, own: string): Promise<void> {
  const holder = (await listSkills(root)).find((skill) => skill.id === name);
  if (holder && holder.dir !== own) throw conflict(basename(holder.dir));
}

/** The `SKILL.md` of a folder that has one, whether or not it can be parsed. */
async function readSkillFile(dir: string) {
  const text = await readFile(join(dir, 'SKILL.md'), 'utf8').catch(() => undefined);
  if (text === undefined) return undefined;
  try {
    return { dir, text, id: skillIdOf(parseFrontmatter(text).data, dir) };
  } catch {
    return { dir, text: '', id: undefined };
  }
}

async function isSameFolder(one: string, other: string): Promise<boolean> {
  const [first, second] = await Promise.all(
    [one, other].map((dir) => realpath(dir).catch(() => undefined)),
  );
  return first !== undefined && first === second;
}

/** A folder that is new takes over the side files of `sourceDir`, and is there whole or not at all. */
async function writeSkill(dir: string, text: string, sourceDir?: string): Promise<void> {
  if (await isTaken(dir)) {
    const file = join(dir, 'SKILL.md');
    // Through a link, so that the file the user keeps elsewhere changes too.
    await writeFileAtomically(await realpath(file).catch(() => file), text);
    return;
  }
  await inScratchFolder(dirname(dirname(dir)), async (folder) => {
    const skill = join(folder, 'skill');
    await mkdir(skill);
    if (sourceDir) await cloneSkillSideFiles(sourceDir, skill);
    await writeFileAtomically(join(skill, 'SKILL.md'), text);
    await moveFolder(skill, dir);
  });
}

export async function cloneSkillSideFiles(source: string, destination: string): Promise<void> {
  await mkdir(destination, { recursive: true });
  const names = await readdir(source).catch(() => []);
  for (const name of names) {
    if (name === 'SKILL.md' || name.startsWith('.')) continue;
    try {
      await copyWithoutLinks(join(source, name), join(destination, name));
    } catch (error) {
      const reason = failureMessage(error);
      throw new SkillImportError('INTERNAL_ERROR', `could not copy ${name}: ${reason}`);
    }
  }
}
