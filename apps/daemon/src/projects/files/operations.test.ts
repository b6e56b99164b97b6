/*
 * Exercises writing, reading, renaming, deleting, listing and searching project files on a real
 * file system. Each test gets a new temporary root with an empty project `p1`, removed afterwards,
 * so no files carry over. Files whose names the write operation would clean are put in place
 * directly through `node:fs`. The tests rely on symbolic links and mode bits being available.
 */
import assert from 'node:assert/strict';
import {
  chmod,
  mkdir,
  mkdtemp,
  readFile,
  rm,
  stat,
  symlink,
  utimes,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { detectEntryFile, listFiles } from './listing.ts';
import {
  deleteProjectFile,
  readProjectFile,
  renameProjectFile,
  resolveProjectFilePath,
  writeProjectFile,
} from './operations.ts';
import { matchesPattern, searchProjectFiles } from './search.ts';

/**
 * The three fields that validation demands, plus a title to recognise the manifest by. The entry
 * is filled in from the file name.
 */
const MANIFEST = { kind: 'html', renderer: 'html', exports: ['html'], title: 'Hero' };

let root: string;
let folder: string;
beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'vx-files-'));
  folder = join(root, 'p1');
  await mkdir(folder);
});
afterEach(() => rm(root, { recursive: true, force: true }));

const write = (name: string, body = 'x', options = {}) =>
  writeProjectFile(root, 'p1', name, Buffer.from(body), options);
/**
 * Sorted by name, because the listing's own order depends on the times of writing.
 */
const names = async (options = {}) =>
  (await listFiles(root, 'p1', options)).map((file) => file.name).sort();

test('a listing shows the authored files, newest first', async () => {
  await write('pages/a.html', 'x', { artifactManifest: MANIFEST });
  await write('dist/b.txt');
  await mkdir(join(folder, '.hidden'));
  // Written directly, as the write operation would turn `.hidden` into `_hidden`.
  await writeFile(join(folder, '.hidden', 'c.txt'), 'x');
  await symlink(join(folder, 'dist'), join(folder, 'link'));
  // Takes seconds where the listing reports milliseconds, so 1000 appears as 1_000_000 below. It
  // also makes this file surely the older one.
  await utimes(join(folder, 'dist/b.txt'), 1000, 1000);

  const [newest, oldest, ...others] = await listFiles(root, 'p1');
  // Holds only if the hidden file, the link and the manifest file beside `a.html` are all left
  // out.
  assert.equal(others.length, 0);
  assert.equal(newest?.artifactManifest?.title, 'Hero');
  assert.deepEqual(oldest, {
    name: 'dist/b.txt',
    path: 'dist/b.txt',
    type: 'file',
    size: 1,
    mtime: 1_000_000,
    kind: 'text',
    mime: 'text/plain; charset=utf-8',
    artifactManifest: null,
  });
  // The bound is exclusive: `dist/b.txt` has exactly this time and is not listed.
  assert.deepEqual(await names({ since: 1_000_000 }), ['pages/a.html']);
  // The same folder given as a `baseDir` is listed without its `dist`.
  assert.deepEqual(await names({ metadata: { baseDir: folder } }), ['pages/a.html']);
  assert.deepEqual(await listFiles(root, 'never-written'), []);
});

test('files that come and go do not fail a listing', async () => {
  await write('stays.html');
  let busy = true;
  // Interleaves with the listings at each await, so that a file can vanish between being found and
  // being examined.
  const churn = (async () => {
    for (let i = 0; busy; i++) {
      await writeFile(join(folder, `${i}.tmp`), 'x');
      await rm(join(folder, `${i}.tmp`));
    }
  })();
  try {
    for (let i = 0; i < 200; i++) assert.ok((await names()).includes('stays.html'));
  } finally {
    // Without this the loop would not end, and without the wait it could still write while the
    // folder is being removed.
    busy = false;
    await churn;
  }
});

test('reading gives the content and refuses what is not a file', async () => {
  await write('a/b.md', 'héllo');
  const file = await readProjectFile(root, 'p1', 'a\\b.md');
  assert.equal(file.buffer.toString(), 'héllo');
  assert.equal(file.name, 'a/b.md');
  assert.equal(file.artifactKind, 'markdown-document');
  await assert.rejects(readProjectFile(root, 'p1', 'none.md'), { code: 'ENOENT' });
  await assert.rejects(readProjectFile(root, 'unknown', 'none.md'), { code: 'ENOENT' });
  await assert.rejects(resolveProjectFilePath(root, 'p1', 'a'), { code: 'EISDIR' });
});

test('a dangling link does not let a write create its target', async () => {
  const outside = join(root, 'outside.txt');
  await symlink(outside, join(folder, 'out.txt'));
  await assert.rejects(write('out.txt'), { code: 'EPATHESCAPE' });
  // Proves that the refusal came before anything was created behind the link.
  await assert.rejects(stat(outside), { code: 'ENOENT' });
});

test('saving an opened file writes to that file, a new one gets a clean name', async () => {
  await writeFile(join(folder, 'My Report.html'), 'old');
  assert.equal((await write('My Report.html', 'new')).name, 'My Report.html');
  assert.equal(await readFile(join(folder, 'My Report.html'), 'utf8'), 'new');
  assert.equal((await write('My Plan.html')).name, 'My-Plan.html');
  // Unlike the report above, an existing file with a leading dot is not written to; the content
  // goes to the cleaned name.
  await writeFile(join(folder, '.env'), 'SECRET');
  assert.equal((await write('.env')).name, '_env');
});

