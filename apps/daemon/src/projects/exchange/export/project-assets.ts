import type { ProjectMetadata } from '@vantrel/contracts/projects';
import { isPrivateFile } from '../../file-answers.ts';
import { readProjectFile, resolveProjectFilePath } from '../../files/operations.ts';
import type { TextAsset } from './inline-assets.ts';
import type { MediaAsset } from './media-urls.ts';

/** Opens one project's files for the export of its pages; gives nothing for any that it can't. */
export function projectAssetReader(
  projectsRoot: string,
  projectId: string,
  metadata?: ProjectMetadata | null,
): (path: string) => Promise<(TextAsset & MediaAsset) | undefined> {
  const readBytes = (path: string) =>
    readProjectFile(projectsRoot, projectId, path, metadata).then(
      ({ buffer }) => buffer,
      () => undefined,
    );
  return async (path) => {
    try {
      const file = await resolveProjectFilePath(projectsRoot, projectId, path, metadata);
      // The page may send on what is put into it.
      if (isPrivateFile(file.name)) return undefined;
      return {
        size: file.size,
        mime: file.mime,
        readBytes: () => readBytes(path),
        read: async () => (await readBytes(path))?.toString('utf8'),
      };
    } catch {
      return undefined;
    }
  };
}
