/*
 * Checks how folder locations follow from environment values, the workspace and the path of the
 * running program. Environment and home folder are passed in, so the outcome doesn't depend on the
 * account that runs the tests.
 */
import assert from 'node:assert/strict';
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { prepareFolders, resolveDataDir, resolveProcessResourcesPath } from './folders.ts';

const facts = {
  serverFolder: '/opt/vantrel/apps/daemon/src',
  execPath: '/usr/bin/node',
  workingFolder: '/tmp',
};

test('the data folder follows VX_DATA_DIR, from the home folder or the workspace', (t) => {
  const home = mkdtempSync(join(tmpdir(), 'vx-folders-'));
  t.after(() => rmSync(home, { recursive: true }));
  assert.equal(resolveDataDir('/ws', {}, home), '/ws/.vx');
  assert.equal(resolveDataDir('/ws', { VX_DATA_DIR: '~/studio' }, home), join(home, 'studio'));
  // The joined text is a literal `${HOME}/a`, which the code under test has to expand itself.
  assert.equal(resolveDataDir('/ws', { VX_DATA_DIR: '$' + '{HOME}/a' }, home), join(home, 'a'));
  // A relative value starts at the workspace, here `home`; the made-up home folder must play no
  // part.
  assert.equal(resolveDataDir(home, { VX_DATA_DIR: 'data' }, '/nowhere'), join(home, 'data'));
  // A plain file in place of a parent folder makes creation fail for every account, even one that
  // ignores permission bits.
  writeFileSync(join(home, 'file'), '');
  assert.throws(
    () => resolveDataDir(home, { VX_DATA_DIR: 'file/data' }, home),
    /^Error: VX_DATA_DIR ".*file\/data" is not writable: .* Current user: /,
  );
});

test('shipped folders come from the workspace or from a resource root inside it', () => {
  // With no VX_DATA_DIR the data folder is only computed, so these made-up paths aren't created.
  const inWorkspace = prepareFolders({ ...facts, env: {} });
  assert.equal(inWorkspace.FRAMES_DIR, '/opt/vantrel/assets/frames');
  assert.equal(inWorkspace.VX_BIN, '/opt/vantrel/apps/daemon/bin/vx.mjs');
  const env = { VX_RESOURCE_ROOT: '/opt/vantrel/resources' };
  assert.equal(prepareFolders({ ...facts, env }).FRAMES_DIR, '/opt/vantrel/resources/frames');
  assert.throws(
    () => prepareFolders({ ...facts, env: { VX_RESOURCE_ROOT: '/opt/other' } }),
    /VX_RESOURCE_ROOT must be under the workspace root or app resources path/,
  );
});

test('a packaged program finds its resources folder', () => {
  const found = (path: string) => resolveProcessResourcesPath(undefined, path, '/');
  assert.equal(found('/Apps/V.app/Contents/Resources/bin/node'), '/Apps/V.app/Contents/Resources');
  // The search ignores case, but the result keeps the spelling of the path.
  assert.equal(found('/opt/v/Resources/vantrel/bin/node'), '/opt/v/Resources');
  assert.equal(found('/usr/bin/node'), undefined);
});