test('replacing a file keeps its mode and leaves nothing beside it', async () => {
  await write('run.sh', 'old');
  // A mode that new files do not usually get, so a replacement that lost it would show.
  await chmod(join(folder, 'run.sh'), 0o750);
  await write('run.sh', 'new');
  assert.equal((await stat(join(folder, 'run.sh'))).mode & 0o777, 0o750);
  assert.deepEqual(await names(), ['run.sh']);
});

test('of two writes that must not overwrite, one succeeds', async () => {
  // Both writes start before either ends, so both may find the name free. The exclusive open then
  // lets one through and gives the other the same message as the earlier check.
  const results = await Promise.allSettled(
    ['one', 'two'].map((body) => write('a.txt', body, { overwrite: false })),
  );
  const refused = results.filter((result) => result.status === 'rejected');
  assert.deepEqual(
    refused.map(({ reason }) => reason.message),
    ['file already exists'],
  );
});

test('a rename takes the manifest along and overwrites nothing', async () => {
  // Any string passes as `createdAt`, so this one shows later that the old record moved along and
  // no new time was stamped.
  await write('a.html', 'A', { artifactManifest: { ...MANIFEST, createdAt: 'then' } });
  await write('taken.html', 'T');
  await assert.rejects(renameProjectFile(root, 'p1', 'a.html', 'taken.html'), {
    code: 'EEXIST',
    message: 'target file already exists',
  });
  await assert.rejects(renameProjectFile(root, 'p1', 'none.html', 'b.html'), { code: 'ENOENT' });

  const { file, newName } = await renameProjectFile(root, 'p1', 'a.html', 'sub/my b.html');
  assert.equal(newName, 'sub/my-b.html');
  assert.equal(file.artifactManifest?.entry, newName);
  assert.equal(file.artifactManifest?.createdAt, 'then');
  assert.deepEqual(await names(), ['sub/my-b.html', 'taken.html']);
  // Asks the disk, because a listing would not show a manifest left behind.
  await assert.rejects(stat(join(folder, 'a.html.artifact.json')), { code: 'ENOENT' });
});

test('a rename cleans only the new name', async () => {
  await writeFile(join(folder, 'My Report.html'), 'x');
  // The old name is taken as given and the new one is cleaned, so equal arguments still make a
  // real rename.
  await renameProjectFile(root, 'p1', 'My Report.html', 'My Report.html');
  assert.deepEqual(await names(), ['My-Report.html']);
});

test('a name that nearly fills its limit can be changed', async () => {
  // With `.artifact.json` added the 215 characters become 229, close to the 255 that common file
  // systems allow, which leaves little room for temporary names.
  const name = `${'n'.repeat(210)}.html`;
  await write(name, 'x', { artifactManifest: MANIFEST });
  const { file } = await renameProjectFile(root, 'p1', name, 'short.html');
  assert.equal(file.artifactManifest?.title, 'Hero');
  assert.deepEqual(await names(), ['short.html']);
});

test('a deleted file leaves no manifest that describes or blocks its successor', async () => {
  await write('hero.html', 'x', { artifactManifest: MANIFEST });
  await write('draft.html', 'x', { artifactManifest: { ...MANIFEST, title: 'Draft' } });
  await deleteProjectFile(root, 'p1', 'hero.html');
  // Moves a second manifest to the name that the deleted one had, so a leftover would block it or
  // show `Hero`.
  const { file } = await renameProjectFile(root, 'p1', 'draft.html', 'hero.html');
  assert.equal(file.artifactManifest?.title, 'Draft');
  await assert.rejects(deleteProjectFile(root, 'p1', 'draft.html'), { code: 'ENOENT' });
});

test('search takes the query literally and honours its limits', async () => {
  await write('index.html', `first\nA.B here\nacb\n${'a.b'.padEnd(300, '-')}`);
  await write('pages/a.html', 'a.b');
  await write('data.yaml', 'a.b');
  const matches = await searchProjectFiles(root, 'p1', 'a.b', { pattern: 'index*' });
  assert.deepEqual(
    matches.map(({ line, snippet }) => [line, snippet.length]),
    [
      [2, 8],
      [4, 221],
    ],
  );
  // Two lines of `index.html` and one of `pages/a.html`; the yaml file is not searched. A limit of
  // 0 does not empty the result.
  assert.equal((await searchProjectFiles(root, 'p1', 'a.b', { max: 0 })).length, 3);
  assert.equal((await searchProjectFiles(root, 'p1', 'a.b', { max: 1 })).length, 1);
});

test('a search pattern matches whole names, in linear time', () => {
  assert.ok(matchesPattern('pages/a.html', '*.html'));
  // The first `bc` is not at the end, so the matcher must reach the last one.
  assert.ok(matchesPattern('abcbc', 'a*bc'));
  // Start and end of the pattern may not share the one `b`.
  assert.ok(!matchesPattern('aba', 'ab*ba'));
  assert.ok(!matchesPattern('index.html5', '*.html'));
  // No `b` ends the text, so a matcher that backtracks would try a vast number of ways to place
  // 2000 stars.
  assert.ok(!matchesPattern('a'.repeat(5000), `${'*a'.repeat(2000)}*b`));
});

test('the entry page of a folder', async () => {
  await writeFile(join(folder, 'Start.HTM'), '');
  await mkdir(join(folder, 'sub'));
  await writeFile(join(folder, 'sub/index.html'), '');
  assert.equal(await detectEntryFile(folder), 'Start.HTM');
  await writeFile(join(folder, 'index.html'), '');
  // The exact name wins over another page, and `sub/index.html` was not considered before.
  assert.equal(await detectEntryFile(folder), 'index.html');
  assert.equal(await detectEntryFile(join(folder, 'none')), null);
});
