/*
 * Picks the one artifact of a project that a hand-off describes and returns its text together with
 * its manifest. A file counts as an artifact when a manifest file exists under the name derived
 * from its own. The active tab is tried first; only when that yields nothing is the whole listing
 * searched for the most recently updated one.
 */
import { join } from 'node:path';
import type { ArtifactManifest, ProjectMetadata } from '@vantrel/contracts/projects';
import { exists } from '@vantrel/platform/files';
import type { Database } from '../../../store/database.ts';
import { listTabs } from '../../../store/tabs.ts';
import { listFiles } from '../../files/listing.ts';
import { artifactManifestNameFor } from '../../files/manifest-files.ts';
import { readProjectFile } from '../../files/operations.ts';
import { resolveProjectDir, validateProjectPath } from '../../files/paths.ts';

export interface CurrentArtifact {
  /** Project-relative. */
  name: string;
  body: string;
  manifest: ArtifactManifest | null;
}

/** The artifact that the user looks at, else the one that changed last. */
export async function resolveCurrentArtifact(
  db: Database,
  projectsRoot: string,
  projectId: string,
  metadata?: ProjectMetadata,
): Promise<CurrentArtifact | undefined> {
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  const isArtifact = (name: string) => exists(join(folder, artifactManifestNameFor(name)));
  const read = async (name: string): Promise<CurrentArtifact> => {
    const file = await readProjectFile(projectsRoot, projectId, name, metadata);
    return {
      name: file.name,
      body: file.buffer.toString('utf8'),
      manifest: file.artifactManifest ?? null,
    };
  };

  const { active } = listTabs(db, projectId);
  if (active !== null) {
    try {
      const name = validateProjectPath(active);
      if (await isArtifact(name)) return await read(name);
    } catch {
      // A tab may name a file that is gone, or none at all.
    }
  }

  const files = await listFiles(projectsRoot, projectId, { metadata });
  // `filter` cannot wait for a promise, so the checks run beforehand and are matched to the files
  // by index.
  const qualifies = await Promise.all(files.map(({ name }) => isArtifact(name)));
  // A file without a recorded update time counts as the empty string and so sorts behind the dated
  // ones.
  const [latest] = files
    .filter((_file, index) => qualifies[index])
    .map(({ name, artifactManifest }) => ({ name, updatedAt: artifactManifest?.updatedAt ?? '' }))
    .sort((one, other) => compareTexts(other.updatedAt, one.updatedAt));
  // Without any artifact this is undefined. A failure to read here reaches the caller, unlike one
  // for the active tab.
  return latest && read(latest.name);
}

const compareTexts = (one: string, other: string) => Number(one > other) - Number(one < other);
