/*
 * Checks that entering a scratch folder sweeps old leftovers while spared folders and running
 * tasks survive.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, utimes } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporaryFolder } from '../../testing/temporary-folder.ts';
import { inScratchFolder } from './scratch-folder.ts';

test('what a killed process left behind goes, the work of others stays', async (t) => {
  const root = await temporaryFolder(t, { 'skills/keep.txt': '' });
  const dayAgo = Date.now() / 1000 - 86_400;
  const abandoned = join(root, '.vx-unfinished-old');
  await mkdir(join(abandoned, 'half'), { recursive: true });
  // Set after `half` is made, since adding an entry renews the folder's modification time.
  await utimes(abandoned, dayAgo, dayAgo);
  // Just as old, but without the prefix, so age alone must not remove it.
  await utimes(join(root, 'skills'), dayAgo, dayAgo);
  await inScratchFolder(root, () =>
    inScratchFolder(root, async () => {
      // `skills` and both scratch folders: the inner call's sweep spares the outer one, which is
      // fresh.
      assert.equal((await readdir(root)).length, 3);
    }),
  );
  assert.deepEqual(await readdir(root), ['skills']);
});
