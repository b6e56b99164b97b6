import { lstat as lstatWithCallback } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { join } from 'node:path';
import { promisify } from 'node:util';
import type { ArtifactManifest, ProjectFile, ProjectMetadata } from '@vantrel/contracts/projects';
import { unlessMissing } from '@vantrel/platform/files';
import {
  ARTIFACT_MANIFEST_SUFFIX,
  artifactManifestNameFor,
  readManifestForPath,
} from './manifest-files.ts';
import { inferLegacyManifest } from './manifests.ts';
import { kindFor, mimeFor } from './mime.ts';
import { linkedFolderOf, resolveProjectDir } from './paths.ts';

/** For thousands of files at once, six times as fast as the `lstat` of `node:fs/promises`. */
const lstat = promisify(lstatWithCallback);

/** Folders of a linked project that hold dependencies, build output and caches, not designs. */
export const SKIP_DIRS: ReadonlySet<string> = new Set([
  'node_modules',
  '.git',
  'dist',
  'build',
  '.next',
  '.nuxt',
  '.turbo',
  '.cache',
  '.output',
  'out',
  'coverage',
  '__pycache__',
  '.venv',
  'vendor',
  'target',
  '.vx',
  '.tmp',
]);

export type ListFilesOptions = {
  /** Keeps only the files changed after this time, in milliseconds since the epoch. */
  since?: number;
  metadata?: ProjectMetadata | null;
};

/** Every visible file of a project, newest first; none when its folder does not exist yet. */
export async function listFiles(
  projectsRoot: string,
  projectId: string,
  { since, metadata }: ListFilesOptions = {},
): Promise<ProjectFile[]> {
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  const files: ProjectFile[] = [];
  await collectFiles(folder, '', linkedFolderOf(metadata) ? SKIP_DIRS : new Set(), files);
  files.sort((a, b) => b.mtime - a.mtime);
  return typeof since === 'number' && Number.isFinite(since) && since > 0
    ? files.filter((file) => file.mtime > since)
    : files;
}

async function collectFiles(
  folder: string,
  prefix: string,
  skipped: ReadonlySet<string>,
  files: ProjectFile[],
): Promise<void> {
  // An agent may remove what is being listed.
  const found = await unlessMissing(readdir(join(folder, prefix), { withFileTypes: true }));
  const entries = (found ?? []).filter((entry) => !entry.name.startsWith('.'));
  const fileNames = new Set(entries.filter((entry) => entry.isFile()).map((entry) => entry.name));
  const statuses = await Promise.all(
    entries.map(({ name }) =>
      fileNames.has(name) && !name.endsWith(ARTIFACT_MANIFEST_SUFFIX)
        ? unlessMissing(lstat(join(folder, prefix, name)))
        : undefined,
    ),
  );
  for (const [index, entry] of entries.entries()) {
    const name = prefix + entry.name;
    const status = statuses[index];
    if (status) {
      const manifest = fileNames.has(artifactManifestNameFor(entry.name))
        ? await readManifestForPath(folder, name)
        : inferLegacyManifest(name);
      files.push({ ...describeFile(name, status, manifest), type: 'file' });
    } else if (entry.isDirectory() && !skipped.has(entry.name)) {
      await collectFiles(folder, `${name}/`, skipped, files);
    }
  }
}

export function describeFile(
  name: string,
  status: { size: number; mtimeMs: number },
  manifest: ArtifactManifest | null,
): ProjectFile {
  return {
    name,
    path: name,
    size: status.size,
    mtime: status.mtimeMs,
    kind: kindFor(name),
    mime: mimeFor(name),
    ...(manifest && { artifactKind: manifest.kind }),
    artifactManifest: manifest,
  };
}

/** The page that opens first in a folder: index.html, else its first HTML file. */
export async function detectEntryFile(folder: string): Promise<string | null> {
  // A folder that can't be read has no page to open.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  if (entries.some((entry) => entry.name === 'index.html')) return 'index.html';
  return entries.find((entry) => entry.isFile() && /\.html?$/i.test(entry.name))?.name ?? null;
}
