/*
 * Runs the folder reading against real files: one temporary tree with a built-in and a user root
 * is built before the tests and shared by them, and they only read it. The tests cover which root
 * wins, which ids are refused, how assets of two roots are merged and how long a hostile run of
 * blank lines may take. That last one makes a folder of its own.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { after, before, test } from 'node:test';
import { temporaryFolder } from '../../testing/temporary-folder.ts';
import {
  listAllDesignSystems,
  listDesignSystems,
  readDesignSystem,
  readDesignSystemAssets,
  resolveDesignSystemAssets,
} from './design-systems.ts';

let folder: string;
let builtIn: string;
let user: string;

before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-design-systems-'));
  builtIn = join(folder, 'built-in');
  user = join(folder, 'user');
  // Both roots hold "harbor", to show which one wins. In "broken", `tokens.css` is itself a
  // folder, so reading it fails with something other than "missing".
  const files = {
    'built-in/harbor/DESIGN.md': '# Harbor',
    'built-in/harbor/tokens.css': '',
    'built-in/notes.md': 'not a folder',
    'built-in/empty/readme.txt': 'no DESIGN.md',
    'elsewhere/DESIGN.md': '# Linked',
    'user/harbor/DESIGN.md': '# Hidden',
    'user/harbor/tokens.css': ':root {}',
    'user/harbor/components.html': '<p>Hidden</p>',
    'user/broken/tokens.css/inner.txt': 'a folder where a file belongs',
  };
  for (const [name, text] of Object.entries(files)) {
    await mkdir(dirname(join(folder, name)), { recursive: true });
    await writeFile(join(folder, name), text);
  }
  // "junction" matters on Windows alone, where it links folders without the rights a symbolic link
  // needs; other systems ignore it. The loop above has already made the user root.
  await symlink(join(folder, 'elsewhere'), join(user, 'linked'), 'junction');
});

after(() => rm(folder, { recursive: true, force: true }));

test('built-in design systems come first and hide installed ones of their id', async () => {
  const systems = await listAllDesignSystems(builtIn, user);
  assert.deepEqual(
    systems.map(({ id, title, source }) => [id, title, source]),
    [
      ['harbor', 'Harbor', 'built-in'],
      ['linked', 'Linked', 'installed'],
    ],
  );
  // Roots that don't exist count as empty.
  assert.deepEqual(await listAllDesignSystems(join(folder, 'missing'), join(folder, 'none')), []);
});

test('ids from outside never leave the root', async () => {
  // A root that has a `DESIGN.md` of its own: if "" or "." were joined into the path, that file
  // would be found and the test would fail. From the user root, "../elsewhere" would likewise
  // reach a real file.
  const outside = join(builtIn, 'harbor');
  for (const id of ['', '.', '..', '../elsewhere', '..\\elsewhere', 'missing']) {
    assert.equal(await readDesignSystem(outside, id), null, id);
    assert.equal(await readDesignSystem(user, id), null, id);
    assert.equal((await readDesignSystemAssets(outside, id)).tokensCss, undefined, id);
  }
  // Only the id is checked, not where the folder leads, so a link placed inside the root is
  // followed.
  assert.equal(await readDesignSystem(user, 'linked'), '# Linked');
});

test('an installed folder supplies only the assets that the built-in one lacks', async () => {
  const assets = await resolveDesignSystemAssets('harbor', builtIn, user, {});
  // The built-in `tokens.css` is empty but present, so the installed ":root {}" doesn't replace
  // it. Only the missing `components.html` is filled in.
  assert.deepEqual(assets, { tokensCss: '', fixtureHtml: '<p>Hidden</p>' });
  const off = { VX_DESIGN_TOKEN_CHANNEL: '0' };
  assert.deepEqual(await resolveDesignSystemAssets('harbor', builtIn, user, off), {});
  // Absent files give undefined, but other read errors reach the caller.
  await assert.rejects(resolveDesignSystemAssets('broken', builtIn, user, {}), { code: 'EISDIR' });
});

test('a file of endless blank lines does not hold up the listing', async (t) => {
  // Patterns that let `\s` run across lines could start anew at each of the 200,000 line breaks.
  // The listing shortens such runs before matching, yet `body` has to come back whole.
  const text = `${'\n'.repeat(200_000)}# Void\n\n- Accent: #ff0000`;
  const root = await temporaryFolder(t, { 'void/DESIGN.md': text });
  const start = performance.now();
  const [system] = await listDesignSystems(root);
  assert.deepEqual([system?.title, system?.swatches[3], system?.body], ['Void', '#ff0000', text]);
  assert.ok(performance.now() - start < 5000);
});
