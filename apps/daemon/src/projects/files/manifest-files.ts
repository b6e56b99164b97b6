import { mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import type { ArtifactManifest } from '@vantrel/contracts/projects';
import { errorCode } from '@vantrel/platform/failure-text';
import { exists, isMissing, writeJsonAtomically } from '@vantrel/platform/files';
import {
  inferLegacyManifest,
  parsePersistedManifest,
  validateArtifactManifestInput,
} from './manifests.ts';
import { renameFilePath } from './move.ts';
import { codedError, resolveSafe, resolveSafeReal } from './paths.ts';

export const ARTIFACT_MANIFEST_SUFFIX = '.artifact.json';

export type ArtifactManifestRename = { oldPath: string; newPath: string; text: string };

export function artifactManifestNameFor(name: string): string {
  return name + ARTIFACT_MANIFEST_SUFFIX;
}

/** The stored manifest of a project file when it has a valid one, else what its name tells. */
export async function readManifestForPath(
  folder: string,
  name: string,
): Promise<ArtifactManifest | null> {
  return (await readStoredManifest(folder, name)) ?? inferLegacyManifest(name);
}

async function readStoredManifest(folder: string, name: string): Promise<ArtifactManifest | null> {
  try {
    const path = await resolveSafeReal(folder, artifactManifestNameFor(name));
    return parsePersistedManifest(await readFile(path, 'utf8'), '');
  } catch {
    return null; // a manifest that can't be read describes nothing
  }
}

export async function writeManifestFor(
  folder: string,
  name: string,
  manifest: ArtifactManifest,
): Promise<void> {
  const path = await resolveSafeReal(folder, artifactManifestNameFor(name));
  await writeJsonAtomically(path, manifest, { finalNewline: false });
}

/** Finds out, before the file itself moves, whether its manifest can follow. */
export async function prepareArtifactManifestRename(
  folder: string,
  oldName: string,
  newName: string,
): Promise<ArtifactManifestRename | null> {
  let oldPath: string;
  let text: string;
  try {
    oldPath = await resolveSafeReal(folder, artifactManifestNameFor(oldName));
    text = await readFile(oldPath, 'utf8');
  } catch (error) {
    // A file's name can be too long for a manifest to stand beside it.
    if (isMissing(error) || errorCode(error) === 'ENAMETOOLONG') return null;
    throw error;
  }
  const newManifest = artifactManifestNameFor(newName);
  const newPath = await resolveSafeReal(folder, newManifest);
  // Only the letter case changes, on a file system that ignores it.
  if (newPath === oldPath) return { oldPath, newPath: resolveSafe(folder, newManifest), text };
  if (await exists(newPath)) throw codedError('EEXIST', 'target artifact manifest already exists');
  return { oldPath, newPath, text };
}

/** Moves the manifest after its file, rewritten for the new name when it is a valid one. */
export async function commitArtifactManifestRename(
  prepared: ArtifactManifestRename | null,
  newName: string,
): Promise<void> {
  if (!prepared) return;
  const { oldPath, newPath, text } = prepared;
  await mkdir(dirname(newPath), { recursive: true });
  const renamed = validateArtifactManifestInput(parsePersistedManifest(text, ''), newName);
  if (renamed.ok && renamed.value) {
    await writeJsonAtomically(oldPath, renamed.value, { finalNewline: false });
  }
  await renameFilePath(oldPath, newPath);
}
