import { existsSync } from 'node:fs';

export interface FoldersBesideProject {
  agentId: string;
  skillsDir: string;
  designSystemsDir: string;
  linkedDirs: readonly string[];
  codexGeneratedImagesDir: string | undefined;
}

/** Folders outside its own that an agent may read. Codex would be allowed to write there too. */
export function resolveChatExtraAllowedDirs(folders: FoldersBesideProject): string[] {
  const { agentId, skillsDir, designSystemsDir, linkedDirs, codexGeneratedImagesDir } = folders;
  const allowed =
    agentId === 'codex'
      ? [codexGeneratedImagesDir ?? '']
      : [skillsDir, designSystemsDir, ...linkedDirs];
  return [...new Set(allowed)].filter((folder) => folder && existsSync(folder));
}
