import type { Project, ProjectMetadata, ProjectTemplateFile } from '@vantrel/contracts/projects';
import type { Database } from '../store/database.ts';
import { getTemplate } from '../store/templates.ts';
import { listFiles } from './files/listing.ts';
import { readProjectFile, writeProjectFile } from './files/operations.ts';
import { ensureProject } from './files/paths.ts';

const TEMPLATE_FILE_KINDS: ReadonlySet<string> = new Set(['html', 'text', 'code']);

/** The project's text files as they are now. */
export async function snapshotTemplateFiles(
  projectsRoot: string,
  { id, metadata }: Project,
): Promise<ProjectTemplateFile[]> {
  const files: ProjectTemplateFile[] = [];
  for (const { name, kind } of await listFiles(projectsRoot, id, { metadata })) {
    if (!TEMPLATE_FILE_KINDS.has(kind)) continue;
    const { buffer } = await readProjectFile(projectsRoot, id, name, metadata);
    files.push({ name, content: buffer.toString('utf8') });
  }
  return files;
}

/** Writes the files of the template that a new project's metadata names, if it names one. */
export async function seedFromTemplate(
  db: Database,
  projectsRoot: string,
  projectId: string,
  { kind, templateId }: ProjectMetadata,
): Promise<void> {
  if (kind !== 'template' || typeof templateId !== 'string') return;
  const files = getTemplate(db, templateId)?.files ?? [];
  if (files.length === 0) return;
  await ensureProject(projectsRoot, projectId);
  for (const { name, content } of files) {
    if (typeof name !== 'string' || typeof content !== 'string') continue;
    // One file that can't be written is no reason to refuse the project.
    await writeProjectFile(projectsRoot, projectId, name, content).catch(() => {});
  }
}
