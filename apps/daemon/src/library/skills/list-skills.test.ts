/*
 * Checks how folders on disk become skill records: which folder wins an id, what a gallery adds,
 * and how settings are read or inferred. The listing tests build real folders because links,
 * missing roots and unreadable files matter there. The settings test passes text straight to
 * `buildSkillRecord`, so a case needs only a few lines of front matter.
 */
import assert from 'node:assert/strict';
import { mkdir, symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporaryFolder } from '../../testing/temporary-folder.ts';
import { listSkills } from './list-skills.ts';
import { findSkillById, splitDerivedSkillId } from './skill-ids.ts';
import { buildSkillRecord, type SkillRecord } from './skill-record.ts';

const skill = (name: string, body = 'Do it.') => `---\nname: ${name}\n---\n${body}`;

test('earlier roots shadow later ones, and a bad folder costs only itself', async (t) => {
  // Folder and skill names differ on purpose. `b` and `c` both declare `deck`, and `b` wins; the
  // shipped `deck` loses to both because its root comes later. A `SKILL.md` lying directly in a
  // root is no skill.
  const root = await temporaryFolder(t, {
    'user/b/SKILL.md': skill('deck', 'mine'),
    'user/c/SKILL.md': skill('deck', 'a second one of that name'),
    'user/broken/SKILL.md': '---\nlist:\n  - item\n    key: under an item\n---\n',
    'user/not-a-skill/README.md': '',
    'user/SKILL.md': skill('loose'),
    'built-in/deck/SKILL.md': skill('deck', 'shipped'),
    'built-in/2024/SKILL.md': skill('2024'),
    'elsewhere/SKILL.md': skill('linked'),
  });
  // A folder in place of the file, and below it a link to nothing: neither may stop the listing.
  await mkdir(join(root, 'user/folder/SKILL.md'), { recursive: true });
  // A linked folder counts as part of the root that holds the link, so its skill is expected with
  // the source `user`.
  await symlink(join(root, 'elsewhere'), join(root, 'user/link'));
  await symlink(join(root, 'gone'), join(root, 'user/dangling'));
  const roots = ['user', 'missing', 'built-in'].map((name) => join(root, name));
  assert.deepEqual(
    (await listSkills(roots)).map(({ id, source, body }) => [id, source, body]),
    [
      ['deck', 'user', 'mine'],
      ['linked', 'user', 'Do it.'],
      ['2024', 'built-in', 'Do it.'],
    ],
  );
});

test('each safe page of the gallery is a card of its skill', async (t) => {
  const root = await temporaryFolder(t, {
    'deck/SKILL.md':
      '---\nname: deck\nvx:\n  featured: 3\n  craft:\n    requires: [color]\n  critique:\n    policy: Required\n---\nUse assets/template.html.',
    'deck/assets/template.html': '',
    'deck/examples/b_two-parts.HTML': '',
    'deck/examples/Alpha.html': '',
    'deck/examples/.hidden.html': '',
    'deck/examples/with space.html': '',
    'deck/examples/notes.md': '',
  });
  // The parent comes first, followed by its cards. The hidden page, the one with a space in its
  // name and the Markdown file get no card.
  const [parent, ...cards] = await listSkills(root);
  assert.ok(parent?.aggregatesExamples);
  assert.deepEqual(
    cards.map(({ id, name }) => [id, name]),
    [
      ['deck:Alpha', 'Alpha'],
      ['deck:b_two-parts', 'B Two Parts'],
    ],
  );
  const { craftRequires, featured, critiquePolicy, body, dir } = cards[0] ?? {};
  // A card does not take over the parent's craft or its weight of 3, but it does inherit the
  // critique policy, in lower case.
  assert.deepEqual([craftRequires, featured, critiquePolicy], [[], null, 'required']);
  assert.deepEqual([body, dir], [parent.body, parent.dir]);
  // Loading puts a quoted preamble before the skill's text. It gives a relative path to the
  // skill's folder and, as the next check shows, the full path on disk.
  assert.match(parent.body, /^> .*`\.vx-skills\/deck\/`\n/);
  assert.ok(parent.body.includes(`\`${join(root, 'deck/assets/template.html')}\``));
  assert.match(
    parent.body,
    /\n> Known side files in this skill: `assets\/template\.html`\.\n\nUse/,
  );
});

