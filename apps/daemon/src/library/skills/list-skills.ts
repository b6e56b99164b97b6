import type { Dirent } from 'node:fs';
import { readdir, readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { folderEntries } from '../folders/folder-entries.ts';
import { isSafeExampleKey } from './skill-ids.ts';
import { buildSkillRecord, derivedCard, type SkillRecord } from './skill-record.ts';

const ATTACHMENT = /\.(md|html|css|js|json|txt)$/i;
const HTML_ENDING = /\.html$/i;

/**
 * The skills of the folders in `roots`, each followed by the cards of its example pages. The first
 * that claims an id keeps it, so earlier roots shadow later ones. Folders that can't be read are
 * left out; nothing makes the listing fail.
 */
export async function listSkills(roots: string | readonly string[]): Promise<SkillRecord[]> {
  const read = [roots]
    .flat()
    .map((root, place) => readRoot(root, place === 0 ? 'user' : 'built-in'));
  const records = new Map<string, SkillRecord>();
  for (const found of (await Promise.all(read)).flat()) {
    if (!found || records.has(found.skill.id)) continue;
    records.set(found.skill.id, found.skill);
    for (const key of found.exampleKeys) {
      const card = derivedCard(found.skill, key);
      if (!records.has(card.id)) records.set(card.id, card);
    }
  }
  return [...records.values()];
}

async function readRoot(root: string, source: SkillRecord['source']) {
  const entries = root ? await folderEntries(root).catch(() => []) : [];
  return Promise.all(
    entries
      .filter((entry) => entry.isDirectory() || entry.isSymbolicLink())
      .map((entry) => readSkill(join(root, entry.name), source)),
  );
}

async function readSkill(dir: string, source: SkillRecord['source']) {
  try {
    const file = join(dir, 'SKILL.md');
    if (!(await stat(file)).isFile()) return undefined;
    const text = await readFile(file, 'utf8');
    const exampleKeys = await collectDerivedExamples(dir);
    const hasAttachments = await dirHasAttachments(dir);
    const skill = buildSkillRecord({ dir, source, text, hasAttachments, exampleKeys });
    return { skill, exampleKeys };
  } catch {
    // Not a skill, or one that its author has to mend; the others are listed all the same.
    return undefined;
  }
}

const entriesOf = (dir: string): Promise<Dirent[]> =>
  readdir(dir, { withFileTypes: true }).catch(() => []);

/** Whether the skill has files beside its `SKILL.md` that its agent may want to open. */
export async function dirHasAttachments(dir: string): Promise<boolean> {
  return (await entriesOf(dir)).some(
    (entry) => entry.name !== 'SKILL.md' && (entry.isDirectory() || ATTACHMENT.test(entry.name)),
  );
}

/** The keys of the pages in the skill's `examples` folder, as people sort names. */
export async function collectDerivedExamples(dir: string): Promise<string[]> {
  return (await entriesOf(join(dir, 'examples')))
    .filter((entry) => entry.isFile() && HTML_ENDING.test(entry.name))
    .map((entry) => entry.name.replace(HTML_ENDING, ''))
    .filter(isSafeExampleKey)
    .sort((one, other) => one.localeCompare(other));
}
