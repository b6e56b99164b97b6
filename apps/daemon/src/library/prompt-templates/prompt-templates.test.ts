/*
 * Tests template reading on JSON files in a temporary folder, each valid one a variation of a
 * single template. The listing is checked together with its warnings, then single reads are tried
 * on the same files.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { temporaryFolder } from '../../testing/temporary-folder.ts';
import { listPromptTemplates, readPromptTemplate } from './prompt-templates.ts';

/**
 * Valid but untidy: the trimmed prompt has exactly the 20 characters required, and the numbers in
 * `author`, `tags` and `model` must be dropped without a refusal.
 */
const template = {
  id: 'a',
  surface: 'image',
  title: ' beta ',
  prompt: ` ${'x'.repeat(20)} `,
  source: { repo: 'vantrel', license: 'MIT', author: 7 },
  tags: [1, 'poster'],
  model: 4,
};
const json = (changes: object) => JSON.stringify({ ...template, ...changes });

test('valid templates are listed by title, the rest is left out with a warning', async (t) => {
  const warnings: unknown[] = [];
  // Keeps just the first argument, so the error object logged for `text.json` stays out of the
  // comparison.
  t.mock.method(console, 'warn', (line: unknown) => warnings.push(line));
  const root = await temporaryFolder(t, {
    'image/a.json': json({}),
    'image/b.json': json({ id: 'b-by-id', title: 'Alpha' }),
    'image/c.json': json({ title: 'Cello' }),
    'image/short.json': json({ prompt: ` ${'x'.repeat(19)} ` }),
    'image/text.json': 'no json',
    'video/wrong.json': json({}),
  });
  const listed = await listPromptTemplates(root);
  // Plain string order would put `Cello` before `beta`. The files `a.json` and `c.json` share an
  // id and are both listed.
  assert.deepEqual(
    listed.map(({ title }) => title),
    ['Alpha', 'beta', 'Cello'],
  );
  assert.deepEqual(listed[1], {
    id: 'a',
    surface: 'image',
    title: 'beta',
    summary: '',
    category: 'General',
    tags: ['poster'],
    prompt: 'x'.repeat(20),
    source: { repo: 'vantrel', license: 'MIT' },
  });
  assert.deepEqual(warnings, [
    'prompt-templates: short.json prompt too short',
    `prompt-templates: failed ${root}/image/text.json`,
    'prompt-templates: wrong.json surface=image ≠ folder=video',
  ]);
  assert.equal((await readPromptTemplate(root, 'image', 'a'))?.title, 'beta');
  // Single reads go by file name, so the id inside `b.json` finds nothing; the other three are
  // turned away before a file is opened.
  for (const [surface, id] of [
    ['image', 'b-by-id'],
    ['image', '../image/a'],
    ['image', '..'],
    ['audio', 'a'],
  ] as const) {
    assert.equal(await readPromptTemplate(root, surface, id), undefined);
  }
});