/**
 * Each row has a title, the front matter and just the fields it is about. In "a mode in capitals",
 * `Deck` is no exact mode, so "poster" makes it an image. `Pictureimage` stays a prototype because
 * `image` needs a word boundary before it. In the craft row, `Color` and `color` merge into one,
 * while `3` and `-x` are dropped.
 */
const settings: [string, string, Partial<SkillRecord>][] = [
  ['an exact mode', 'vx:\n  mode: deck', { mode: 'deck', platform: null, surface: 'web' }],
  ['a mode in capitals', 'vx:\n  mode: Deck\ndescription: A poster', { mode: 'image' }],
  ['words within words', 'description: A promotion', { mode: 'video', surface: 'video' }],
  ['image before video', 'description: 视频 and 海报', { mode: 'image' }],
  ['a boundary of one word', 'description: Pictureimage', { mode: 'prototype' }],
  ['nothing said', 'description: Calm', { mode: 'prototype', scenario: 'general' }],
  ['ratios hold "ios"', 'description: Aspect ratios', { platform: 'mobile' }],
  ['a platform beside a deck', 'vx:\n  mode: deck\n  platform: mobile', { platform: 'mobile' }],
  ['any scenario', 'vx:\n  scenario: " Orbit "', { scenario: 'orbit' }],
  ['hints', 'vx:\n  speaker_notes: 1\n  animations: "1"', { speakerNotes: null, animations: true }],
  ['a weight', 'vx:\n  featured: "2.5"', { featured: 2.5 }],
  ['no weight', 'vx:\n  featured: false', { featured: null }],
  ['craft', 'vx:\n  craft:\n    requires: [Color, color, 3, -x]', { craftRequires: ['color'] }],
  ['keys without values', 'vx:\n  default_for:\n  mode: deck', { defaultFor: [], mode: 'deck' }],
  ['one default', 'vx:\n  default_for: deck', { defaultFor: ['deck'] }],
  [
    'the first sentence',
    'description: Make a v1.2 plan. Then more.',
    { examplePrompt: 'Make a v1.2 plan.' },
  ],
  ['a Chinese sentence', 'description: 做一个。 再来。', { examplePrompt: '做一个。' }],
  ['a name that is no text', 'name: 42', { id: 'folder' }],
];

test('the settings of a skill, given or read from its words', () => {
  for (const [title, block, expected] of settings) {
    // The body is empty, so only the description can supply words to infer from.
    const text = `---\n${block}\n---\n`;
    const record = buildSkillRecord({
      dir: '/skills/folder',
      source: 'user',
      text,
      hasAttachments: false,
      exampleKeys: [],
    });
    // Narrows the record to the fields the row names. A field the record lacks would be absent
    // here and fail the comparison.
    const actual = Object.fromEntries(
      Object.entries(record).filter(([key]) => Object.hasOwn(expected, key)),
    );
    assert.deepEqual(actual, expected, title);
  }
});

test('ids: aliases, letter case and the parts of a card', async (t) => {
  const root = await temporaryFolder(t, { 'a/SKILL.md': skill('vantrel-landing') });
  const skills = await listSkills(root);
  // The alias `editorial-collage` leads to the skill now listed as `vantrel-landing`, while a
  // different letter case finds nothing.
  assert.equal(findSkillById(skills, 'editorial-collage'), skills[0]);
  assert.equal(findSkillById(skills, 'Vantrel-landing'), undefined);
  assert.deepEqual(splitDerivedSkillId('deck:a.b'), { parentId: 'deck', childKey: 'a.b' });
  // A card id needs exactly one colon with text on both sides, and a key that starts with a dot or
  // climbs out of the folder is refused.
  for (const id of ['deck', ':a', 'deck:', 'deck:a:b', 'deck:../x', 'deck:.x']) {
    assert.equal(splitDerivedSkillId(id), undefined, id);
  }
});
