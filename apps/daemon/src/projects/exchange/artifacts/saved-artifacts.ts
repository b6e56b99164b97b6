import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { errorCode } from '@vantrel/platform/failure-text';
import { writeFileAtomically } from '@vantrel/platform/files';

/** Any value as a part of a folder's name and of a URL; may be empty. */
export function sanitizeSlug(value: unknown): string {
  return String(value)
    .toLowerCase()
    .replace(/[^\w\s-]/g, '')
    .replace(/[\s_]+/g, '-')
    .replace(/^-+|-+$/g, '')
    .slice(0, 64);
}

export interface SavedArtifact {
  path: string;
  /** Of the page, as the daemon serves it. */
  url: string;
}

/** Writes a page into a new folder of its own, named after the time and the slug. */
export async function saveArtifact(
  artifactsFolder: string,
  slug: string,
  html: string,
  now = new Date(),
): Promise<SavedArtifact> {
  const stamp = now.toISOString().replace(/[:T]/g, '-').slice(0, 19);
  const folder = await createFolder(artifactsFolder, `${stamp}-${slug}`);
  const path = join(artifactsFolder, folder, 'index.html');
  // Half a page, which a full disk leaves behind, would be served like a whole one.
  await writeFileAtomically(path, html);
  return { path, url: `/artifacts/${folder}/index.html` };
}

/** Appends "-2", "-3" and so on to a name that is taken. */
async function createFolder(parent: string, name: string): Promise<string> {
  await mkdir(parent, { recursive: true });
  for (let copy = 1; ; copy++) {
    const folder = copy === 1 ? name : `${name}-${copy}`;
    try {
      await mkdir(join(parent, folder));
      return folder;
    } catch (error) {
      if (errorCode(error) !== 'EEXIST') throw error;
    }
  }
}
