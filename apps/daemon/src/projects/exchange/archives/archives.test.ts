/*
 * Checks the ZIP exports of a project and the two documents generated for them. The archive tests
 * work on real files in a temporary root, made with one project `p1` before each test and removed
 * after it, and unpack the result to compare names and contents. The manifest and hand-off
 * builders are also called directly with plain lists of names, which need no files on disk.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { readZip } from '@vantrel/platform/zip-reader';
import { buildBatchArchive } from './batch-archive.ts';
import { buildDesignHandoff } from './design-handoff.ts';
import { buildDesignManifest } from './design-manifest.ts';
import { buildProjectArchive } from './project-archive.ts';

let root: string;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'vx-archive-'));
  await mkdir(join(root, 'p1'));
});
afterEach(() => rm(root, { recursive: true, force: true }));

async function put(files: Record<string, string | Buffer>): Promise<void> {
  for (const [name, content] of Object.entries(files)) {
    await mkdir(dirname(join(root, 'p1', name)), { recursive: true });
    await writeFile(join(root, 'p1', name), content);
  }
}

/**
 * Latin-1 gives one character for each byte, so binary contents can be compared as strings without
 * loss.
 */
async function unzip(bytes: Buffer): Promise<Record<string, string>> {
  const entries = readZip(bytes).map(async (entry) => [
    entry.name,
    (await entry.read(1e9)).toString('latin1'),
  ]);
  return Object.fromEntries(await Promise.all(entries));
}

test('a project archive holds what was authored and a hand-off', async () => {
  // At 9,000,000 bytes this is over the 8 MiB (8,388,608 bytes) up to which a file is added whole,
  // so it takes the streaming path.
  const film = Buffer.alloc(9_000_000, 'film');
  await put({
    'index.html': 'page',
    'index.html.artifact.json': '{}',
    'dist/app.js': 'js',
    'Q: why.md': 'q',
    '.env': 'secret',
    '.cache/x': 'x',
    'film.mp4': film,
    'DESIGN-HANDOFF.md': 'my own',
  });
  // A link must not bring the content of a hidden file into the archive under a visible name.
  await symlink(join(root, 'p1', '.env'), join(root, 'p1', 'link'));

  const { buffer, baseName } = await buildProjectArchive(root, 'p1');
  const { 'DESIGN-MANIFEST.json': manifest, ...files } = await unzip(buffer);
  assert.equal(baseName, '');
  // The project's own `DESIGN-HANDOFF.md` takes the place of the generated one, and the colon in
  // `Q: why.md` becomes an underscore. The sidecar, the hidden files and the link are left out.
  assert.deepEqual(files, {
    'index.html': 'page',
    'dist/app.js': 'js',
    'Q_ why.md': 'q',
    'film.mp4': film.toString(),
    'DESIGN-HANDOFF.md': 'my own',
  });
  const { title, sourceFiles } = JSON.parse(manifest ?? '');
  assert.equal(title, 'p1');
  // The manifest uses the names as archived, and case doesn't decide their order: `film.mp4`
  // stands before `Q_ why.md`.
  assert.deepEqual(sourceFiles.assets, ['DESIGN-HANDOFF.md', 'film.mp4', 'Q_ why.md']);
});

test('one folder of a project is archived under its own name', async () => {
  // `empty` holds nothing but a hidden file, so it counts as empty although the folder exists.
  await put({ 'site/a.html': 'a', 'other.html': 'b', 'empty/.hidden': '' });
  const { buffer, baseName } = await buildProjectArchive(root, 'p1', 'site/');
  assert.equal(baseName, 'site');
  assert.deepEqual(Object.keys(await unzip(buffer)).sort(), [
    'DESIGN-HANDOFF.md',
    'DESIGN-MANIFEST.json',
    'a.html',
  ]);
  const failures: [string, object][] = [
    ['none', { code: 'ENOENT', message: 'archive root does not exist' }],
    ['other.html', { code: 'ENOTDIR', message: 'archive root is not a directory' }],
    ['empty', { code: 'ENOENT', message: 'archive root is empty' }],
    ['../x', { message: 'invalid file name' }],
  ];
  for (const [folder, error] of failures) {
    await assert.rejects(buildProjectArchive(root, 'p1', folder), error);
  }
});

