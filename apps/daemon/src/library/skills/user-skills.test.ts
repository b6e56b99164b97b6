/*
 * Checks importing and editing of user skills on real folders, largely by writing a skill and
 * reading it back through listSkills, so that writer and parser are tested as a pair. An edit
 * whose source lies in the user root is written in place, while one from elsewhere leads to a copy
 * in that root. After refused or failed writes the tests look at the disk again. The last test
 * covers the limits of the file list.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporaryFolder } from '../../testing/temporary-folder.ts';
import { listSkills } from './list-skills.ts';
import { listSkillFiles } from './skill-files.ts';
import { importUserSkill, updateUserSkill } from './user-skills.ts';

const read = (root: string, path: string) => readFile(join(root, path), 'utf8');

test('an imported skill is listed as it was written', async (t) => {
  const root = await temporaryFolder(t);
  // These texts could break the front matter if written unescaped: quotes, a backslash, a line of
  // three dashes. The blank trigger and the number are there to be dropped.
  const given = {
    name: ' "Deck" \\ Kit ',
    description: 'One\r\n---\n  two: [x]',
    triggers: ['a: "b"', ' ', 4, 'two\nlines'],
    body: '\n# Work\n---\n',
  };
  const { slug } = await importUserSkill(root, given);
  // A run of other characters becomes one dash, and dashes at the ends go: "-deck-kit" ends as
  // "deck-kit".
  assert.equal(slug, 'deck-kit');
  const [skill] = await listSkills(root);
  assert.equal(skill?.name, '"Deck" \\ Kit');
  // Each line is indented when written, so the three dashes don't close the front matter; CRLF
  // comes back as a plain line break.
  assert.equal(skill.description, 'One\n---\n  two: [x]');
  assert.deepEqual(skill.triggers, ['a: "b"', 'two lines']);
  assert.equal(skill.body, '\n# Work\n---\n');
});

test('refused imports write nothing', async (t) => {
  // A folder without a SKILL.md still occupies its slug. A listed name does so too, whatever its
  // folder is called, which is why Zeta collides with clone.
  const root = await temporaryFolder(t, {
    'taken/notes.txt': 'mine',
    'clone/SKILL.md': '---\nname: Zeta\n---\nx',
  });
  const refusals: [unknown, string, string][] = [
    [undefined, 'BAD_REQUEST', 'skill name required'],
    [{ name: 'a', body: ' ' }, 'BAD_REQUEST', 'skill body required'],
    [
      { name: '设计', body: 'x' },
      'BAD_REQUEST',
      'skill name must produce a valid slug (a-z, 0-9, dash)',
    ],
    [{ name: 'Taken!', body: 'x' }, 'CONFLICT', 'a user skill with slug "taken" already exists'],
    [{ name: 'Zeta', body: 'x' }, 'CONFLICT', 'a user skill with slug "clone" already exists'],
  ];
  for (const [input, code, message] of refusals) {
    await assert.rejects(importUserSkill(root, input), { name: 'SkillImportError', code, message });
  }
  assert.deepEqual(await readdir(root), ['clone', 'taken']);
});

/**
 * Holds the awkward cases for carrying settings over: a comment above a key that is rewritten, a
 * block text with a blank line and a line that looks like a setting, and list items without
 * indentation.
 */
const KIT = `---
# how it looks
name: Deck Kit
description: |
  Old words

  mode: none
vx:
  mode: deck
  craft:
    requires: [color]
triggers:
- deck
license: MIT
---
Old`;

test('an edit keeps the settings, and the preamble that was shown stays out of the text', async (t) => {
  const root = await temporaryFolder(t, {
    'user/own-folder/SKILL.md': KIT,
    'user/own-folder/assets/a.html': '',
  });
  const user = join(root, 'user');
  const [skill] = await listSkills(user);
  assert.ok(skill);
  // The assets folder counts as an attachment, so the listed body opens with the quoted preamble,
  // which the edit below sends back.
  assert.match(skill.body, /^> /);
  const body = skill.body.replace('Old', 'New');
  await updateUserSkill(user, { name: 'Deck Kit', body, sourceDir: skill.dir });
  // The skill stays in its folder, although its name would give the slug deck-kit.
  assert.deepEqual(await readdir(user), ['own-folder']);
  // The edit has no description or triggers, so those keys vanish with the lines that belong to
  // them. The other lines follow the new name in their old order.
  assert.equal(
    await read(user, 'own-folder/SKILL.md'),
    '---\nname: "Deck Kit"\n# how it looks\nvx:\n  mode: deck\n  craft:\n    requires: [color]\nlicense: MIT\n---\n\nNew\n',
  );
});

