/*
 * Runs the file helpers against real files in a temporary folder that is removed after its test.
 * The write test follows one target through several writes, then a link to it; the lock test first
 * meets a fresh lock and then a stale one at the same path.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, stat, symlink, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import {
  isInside,
  LockHeldError,
  withLockFile,
  writeFileAtomically,
  writeJsonAtomically,
} from './files.ts';

async function temporaryFolder(t: { after(task: () => Promise<void>): void }): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'vx-files-'));
  t.after(() => rm(folder, { recursive: true, force: true }));
  return folder;
}

test('an atomic write keeps the mode, replaces a link itself and leaves no temporary file', async (t) => {
  const folder = await temporaryFolder(t);
  const secret = join(folder, 'secret.json');
  await writeJsonAtomically(secret, { a: 1 }, { mode: 0o600 });
  // Without a mode, the write takes over 0o600 from the file it replaces.
  await writeJsonAtomically(secret, { a: 2 });
  assert.equal(await readFile(secret, 'utf8'), '{\n  "a": 2\n}\n');
  if (process.platform !== 'win32') assert.equal((await stat(secret)).mode & 0o777, 0o600);

  const linked = join(folder, 'link.txt');
  await symlink(secret, linked);
  await writeFileAtomically(linked, 'new', { finalNewline: true });
  assert.equal(await readFile(linked, 'utf8'), 'new\n');
  assert.match(await readFile(secret, 'utf8'), /"a": 2/);

  // A file cannot be renamed onto a folder, so the last step rejects and the target stays as it
  // was.
  await assert.rejects(writeFileAtomically(folder, 'a folder cannot be replaced'));
  assert.deepEqual((await readdir(folder)).sort(), ['link.txt', 'secret.json']);
});

test('isInside compares whole names', () => {
  // Relative to `/a/b`, the second path is `..c`, a plain name, while `/a/bc` gives `../bc` and so
  // lies outside.
  const cases: [string, string, boolean][] = [
    ['/a/b', '/a/b', true],
    ['/a/b', '/a/b/..c', true],
    ['/a/b', '/a/b/../c', false],
    ['/a/b', '/a/bc', false],
    ['/a/b', '/a', false],
    ['/', '/a', true],
  ];
  for (const [folder, path, expected] of cases) {
    assert.equal(isInside(folder, path), expected, `${path} in ${folder}`);
  }
});

test('a held lock refuses; a stale one is taken over once', async (t) => {
  const lock = join(await temporaryFolder(t), '.lock');
  await withLockFile(lock, {}, async () => {
    await assert.rejects(
      withLockFile(lock, { staleAfterMs: 60_000 }, () => {}),
      LockHeldError,
    );
  });

  await writeFile(lock, '');
  // Times are in seconds since 1970, so the lock is decades old.
  await utimes(lock, 1, 1);
  // The winner holds the lock for 50 ms, so that the others meet it held; with an instant task,
  // later ones could succeed in turn.
  const holders = await Promise.allSettled(
    Array.from({ length: 8 }, () =>
      withLockFile(lock, { staleAfterMs: 1000 }, () => new Promise((done) => setTimeout(done, 50))),
    ),
  );
  assert.equal(holders.filter((each) => each.status === 'fulfilled').length, 1);
  await assert.rejects(stat(lock));
});
