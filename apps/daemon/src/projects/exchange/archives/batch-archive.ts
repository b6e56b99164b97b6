/*
 * Packs chosen project files into one ZIP, or refuses the whole choice with a reason for each file
 * that may not go in. Names are checked one after another, and each is added at once as long as
 * nothing has been refused. After the first refusal the loop only gathers further reasons, and the
 * unfinished archive is dropped.
 */
import type { Stats } from 'node:fs';
import { lstat } from 'node:fs/promises';
import { join, relative, sep } from 'node:path';
import type { ProjectMetadata } from '@vantrel/contracts/projects';
import { failureMessage } from '@vantrel/platform/failure-text';
import { unlessMissing } from '@vantrel/platform/files';
import { ARTIFACT_MANIFEST_SUFFIX } from '../../files/manifest-files.ts';
import { codedError, resolveProjectDir, resolveSafe } from '../../files/paths.ts';
import { createArchive } from './archive-writer.ts';
import type { ProjectArchive } from './project-archive.ts';

export type RejectedFile = { name: string; reason: string };

/** Some of the files asked for may not be archived, so none are. */
export class BatchArchiveError extends Error {
  readonly code = 'BAD_REQUEST';
  readonly rejected: readonly RejectedFile[];

  constructor(rejected: readonly RejectedFile[]) {
    const names = rejected.map(({ name }) => name).join(', ');
    super(`${rejected.length} file(s) ineligible for archive: ${names}`);
    this.name = 'BatchArchiveError';
    this.rejected = rejected;
  }
}

/** Zips the project files named, each under its name exactly as given. */
export async function buildBatchArchive(
  projectsRoot: string,
  projectId: string,
  names: readonly string[],
  metadata?: ProjectMetadata | null,
): Promise<ProjectArchive> {
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  // An empty choice is an error, not an empty ZIP.
  if (names.length === 0) throw codedError('ENOENT', 'no files could be packed');
  const archive = await createArchive();
  const rejected: RejectedFile[] = [];
  // The set drops repeated names, which would otherwise become duplicate entries, and keeps the
  // order of the request for the refusals.
  for (const name of new Set(names)) {
    const file = await findEligibleFile(folder, name);
    if ('reason' in file) {
      rejected.push({ name, reason: file.reason });
    } else if (rejected.length === 0 && !(await archive.addFile(file.path, name, file.mtime))) {
      // The file passed the check but was gone when it was to be opened.
      rejected.push({ name, reason: 'file not found' });
    }
  }
  if (rejected.length > 0) throw new BatchArchiveError(rejected);
  return { buffer: await archive.finish(), baseName: '' };
}

async function findEligibleFile(
  folder: string,
  name: string,
): Promise<{ path: string; mtime: number } | { reason: string }> {
  let path: string;
  try {
    // What is thrown here becomes a reason like the others, so one bad name doesn't end the check
    // of the rest.
    path = resolveSafe(folder, name);
  } catch (error) {
    return { reason: `invalid path: ${failureMessage(error)}` };
  }
  // The segments come from the resolved path, so the checks below judge the same path that is
  // opened later.
  const segments = relative(folder, path).split(sep);
  if (segments.some((segment) => segment.startsWith('.'))) {
    return { reason: 'hidden segments are not eligible for archive' };
  }
  if (path.endsWith(ARTIFACT_MANIFEST_SUFFIX)) {
    return { reason: 'artifact sidecars are not eligible for archive' };
  }
  let found: Stats | undefined;
  // Looks at each level from the project folder down with `lstat`, which doesn't follow links.
  // Checking the last level alone would miss a linked folder on the way: `link/b.txt` is refused
  // at `link`, while `a/b.txt` is looked at as `a` and then as `a/b.txt`.
  for (const [index, segment] of segments.entries()) {
    found = await unlessMissing(lstat(join(folder, ...segments.slice(0, index + 1))));
    if (!found) return { reason: `segment not found: ${segment}` };
    if (found.isSymbolicLink()) return { reason: 'symlinks are not eligible for archive' };
  }
  // `found` now describes the last segment. A folder gets through the loop and is turned down
  // here.
  return found?.isFile() ? { path, mtime: found.mtimeMs } : { reason: 'not a regular file' };
}
