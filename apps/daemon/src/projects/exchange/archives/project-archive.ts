import { lstat, readdir, stat } from 'node:fs/promises';
import { basename, join } from 'node:path';
import type { ProjectMetadata } from '@vantrel/contracts/projects';
import { isMissing, unlessMissing } from '@vantrel/platform/files';
import { ARTIFACT_MANIFEST_SUFFIX } from '../../files/manifest-files.ts';
import { codedError, resolveProjectDir, resolveSafeReal } from '../../files/paths.ts';
import { createArchive } from './archive-writer.ts';
import { buildDesignHandoff } from './design-handoff.ts';
import { buildDesignManifest } from './design-manifest.ts';

export const DESIGN_HANDOFF_FILENAME = 'DESIGN-HANDOFF.md';
export const DESIGN_MANIFEST_FILENAME = 'DESIGN-MANIFEST.json';

/** `baseName` is that of the archived folder; empty for a whole project or a choice of files. */
export type ProjectArchive = { buffer: Buffer; baseName: string };

type ArchiveEntry = {
  /** Inside the archive, with "/" separators. */
  relPath: string;
  fullPath: string;
  mtime: number;
};

/** Zips a project, or one folder of it, with a brief for whoever implements the design. */
export async function buildProjectArchive(
  projectsRoot: string,
  projectId: string,
  root?: string | null,
  metadata?: ProjectMetadata | null,
): Promise<ProjectArchive> {
  const projectFolder = resolveProjectDir(projectsRoot, projectId, metadata);
  const isPart = Boolean(root?.trim());
  const folder = isPart ? await resolveSafeReal(projectFolder, root) : projectFolder;
  await assertFolder(folder);

  const entries: ArchiveEntry[] = [];
  await collectArchiveEntries(folder, '', entries);
  const archive = await createArchive();
  const names: string[] = [];
  for (const { relPath, fullPath, mtime } of entries) {
    if (await archive.addFile(fullPath, relPath, mtime)) names.push(relPath);
  }
  if (names.length === 0) throw codedError('ENOENT', 'archive root is empty');

  const label = basename(folder);
  if (!names.includes(DESIGN_HANDOFF_FILENAME)) {
    archive.addText(DESIGN_HANDOFF_FILENAME, buildDesignHandoff(names, label));
  }
  if (!names.includes(DESIGN_MANIFEST_FILENAME)) {
    archive.addText(DESIGN_MANIFEST_FILENAME, buildDesignManifest(names, label));
  }
  return { buffer: await archive.finish(), baseName: isPart ? label : '' };
}

async function assertFolder(path: string): Promise<void> {
  const found = await stat(path).catch((error: unknown) => {
    throw isMissing(error) ? codedError('ENOENT', 'archive root does not exist') : error;
  });
  if (!found.isDirectory()) throw codedError('ENOTDIR', 'archive root is not a directory');
}

/** Everything but hidden names, links and manifests; build output and dependencies included. */
async function collectArchiveEntries(
  folder: string,
  prefix: string,
  entries: ArchiveEntry[],
): Promise<void> {
  // Agents go on working while their project is archived: what has vanished is left out.
  const found = await unlessMissing(readdir(folder, { withFileTypes: true }));
  for (const entry of found ?? []) {
    if (entry.name.startsWith('.')) continue;
    const relPath = prefix + portableName(entry.name);
    const fullPath = join(folder, entry.name);
    if (entry.isDirectory()) {
      await collectArchiveEntries(fullPath, `${relPath}/`, entries);
    } else if (entry.isFile() && !entry.name.endsWith(ARTIFACT_MANIFEST_SUFFIX)) {
      const status = await unlessMissing(lstat(fullPath));
      if (status) entries.push({ relPath, fullPath, mtime: status.mtimeMs });
    }
  }
}

/** Unpacked elsewhere, a backslash or a drive letter would make a path of what is only a name. */
function portableName(name: string): string {
  return name.replaceAll('\\', '_').replace(/^([a-z]):/i, '$1_');
}
