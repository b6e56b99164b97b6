/*
 * Checks how a skill is staged into a project, using real files in a temporary folder. The first
 * test takes one project through several states, each building on what the step before left on
 * disk, so its steps can't be reordered. The second goes through the refusals and checks that they
 * leave nothing behind.
 */
import assert from 'node:assert/strict';
import { lstat, readdir, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { temporaryFolder } from '../../testing/temporary-folder.ts';
import { stageActiveSkill } from './stage-skill.ts';

test('a staged skill is a whole copy of its own, renewed each time', async (t) => {
  const root = await temporaryFolder(t, {
    'skill/SKILL.md': 'x',
    'skill/assets/old.css': '',
    'skill/.git/HEAD': '',
    'shared.css': 'shared',
    'linked-before/keep.txt': 'keep',
    'project/index.html': '',
  });
  const skill = join(root, 'skill');
  const project = join(root, 'project');
  // One link leads from the skill to a file outside it, the other stands where the staging folder
  // belongs.
  await symlink(join(root, 'shared.css'), join(skill, 'assets/shared.css'));
  await symlink(join(root, 'linked-before'), join(project, '.vx-skills'));
  const log: string[] = [];
  const stage = () => stageActiveSkill(project, 'deck', skill, (line) => log.push(line));

  const stagedPath = join(project, '.vx-skills/deck');
  assert.deepEqual(await stage(), { staged: true, stagedPath });
  assert.match(log.join(), /replacing legacy symlink/);
  // Only the link may go: the folder it led to keeps its file and gains no staged skill.
  assert.deepEqual(await readdir(join(root, 'linked-before')), ['keep.txt']);
  assert.deepEqual(await readdir(stagedPath), ['SKILL.md', 'assets']);
  assert.ok((await lstat(join(stagedPath, 'assets/shared.css'))).isFile());

  await rm(join(skill, 'assets/old.css'));
  // The staged place may have become a link to the skill itself.
  await rm(stagedPath, { recursive: true });
  await symlink(skill, stagedPath);
  // Both runs want the same staging folder and have to take turns. The missing old.css then shows
  // that the earlier copy was replaced and not merged.
  await Promise.all([stage(), stage()]);
  assert.deepEqual(await readdir(join(stagedPath, 'assets')), ['shared.css']);
  // The link had to be removed without following it, or the skill itself would have been emptied.
  assert.equal(await readFile(join(skill, 'SKILL.md'), 'utf8'), 'x');
  // The scratch folder used for copying is gone as well.
  assert.deepEqual(await readdir(join(project, '.vx-skills')), ['deck']);

  // The staging folder lies inside the copied folder here, so the copy must not descend into
  // itself.
  const inItself = await stageActiveSkill(skill, 'deck', skill);
  assert.ok(inItself.staged);
});

test('what stands in the way of staging is told, not thrown', async (t) => {
  const root = await temporaryFolder(t, { 'skill/SKILL.md': '', 'taken/.vx-skills': '' });
  const skill = join(root, 'skill');
  const refusals: [string | undefined, string, string, RegExp][] = [
    [undefined, 'deck', skill, /^no project cwd$/],
    [root, '..', skill, /^unsafe folder name "\.\."$/],
    [root, 'a/b', skill, /^unsafe folder name/],
    [root, 'deck', join(root, 'gone'), /^source missing: ENOENT/],
    [root, 'deck', join(skill, 'SKILL.md'), /^source is not a directory$/],
    [join(root, 'taken'), 'deck', skill, /^alias root taken by a non-directory entry$/],
  ];
  for (const [cwd, folder, source, reason] of refusals) {
    const result = await stageActiveSkill(cwd, folder, source);
    assert.match(result.staged ? 'staged' : result.reason, reason);
  }
  // No staging folder has appeared, because names and source are checked before anything is
  // created.
  assert.deepEqual(await readdir(root), ['skill', 'taken']);
  await writeFile(join(root, 'taken/.vx-skills'), 'still a file');
});
