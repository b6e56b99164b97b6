import {
  access,
  constants,
  mkdir,
  open,
  readFile,
  realpath,
  rm,
  stat,
  unlink,
  writeFile,
} from 'node:fs/promises';
import { dirname, relative } from 'node:path';
import type { ArtifactManifest, ProjectFile, ProjectMetadata } from '@vantrel/contracts/projects';
import { errorCode } from '@vantrel/platform/failure-text';
import { exists, writeFileAtomically } from '@vantrel/platform/files';
import { textOf } from '@vantrel/platform/records';
import { describeFile } from './listing.ts';
import {
  artifactManifestNameFor,
  commitArtifactManifestRename,
  prepareArtifactManifestRename,
  readManifestForPath,
  writeManifestFor,
} from './manifest-files.ts';
import { validateArtifactManifestInput } from './manifests.ts';
import { kindFor, mimeFor } from './mime.ts';
import { renameFilePath } from './move.ts';
import {
  codedError,
  ensureProject,
  resolveProjectDir,
  resolveSafe,
  resolveSafeReal,
  sanitizePath,
  toProjectPath,
  validateProjectPath,
} from './paths.ts';
import {
  ArtifactRegressionError,
  evaluateArtifactStubGuard,
  readArtifactStubGuardConfigFromEnv,
  STUB_GUARDED_MANIFEST_KINDS,
  type StubGuardWarning,
} from './stub-guard.ts';

export type ProjectFileContent = ProjectFile & { buffer: Buffer };

export type ResolvedProjectFile = {
  /** The real absolute path. */
  filePath: string;
  /** Project-relative, of the file itself when the given name was a link to it. */
  name: string;
  size: number;
  mtime: number;
  mime: string;
  kind: string;
};

export type WriteProjectFileOptions = { overwrite?: boolean; artifactManifest?: unknown };
export type WrittenProjectFile = ProjectFile & { stubGuardWarning?: StubGuardWarning };
export type RenamedProjectFile = { file: ProjectFile; oldName: string; newName: string };

/** Finds a file for callers that stream it themselves or only need its size and type. */
export async function resolveProjectFilePath(
  projectsRoot: string,
  projectId: string,
  name: string,
  metadata?: ProjectMetadata | null,
): Promise<ResolvedProjectFile> {
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  const filePath = await resolveSafeReal(folder, name);
  const status = await stat(filePath);
  if (!status.isFile()) throw codedError('EISDIR', 'not a regular file');
  const realName = toProjectPath(relative(await realpath(folder), filePath));
  return {
    filePath,
    name: realName,
    size: status.size,
    mtime: status.mtimeMs,
    mime: mimeFor(realName),
    kind: kindFor(realName),
  };
}

export async function readProjectFile(
  projectsRoot: string,
  projectId: string,
  name: string,
  metadata?: ProjectMetadata | null,
): Promise<ProjectFileContent> {
  const found = await resolveProjectFilePath(projectsRoot, projectId, name, metadata);
  const buffer = await readFile(found.filePath);
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  const manifest = await readManifestForPath(folder, found.name);
  const status = { size: buffer.byteLength, mtimeMs: found.mtime };
  return { ...describeFile(found.name, status, manifest), buffer };
}

/**
 * Writes a file and, when a valid one comes with it, its manifest. A placeholder sent in place of
 * a designed artifact is reported, or refused with `ArtifactRegressionError`.
 */
export async function writeProjectFile(
  projectsRoot: string,
  projectId: string,
  rawName: string,
  body: Uint8Array | string,
  { overwrite = true, artifactManifest = null }: WriteProjectFileOptions = {},
  metadata?: ProjectMetadata | null,
): Promise<WrittenProjectFile> {
  const folder = await ensureProject(projectsRoot, projectId, metadata);
  const name = await nameToWrite(folder, rawName);
  const target = await resolveSafeReal(folder, name);
  if (!overwrite && (await exists(target))) throw new Error('file already exists');
  await mkdir(dirname(target), { recursive: true });

  const checked = validateArtifactManifestInput(artifactManifest, name);
  const manifest = checked.ok ? checked.value : null;
  const newSize = Buffer.byteLength(body);
  const warning =
    manifest && (await guardAgainstStub(dirname(target), manifest, newSize, projectId));

  if (overwrite) await replaceFile(target, body);
  else await createFile(target, body);
  if (manifest) await writeManifestFor(folder, name, manifest);

  const file = await describeStored(folder, name, target);
  return warning ? { ...file, stubGuardWarning: warning } : file;
}

