/*
 * Checks which images folder Codex is offered and which paths are turned down, the latter on a
 * real temporary tree with symlinks, since the outcome depends on where a path leads.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, realpath, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { resolveCodexGeneratedImagesDir, validateCodexGeneratedImagesDir } from './codex-images.ts';

test('Codex gets the images folder of its home for an image project that it can draw', () => {
  const metadata = { kind: 'image', imageModel: 'gpt-image-2' };
  const folderFor = (agentId: string, model: object, codexHome?: string) =>
    resolveCodexGeneratedImagesDir(
      agentId,
      { ...metadata, ...model },
      { CODEX_HOME: codexHome },
      '/home/ada',
    );
  // A blank CODEX_HOME counts as unset and falls back to .codex in the home folder, while '~'
  // stands for that home.
  assert.equal(folderFor('codex', {}, ' '), '/home/ada/.codex/generated_images');
  assert.equal(folderFor('codex', {}, '~/cx'), '/home/ada/cx/generated_images');
  assert.equal(folderFor('codex', { imageModel: 'flux-pro' }), undefined);
  assert.equal(folderFor('claude', {}), undefined);
});

test('Codex never gets to write into reference folders, whatever leads there', async (t) => {
  // Keeps the expected warnings out of the output and records them, as a refusal's reason appears
  // only there.
  const warnings = t.mock.method(console, 'warn', () => {}).mock;
  // The temporary folder may itself lie behind a symlink, so its real path is taken before paths
  // are compared.
  const root = await realpath(await mkdtemp(join(tmpdir(), 'vx-codex-images-')));
  t.after(() => rm(root, { recursive: true, force: true }));
  const reference = join(root, 'reference');
  await mkdir(reference);
  await writeFile(join(root, 'file'), '');
  await symlink(reference, join(root, 'link'));
  const grant = (path: string) =>
    validateCodexGeneratedImagesDir(join(root, path), { protectedDirs: [reference] });

  assert.equal(grant('codex/images'), join(root, 'codex/images'));
  // '..codex' is an ordinary name that merely starts with two dots, not a step to the parent.
  assert.equal(grant('..codex/images'), join(root, '..codex/images'));
  const refusals: [string, RegExp][] = [
    ['reference/images', /is inside protected root/],
    ['reference/..images', /is inside protected root/],
    ['link', /link is a symlink$/],
    ['link/images', /resolves inside protected root/],
    ['file', /is not a directory$/],
    ['file/images', /mkdir failed: ENOTDIR/],
  ];
  for (const [path, reason] of refusals) {
    assert.equal(grant(path), undefined, path);
    assert.match(String(warnings.calls.at(-1)?.arguments[0]), reason);
  }
});
