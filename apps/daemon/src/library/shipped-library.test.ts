/*
 * Loads the skills, templates, design systems and prompts in the repository through the same
 * listings the daemon uses, and compares the result with the names on disk. As those listings skip
 * unreadable entries silently, a broken one shows up only as a difference between the two.
 */
import assert from 'node:assert/strict';
import { readdir, stat } from 'node:fs/promises';
import { join, resolve } from 'node:path';
import { test } from 'node:test';
import { listCraftSections } from './craft/craft-sections.ts';
import { listDesignSystems } from './design-systems/design-systems.ts';
import { listPromptTemplates } from './prompt-templates/prompt-templates.ts';
import { listSkills } from './skills/list-skills.ts';
import { collectReferencedSideFiles, withoutSkillRootPreamble } from './skills/skill-root.ts';

// The library leaves out what it can't read without a word, which is right for what users add.

const shipped = (name: string) => resolve(import.meta.dirname, '../../../..', name);
const namesIn = (folder: string) => readdir(folder).then((names) => names.sort());

test('every shipped skill and template loads, and what it names is there', async () => {
  const craft = new Set((await listCraftSections(shipped('craft'))).map(({ id }) => id));
  for (const root of [shipped('skills'), shipped('design-templates')]) {
    // Gallery cards have a colon in their id and share their parent's folder, so they go, leaving
    // one entry for each folder.
    const skills = (await listSkills(root)).filter((skill) => !skill.id.includes(':'));
    assert.deepEqual(
      skills.map(({ dir }) => dir).sort(),
      (await namesIn(root)).map((name) => join(root, name)),
    );
    for (const { id, dir, body, craftRequires } of skills) {
      for (const slug of craftRequires) assert.ok(craft.has(slug), `${id} wants craft ${slug}`);
      // The preamble added on loading names side files itself, so it is cut off to check only what
      // the author's text refers to.
      for (const file of collectReferencedSideFiles(withoutSkillRootPreamble(body))) {
        assert.ok(await stat(join(dir, file)).catch(() => false), `${id} names ${file}`);
      }
    }
  }
});

test('every shipped design system and prompt template loads under its file name', async () => {
  const systems = shipped('design-systems');
  // The ids are not sorted here, so the listing itself must return them in name order.
  assert.deepEqual(
    (await listDesignSystems(systems)).map(({ id }) => id),
    await namesIn(systems),
  );
  const templates = await listPromptTemplates(shipped('prompt-templates'));
  // The ending is added before sorting because it can change the order: `a` sorts before `a-b`,
  // but `a-b.json` before `a.json`.
  for (const surface of ['image', 'video']) {
    assert.deepEqual(
      templates
        .filter((item) => item.surface === surface)
        .map(({ id }) => `${id}.json`)
        .sort(),
      await namesIn(join(shipped('prompt-templates'), surface)),
    );
  }
});