/**
 * A file that an agent named in its own way is saved where it is. Every other name is cleaned, so
 * that no new file is hidden or hard to link to.
 */
async function nameToWrite(folder: string, rawName: string): Promise<string> {
  const given = validateProjectPath(rawName);
  const cleaned = sanitizePath(rawName);
  if (given === cleaned || given.split('/').some((segment) => segment.startsWith('.'))) {
    return cleaned;
  }
  // A name that can't be looked up (too long, or through a file) is not one of an existing file.
  const status = await resolveSafeReal(folder, given)
    .then(stat)
    .catch(() => undefined);
  return status?.isFile() ? given : cleaned;
}

async function guardAgainstStub(
  scanDir: string,
  manifest: ArtifactManifest,
  newSize: number,
  projectId: string,
): Promise<StubGuardWarning | undefined> {
  const identifier = textOf(manifest.metadata?.['identifier']);
  if (!identifier || !STUB_GUARDED_MANIFEST_KINDS.includes(manifest.kind)) return undefined;
  const config = readArtifactStubGuardConfigFromEnv();
  const result = await evaluateArtifactStubGuard({ scanDir, identifier, newSize, config });
  if (result.outcome === 'pass') return undefined;
  const { priorSize, priorName } = result.warning;
  console.warn(
    `[stub-guard] ${result.outcome} identifier=${identifier} newSize=${newSize} ` +
      `priorSize=${priorSize} priorName=${priorName} project=${projectId}`,
  );
  if (result.outcome === 'reject') throw new ArtifactRegressionError(result.warning);
  return result.warning;
}

/** Keeps the old content whole until the new one is, wherever the folder allows that. */
async function replaceFile(path: string, body: Uint8Array | string): Promise<void> {
  // A folder lets a file be replaced that is itself read-only.
  if (await exists(path)) await access(path, constants.W_OK);
  try {
    await writeFileAtomically(path, body);
  } catch (error) {
    if (!['EACCES', 'EPERM', 'EBUSY'].includes(errorCode(error) ?? '')) throw error;
    await writeFile(path, body);
  }
}

async function createFile(path: string, body: Uint8Array | string): Promise<void> {
  const file = await open(path, 'wx').catch((error: unknown) => {
    if (errorCode(error) === 'EEXIST') throw new Error('file already exists');
    throw error;
  });
  try {
    await file.writeFile(body);
  } catch (error) {
    await rm(path, { force: true }).catch(() => {});
    throw error;
  } finally {
    await file.close();
  }
}

export async function renameProjectFile(
  projectsRoot: string,
  projectId: string,
  from: string,
  to: string,
  metadata?: ProjectMetadata | null,
): Promise<RenamedProjectFile> {
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  const oldName = validateProjectPath(from);
  const newName = sanitizePath(to);
  if (!(await exists(folder))) throw codedError('ENOENT', 'source file not found');
  const source = await resolveSafeReal(folder, oldName);
  if (!(await stat(source)).isFile()) throw codedError('EISDIR', 'source is not a regular file');
  if (oldName === newName) {
    return { file: await describeStored(folder, newName, source), oldName, newName };
  }

  const destination = await renameDestination(folder, source, newName);
  const manifestRename = await prepareArtifactManifestRename(folder, oldName, newName);
  await mkdir(dirname(destination), { recursive: true });
  await renameFilePath(source, destination);
  await commitArtifactManifestRename(manifestRename, newName);
  return { file: await describeStored(folder, newName, destination), oldName, newName };
}

async function renameDestination(folder: string, source: string, newName: string): Promise<string> {
  const destination = await resolveSafeReal(folder, newName);
  // Only the letter case changes, on a file system that ignores it.
  if (destination === source) return resolveSafe(folder, newName);
  if (await exists(destination)) throw codedError('EEXIST', 'target file already exists');
  return destination;
}

/** Removes one file and its manifest. */
export async function deleteProjectFile(
  projectsRoot: string,
  projectId: string,
  name: string,
  metadata?: ProjectMetadata | null,
): Promise<void> {
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  const path = await resolveSafeReal(folder, name);
  await unlink(path);
  // The file is gone; that its name left no room for a manifest, for instance, is no failure.
  await rm(artifactManifestNameFor(path), { force: true }).catch(() => {});
}

async function describeStored(folder: string, name: string, path: string): Promise<ProjectFile> {
  const status = await stat(path);
  return describeFile(name, status, await readManifestForPath(folder, name));
}
