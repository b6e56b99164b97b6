/*
 * Checks how home settings are resolved, how version folders are ordered, and which folders end up
 * in the toolchain search list. The last test builds a temporary home with real folders and a
 * link, since the lookup reads the disk, and removes it afterwards.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, symlink } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { resolveUserScopedHome } from './home.ts';
import { sortVersionedDirEntries, wellKnownUserToolchainBins } from './toolchains.ts';

test('a home setting is absolute or lies under the home folder', () => {
  const cases = {
    '~': '/h',
    ' ~/x ': '/h/x',
    '~\\x': '/h/x',
    ' /a ': '/a',
    'a/b': null,
    '~bob/x': null,
    ' ': null,
  };
  for (const [raw, path] of Object.entries(cases)) {
    assert.equal(resolveUserScopedHome(raw, '/h'), path, raw);
  }
});

test('versions come newest first, other names after them', () => {
  // Parts compare as numbers, so 18.10.0 comes before v18.2.0; 1.2.3 and v1.2.3 are equal as
  // versions, so their names decide.
  const names = ['v18.2.0', '20.1.0', 'system', '18.10.0', 'alias', 'v1.2.3', '1.2.3'];
  assert.deepEqual(
    sortVersionedDirEntries(names.map((name) => ({ name }))).map(({ name }) => name),
    ['20.1.0', '18.10.0', 'v18.2.0', '1.2.3', 'v1.2.3', 'alias', 'system'],
  );
});

test('installed versions count when they are folders with a bin folder', async (t) => {
  const home = await mkdtemp(join(tmpdir(), 'vx-home-'));
  t.after(() => rm(home, { recursive: true }));
  const versions = join(home, '.nvm/versions/node');
  await mkdir(join(versions, 'v18.0.0/bin'), { recursive: true });
  await mkdir(join(versions, 'v20.0.0/bin'), { recursive: true });
  // Without a bin folder inside, this version must not be listed.
  await mkdir(join(versions, 'v22.0.0'));
  // The link leads to a version that has a bin folder, but a directory entry for a link is not a
  // folder, so v24.0.0 stays out too.
  await symlink(join(versions, 'v18.0.0'), join(versions, 'v24.0.0'));

  const bins = wellKnownUserToolchainBins({
    home,
    includeSystemBins: false,
    env: { VP_HOME: '~/vp', NPM_CONFIG_PREFIX: '', npm_config_prefix: '/ignored' },
  });
  assert.deepEqual(bins.slice(0, 2), [join(home, 'vp/bin'), join(home, '.local/bin')]);
  assert.deepEqual(bins.slice(-3), [
    join(home, '.npm-packages/bin'),
    join(versions, 'v20.0.0/bin'),
    join(versions, 'v18.0.0/bin'),
  ]);
});
