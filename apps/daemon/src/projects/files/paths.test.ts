/*
 * Pins down the rules for project paths, written names and ids, and how far links are followed,
 * along with byte ranges, multipart names, kinds and media types. The name rules are tables of
 * input and expected result, to which a new case can simply be added. The tests that touch the
 * disk share one temporary root, made once for them all, so each has to use folder names of its
 * own.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { parseByteRange } from './byte-range.ts';
import { isTextualMime, kindFor, mimeFor } from './mime.ts';
import {
  decodeMultipartFilename,
  ensureProject,
  isSafeId,
  removeProjectDir,
  resolveSafeReal,
  sanitizePath,
  validateProjectPath,
} from './paths.ts';

let root: string;
before(async () => {
  // The temporary folder may itself lie behind a link, as on macOS. The resolved paths compared
  // below are real ones, so the root must be too.
  root = await realpath(await mkdtemp(join(tmpdir(), 'vx-paths-')));
});
after(() => rm(root, { recursive: true, force: true }));

test('a project path is normalised or refused', () => {
  assert.equal(validateProjectPath('a//b\\c/'), 'a/b/c');
  for (const path of ['../x', 'a/../b', './x', '/x', 'C:x', 'c:/x', 'a\0b', '  ', '/', 7]) {
    assert.throws(() => validateProjectPath(path), { message: 'invalid file name' }, String(path));
  }
  // The reserved name is refused at any depth and in any letter case.
  for (const path of ['.live-artifacts/x', 'a/.Live-Artifacts']) {
    assert.throws(() => validateProjectPath(path), { message: 'reserved project path' });
  }
});

test('written names are cleaned segment by segment', () => {
  // The rocket takes two UTF-16 units but gives one underscore. The accent in the last case is a
  // separate combining character, which is replaced and not merged with its letter.
  const cases = {
    'My Report (final).html': 'My-Report-_final_.html',
    '.env': '_env',
    'a/.cache/b.txt': 'a/_cache/b.txt',
    'Übersicht 日本.md': 'Übersicht-日本.md',
    '🚀.png': '_.png',
    'e\u0301.txt': 'e_.txt',
  };
  for (const [raw, cleaned] of Object.entries(cases)) assert.equal(sanitizePath(raw), cleaned);
});

test('ids that could name another folder are unsafe', () => {
  // The longest accepted id has 128 characters. Two dots are refused only when they are the whole
  // id.
  for (const id of ['a..b', 'A-1_x', 'x'.repeat(128)]) assert.ok(isSafeId(id), id);
  for (const id of ['', '.', '..', 'a/b', 'a\\b', 'é', 'a\n', 'x'.repeat(129), null]) {
    assert.ok(!isSafeId(id), String(id));
  }
});

test('no link leads out of the project, whether its target exists or not', async () => {
  const outside = join(root, 'outside');
  const folder = join(root, 'inside');
  await mkdir(outside);
  await mkdir(join(folder, 'real'), { recursive: true });
  await writeFile(join(outside, 'secret.txt'), 'x');
  await symlink(join(outside, 'secret.txt'), join(folder, 'file'));
  await symlink(outside, join(folder, 'folder'));
  await symlink(join(outside, 'not-yet.txt'), join(folder, 'dangling'));
  await symlink(join(folder, 'real'), join(folder, 'alias'));

  // `folder/new.txt` does not exist, so it has to be judged by the linked folder above it, and
  // `dangling` by where the link points.
  for (const name of ['file', 'folder/new.txt', 'folder/a/b.txt', 'dangling', 'dangling/x.txt']) {
    await assert.rejects(resolveSafeReal(folder, name), { code: 'EPATHESCAPE' }, name);
  }
  // A link that stays inside is followed, and the parts that do not exist yet are added to the
  // real folder.
  assert.equal(await resolveSafeReal(folder, 'alias/a/b.txt'), join(folder, 'real', 'a', 'b.txt'));
});

test('a linked folder is neither created nor removed', async () => {
  const linked = join(root, 'users-own');
  // The trailing slash is gone from the path that `ensureProject` returns below.
  const metadata = { baseDir: `${linked}/` };
  await assert.rejects(ensureProject(root, 'p1', metadata), { code: 'ENOENT' });
  await assert.rejects(realpath(linked), { code: 'ENOENT' });
  await mkdir(linked);
  assert.equal(await ensureProject(root, 'p1', metadata), linked);
  // Without a `baseDir` the project's own folder is created under the root, and that one may be
  // removed.
  await ensureProject(root, 'p1');
  await removeProjectDir(root, 'p1');
  await assert.rejects(realpath(join(root, 'p1')), { code: 'ENOENT' });
  await assert.rejects(removeProjectDir(root, '..'), { message: 'invalid project id' });
});

test('byte ranges', () => {
  // The size is 1000, so the last byte is 999: a later end is cut to it, and a suffix of 5000
  // starts at 0. Null means that the header yields no range, as with two ranges or another unit,
  // and differs from `unsatisfiable`.
  const cases: [string | undefined, ReturnType<typeof parseByteRange>][] = [
    ['bytes=0-99', { start: 0, end: 99 }],
    ['bytes=900-', { start: 900, end: 999 }],
    ['bytes=-100', { start: 900, end: 999 }],
    ['bytes=-5000', { start: 0, end: 999 }],
    ['bytes=0-5000', { start: 0, end: 999 }],
    ['bytes=1000-', 'unsatisfiable'],
    ['bytes=-0', 'unsatisfiable'],
    ['bytes=-', 'unsatisfiable'],
    ['bytes=5-2', null],
    ['bytes=1.5-3', null],
    ['bytes=0-5,10-20', null],
    ['items=0-5', null],
    [undefined, null],
  ];
  for (const [header, range] of cases)
    assert.deepEqual(parseByteRange(header, 1000), range, header);
});

test('multipart names are mended only when they are UTF-8 read as Latin-1', () => {
  // Imitates the damage: each UTF-8 byte is read as one character.
  const mangled = Buffer.from('Größe – 1.png').toString('latin1');
  assert.equal(decodeMultipartFilename(mangled), 'Größe – 1.png');
  // The lone `\xe9` is not valid UTF-8, and the Japanese characters do not fit in one byte, so
  // neither can be such a misreading.
  for (const name of ['caf\xe9.png', '日本.png', 'plain.png', '']) {
    assert.equal(decodeMultipartFilename(name), name);
  }
});

test('kinds and media types', () => {
  const cases = {
    'sketch-1.png': 'sketch',
    'assets/sketch-1.png': 'image',
    'logo.SVG': 'sketch',
    'x.sketch.json': 'sketch',
    'x.Sketch.JSON': 'code',
    'App.jsx': 'binary',
    '.html': 'binary',
  };
  for (const [name, kind] of Object.entries(cases)) assert.equal(kindFor(name), kind, name);
  assert.equal(mimeFor('App.jsx'), 'text/javascript; charset=utf-8');
  assert.ok(isTextualMime('image/svg+xml') && isTextualMime(mimeFor('a.json')));
  assert.ok(!isTextualMime(mimeFor('a.yaml')) && !isTextualMime(mimeFor('a.pdf')));
});