test('an archive can be made while files come and go', async () => {
  await put({ 'index.html': 'page' });
  let busy = true;
  // Makes and removes a file in a loop while archives are built, so that one can vanish between
  // being listed and being read.
  const churn = (async () => {
    for (let i = 0; busy; i++) {
      await put({ [`tmp/${i}`]: 'x' });
      await rm(join(root, 'p1', 'tmp'), { recursive: true });
    }
  })();
  try {
    for (let i = 0; i < 50; i++) {
      const files = await unzip((await buildProjectArchive(root, 'p1')).buffer);
      const listed = JSON.parse(files['DESIGN-MANIFEST.json'] ?? '').sourceFiles.all;
      // A file that vanished must be missing from the manifest as well. The two extra entries are
      // the manifest itself and the hand-off.
      assert.equal(listed.length, Object.keys(files).length - 2);
    }
  } finally {
    // The loop has to end before `afterEach` removes the root, or it would go on writing there.
    busy = false;
    await churn;
  }
});

test('one ineligible name refuses the whole choice', async () => {
  await put({ 'a/b.txt': 'b', '.git/config': 'x', 'a.html.artifact.json': '{}' });
  await symlink(join(root, 'p1', 'a'), join(root, 'p1', 'link'));
  const { buffer } = await buildBatchArchive(root, 'p1', ['a/b.txt']);
  assert.deepEqual(await unzip(buffer), { 'a/b.txt': 'b' });

  // Each name fails at a different check. `link/b.txt` would reach a real file, but only through a
  // link, and `a` exists but is a folder.
  const reasons = {
    '../x': 'invalid path: invalid file name',
    '.git/config': 'hidden segments are not eligible for archive',
    'a.html.artifact.json': 'artifact sidecars are not eligible for archive',
    'none/b.txt': 'segment not found: none',
    'link/b.txt': 'symlinks are not eligible for archive',
    a: 'not a regular file',
  };
  const names = Object.keys(reasons);
  // The eligible `a/b.txt` comes first and is not among the rejected, yet no archive is returned.
  // The refusals keep the order of the request.
  await assert.rejects(buildBatchArchive(root, 'p1', ['a/b.txt', ...names]), {
    code: 'BAD_REQUEST',
    message: `6 file(s) ineligible for archive: ${names.join(', ')}`,
    rejected: Object.entries(reasons).map(([name, reason]) => ({ name, reason })),
  });
  await assert.rejects(buildBatchArchive(root, 'p1', []), { code: 'ENOENT' });
});

test('the manifest tells a launcher, a landing page and the screens apart', () => {
  // Gives the entry file, then the role that the policy names for it, then the role of each screen
  // in the manifest's order.
  const describe = (...names: string[]) => {
    const { entryFile, screens, screenFilePolicy } = JSON.parse(buildDesignManifest(names, ''));
    const roles = screens.map(({ role }: { role: string }) => role);
    return [entryFile, screenFilePolicy.entryFileRole, ...roles];
  };
  // Three results are easy to miss. In the second case two pages give a single screen role. In the
  // third, `about/index.html` is the entry file ahead of the `index.html` at the top. In the last
  // there is no page at all, and `A.png` still becomes the entry file with one screen.
  const cases: [files: string[], expected: string[]][] = [
    [
      ['index.html', 'landing.html', 'home-screen.html', 'Editor.htm', 'z.html'],
      [
        'index.html',
        'launcher-overview',
        'product-screen',
        'os-widget-surface',
        'launcher-overview',
        'landing-page',
        'screen',
      ],
    ],
    [
      ['index.html', 'frames/phone.html'],
      ['index.html', 'primary-screen', 'screen'],
    ],
    [
      ['index.html', 'about/index.html'],
      ['about/index.html', 'launcher-overview', 'launcher-overview', 'launcher-overview'],
    ],
    [
      ['b.png', 'A.png'],
      ['A.png', 'primary-screen', 'screen'],
    ],
  ];
  for (const [files, expected] of cases) assert.deepEqual(describe(...files), expected);
});

test('the hand-off follows what was exported', () => {
  // The stylesheet and the script have lists of their own, so nothing is left for the assets, and
  // that list says `None`.
  const full = buildDesignHandoff(['index.html', 'frames/a.html', 'a.css', 'b.mjs'], 'Shop');
  assert.match(full, /^# Shop implementation handoff\n/);
  assert.match(full, /HTML screens detected: 2\n/);
  assert.match(full, /- Mobile compact: 360×800\n/);
  assert.match(
    full,
    /## Scripts\/components\n\n- `b\.mjs`\n\n## Assets and supporting files\n\n- None/,
  );
  assert.match(full, /Inspect the stylesheet/);
  // Without a stylesheet to inspect, the advice is to add responsive rules instead.
  assert.match(buildDesignHandoff(['a.png'], ''), /Add responsive rules in the target/);
});
