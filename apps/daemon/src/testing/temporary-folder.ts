import { mkdir, mkdtemp, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import type { TestContext } from 'node:test';

/** A new folder holding the files, by their relative paths, until the test is over. */
export async function temporaryFolder(
  test: TestContext,
  files: Readonly<Record<string, string>> = {},
): Promise<string> {
  const root = await realpath(await mkdtemp(join(tmpdir(), 'vx-files-')));
  test.after(() => rm(root, { recursive: true, force: true }));
  for (const [path, text] of Object.entries(files)) {
    await mkdir(dirname(join(root, path)), { recursive: true });
    await writeFile(join(root, path), text);
  }
  return root;
}
