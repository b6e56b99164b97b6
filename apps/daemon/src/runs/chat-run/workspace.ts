import { existsSync } from 'node:fs';
import { readdir } from 'node:fs/promises';
import { resolve } from 'node:path';
import type { Project, ProjectFile } from '@vantrel/contracts/projects';
import { failureMessage } from '@vantrel/platform/failure-text';
import { isInside } from '@vantrel/platform/files';
import { listFiles } from '../../projects/files/listing.ts';
import { ensureProject, isSafeId, linkedFolderOf } from '../../projects/files/paths.ts';
import { validateLinkedDirs } from '../../projects/linked-dirs.ts';
import { getProject } from '../../store/projects.ts';
import { type Refused, refuse } from './failure.ts';
import type { ChatRunServices } from './services.ts';

/** Where an agent works and what it finds there. */
export interface Workspace {
  project: Project | null;
  /** Absent when the run has no project. */
  cwd?: string;
  /** Newest first; absent when they could not be listed. */
  files?: readonly ProjectFile[];
  /** Folders of reference code that the user linked to the project. */
  linkedDirs: readonly string[];
}

export async function findWorkspace(
  { db, paths }: Pick<ChatRunServices, 'db' | 'paths'>,
  projectId: string | undefined,
): Promise<Workspace | Refused> {
  const projectsRoot = paths.PROJECTS_DIR;
  const project = projectId ? getProject(db, projectId) : null;
  const linkedDirs = linkedDirsOf(project);
  if (!projectId || !(isSafeId(projectId) || linkedFolderOf(project?.metadata))) {
    return { project, linkedDirs };
  }
  const metadata = project?.metadata ?? null;
  let cwd: string;
  try {
    cwd = await ensureProject(projectsRoot, projectId, metadata);
    await readdir(cwd);
  } catch (error) {
    // An agent without its folder would write into the daemon's own.
    const message = `project folder is not available: ${failureMessage(error)}`;
    return refuse('AGENT_EXECUTION_FAILED', message, true);
  }
  // The agent can look for itself when an odd entry spoils the listing.
  const files = await listFiles(projectsRoot, projectId, { metadata }).catch(() => undefined);
  return { project, cwd, linkedDirs, ...(files && { files }) };
}

/** Folders may have moved since the user linked them, so they are checked at every run. */
function linkedDirsOf(project: Project | null): readonly string[] {
  const linked = project?.metadata?.['linkedDirs'];
  if (!Array.isArray(linked)) return [];
  const checked = validateLinkedDirs(linked);
  return 'dirs' in checked ? checked.dirs : [];
}

/** The images that came in through the daemon's own upload folder. */
export function uploadedImages(paths: readonly string[], uploadDir: string): string[] {
  return paths.filter((path) => {
    const absolute = resolve(path);
    return absolute !== uploadDir && isInside(uploadDir, absolute) && existsSync(absolute);
  });
}

/** The attachments that lie in the agent's working folder; the folder itself may be one. */
export function projectAttachments(paths: readonly string[], cwd: string | undefined): string[] {
  if (!cwd) return [];
  return paths.filter((path) => {
    const absolute = resolve(cwd, path);
    return isInside(cwd, absolute) && existsSync(absolute);
  });
}