test('an edit of a shipped skill makes a copy with its files, linked ones too', async (t) => {
  const root = await temporaryFolder(t, {
    'built-in/deck/SKILL.md': KIT,
    'built-in/deck/assets/a.css': 'a',
    'built-in/deck/.git/HEAD': '',
    'shared/b.css': 'b',
  });
  const source = join(root, 'built-in/deck');
  await symlink(join(root, 'shared/b.css'), join(source, 'assets/b.css'));
  // A link without a target must not make the copy fail; it is just missing from the result.
  await symlink(join(root, 'gone'), join(source, 'assets/gone.css'));
  const user = join(root, 'user');
  const edit = { name: 'Deck Kit', description: 'New', body: 'New', sourceDir: source };
  const { dir } = await updateUserSkill(user, edit);
  assert.equal(await read(root, 'built-in/deck/SKILL.md'), KIT);
  // The listing skips links, so b.css showing up proves that it was copied as a regular file.
  assert.deepEqual(
    (await listSkillFiles(dir)).map(({ path }) => path),
    ['assets', 'assets/a.css', 'assets/b.css', 'SKILL.md'],
  );
  // Both folders claim the id "Deck Kit", and the user root comes first, so the copy shadows the
  // shipped skill. Its mode shows that the settings came along.
  const [listed] = await listSkills([user, join(root, 'built-in')]);
  assert.deepEqual([listed?.source, listed?.mode], ['user', 'deck']);

  // A link back to its own folder makes the copy fail midway; no folder for "Other" may remain
  // afterwards.
  await symlink(source, join(source, 'loop'));
  const renamed = { ...edit, name: 'Other' };
  await assert.rejects(updateUserSkill(user, renamed), { code: 'INTERNAL_ERROR' });
  assert.deepEqual(await readdir(user), ['deck-kit']);
});

test('an edit never replaces another skill', async (t) => {
  const root = await temporaryFolder(t, {
    'deck-kit/SKILL.md': KIT,
    'other/SKILL.md': '---\nname: Other\n---\nOther',
  });
  const sourceDir = join(root, 'other');
  // The first name clashes only through its slug, the second through the listed id as well.
  for (const name of ['Deck Kit!', 'Deck Kit']) {
    await assert.rejects(updateUserSkill(root, { name, body: 'x', sourceDir }), {
      code: 'CONFLICT',
      message: 'a user skill with slug "deck-kit" already exists',
    });
  }
  assert.equal(await read(root, 'deck-kit/SKILL.md'), KIT);
  // The new name gives the slug "other", which is the skill's own folder and so no conflict.
  await updateUserSkill(root, { name: 'Other!', body: 'x', sourceDir });
  assert.deepEqual(
    (await listSkills(root)).map(({ id }) => id),
    ['Deck Kit', 'Other!'],
  );
});

test('the file list ends at its limits', async (t) => {
  // Folder a is level 0 and f level 5, so g and g.txt at level 6 are the last entries, and h.txt
  // at level 7 is left out.
  const deep = 'a/b/c/d/e/f';
  const root = await temporaryFolder(t, { [`${deep}/g.txt`]: 'four', [`${deep}/g/h.txt`]: '' });
  const files = await listSkillFiles(root);
  assert.deepEqual(files.slice(-2), [
    { path: `${deep}/g`, kind: 'directory', size: null },
    { path: `${deep}/g.txt`, kind: 'file', size: 4 },
  ]);
  await mkdir(join(root, 'many'));
  await Promise.all(Array.from({ length: 600 }, (_, at) => mkdir(join(root, 'many', `${at}`))));
  assert.equal((await listSkillFiles(root)).length, 500);
});
