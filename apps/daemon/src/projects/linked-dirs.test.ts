/*
 * Tests the folder check against real folders and links, then the system-folder rule on bare paths
 * that need not exist.
 */
import assert from 'node:assert/strict';
import { symlink } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporaryFolder } from '../testing/temporary-folder.ts';
import { isBlocked, validateLinkedDirs } from './linked-dirs.ts';

test('linked folders are real folders outside the system, each given once', async (t) => {
  const root = await temporaryFolder(t, { 'code/a.ts': '', 'code-2/a.ts': '' });
  const code = join(root, 'code');
  const link = join(root, 'link');
  await symlink(code, link);
  await symlink('/etc', join(root, 'system'));
  // Three entries give two folders, because the link and its target share one real path.
  assert.deepEqual(validateLinkedDirs([link, code, `${root}/code-2/../code-2`]), {
    dirs: [code, join(root, 'code-2')],
  });
  // Each value passes the checks before the one that refuses it, and one bad entry refuses the
  // whole list.
  const refusals: [unknown, string][] = [
    ['/tmp', 'linkedDirs must be an array'],
    [[code, ' '], 'each linked dir must be a non-empty string'],
    [['code'], 'linked dir must be an absolute path: code'],
    [[`${root}/gone`], `directory does not exist or is not accessible: ${root}/gone`],
    [[`${code}/a.ts`], `not a directory: ${code}/a.ts`],
    [[`${root}/system`], `system directory not allowed: ${root}/system`],
  ];
  for (const [value, error] of refusals) assert.deepEqual(validateLinkedDirs(value), { error });
});

test('system folders are blocked with what lies in and above them', () => {
  for (const path of ['/', 'C:\\', '/etc', '/proc/self']) assert.ok(isBlocked(path), path);
  // A shared beginning is not enough: the match needs a separator after "/etc".
  for (const path of ['/etcetera', '/home/me/etc']) assert.ok(!isBlocked(path), path);
});
