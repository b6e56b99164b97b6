/*
 * Covers joining and listing on a temporary folder whose files each stand for an edge case.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { temporaryFolder } from '../../testing/temporary-folder.ts';
import { listCraftSections, loadCraftSections } from './craft-sections.ts';

test('craft sections are joined as asked for and listed by their headings', async (t) => {
  const folder = await temporaryFolder(t, {
    'color.md': '\nIntro\n# Colour rules \nTwo hües.\n',
    'type.md': '## Only a second level\n',
    'blank.md': ' \n',
    'OTHER.MD': '',
  });
  // Names are trimmed, lowered and deduplicated; the blank file, the missing one, the path and the
  // number drop out silently.
  assert.deepEqual(
    await loadCraftSections(folder, ['type', ' Color ', 'color', 'blank', 'gone', '../x', 3]),
    {
      body: '### type\n\n## Only a second level\n\n---\n\n### color\n\nIntro\n# Colour rules \nTwo hües.',
      sections: ['type', 'color'],
    },
  );
  assert.deepEqual(await loadCraftSections(folder, undefined), { body: '', sections: [] });
  // `bytes` counts the untrimmed file, with two for `ü`, hence 34. `OTHER.MD` is absent because
  // the ending is matched in lower case.
  assert.deepEqual(await listCraftSections(folder), [
    { id: 'blank', label: 'blank', bytes: 2 },
    { id: 'color', label: 'Colour rules', bytes: 34 },
    { id: 'type', label: 'type', bytes: 23 },
  ]);
  assert.deepEqual(await listCraftSections(`${folder}/gone`), []);
});
