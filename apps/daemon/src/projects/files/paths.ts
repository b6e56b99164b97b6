import { access, lstat, mkdir, realpath, rm } from 'node:fs/promises';
import { basename, dirname, isAbsolute, join, normalize, resolve, sep } from 'node:path';
import type { ProjectMetadata } from '@vantrel/contracts/projects';
import { isInside, isMissing, unlessMissing } from '@vantrel/platform/files';

/** Folders inside a project that no file operation may name; compared without letter case. */
export const RESERVED_PROJECT_FILE_SEGMENTS: readonly string[] = ['.live-artifacts'];

export function isSafeId(id: unknown): id is string {
  return typeof id === 'string' && /^[A-Za-z0-9._-]{1,128}$/.test(id) && !/^\.+$/.test(id);
}

/** The project's folder in the data folder, whatever folder its record is linked to. */
export function projectDir(projectsRoot: string, projectId: string): string {
  if (!isSafeId(projectId)) throw new Error('invalid project id');
  return join(projectsRoot, projectId);
}

/** The user's own folder that the project works in, when it is not the one in the data folder. */
export function linkedFolderOf(metadata: ProjectMetadata | null | undefined): string | undefined {
  const baseDir = metadata?.['baseDir'];
  if (typeof baseDir !== 'string' || !isAbsolute(normalize(baseDir))) return undefined;
  return resolve(baseDir);
}

export function resolveProjectDir(
  projectsRoot: string,
  projectId: string,
  metadata?: ProjectMetadata | null,
): string {
  return linkedFolderOf(metadata) ?? projectDir(projectsRoot, projectId);
}

/** Creates the folder in the data folder; a linked folder is the user's: raises when it is gone. */
export async function ensureProject(
  projectsRoot: string,
  projectId: string,
  metadata?: ProjectMetadata | null,
): Promise<string> {
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  // A folder on a drive that isn't mounted must not come back as an empty one.
  if (linkedFolderOf(metadata)) await access(folder);
  else await mkdir(folder, { recursive: true });
  return folder;
}

/** Never touches a linked folder. */
export async function removeProjectDir(projectsRoot: string, projectId: string): Promise<void> {
  // On Windows, what an agent that has just ended had open can't be removed at once.
  await rm(projectDir(projectsRoot, projectId), { recursive: true, force: true, maxRetries: 3 });
}

/** The normalised form of a project-relative path; raises for one that could lead elsewhere. */
export function validateProjectPath(raw: unknown): string {
  if (typeof raw !== 'string' || !raw.trim()) throw new Error('invalid file name');
  const path = raw.replaceAll('\\', '/');
  if (path.includes('\0') || /^([A-Za-z]:|\/)/.test(path)) throw new Error('invalid file name');
  const segments = path.split('/').filter(Boolean);
  if (segments.length === 0 || segments.includes('.') || segments.includes('..')) {
    throw new Error('invalid file name');
  }
  if (segments.some((segment) => RESERVED_PROJECT_FILE_SEGMENTS.includes(segment.toLowerCase()))) {
    throw new Error('reserved project path');
  }
  return segments.join('/');
}

/** Any text as one name segment that is safe in a project folder and in a URL. */
export function sanitizeName(raw: unknown): string {
  const name = String(raw ?? '')
    .replace(/[/\\]/g, '_')
    .replace(/\s+/g, '-')
    .replace(/[^\p{L}\p{N}._-]/gu, '_')
    .replace(/^\.+/, '_');
  return name || `file-${Date.now()}`;
}

export function sanitizePath(raw: unknown): string {
  return validateProjectPath(raw).split('/').map(sanitizeName).join('/');
}

/** Mends a multipart file name whose UTF-8 bytes were read as Latin-1 characters. */
export function decodeMultipartFilename(name: string): string;
export function decodeMultipartFilename(name: unknown): unknown;
export function decodeMultipartFilename(name: unknown): unknown {
  if (name === undefined || name === null) return '';
  if (typeof name !== 'string' || /[^\0-\xff]/.test(name)) return name;
  const bytes = Buffer.from(name, 'latin1');
  const decoded = bytes.toString('utf8');
  return Buffer.from(decoded, 'utf8').equals(bytes) ? decoded : name;
}

export function toProjectPath(relativePath: string): string {
  return relativePath.split(sep).join('/');
}

/** Decides by the text alone; reading and writing need `resolveSafeReal`. */
export function resolveSafe(folder: string, name: unknown): string {
  const path = resolve(folder, validateProjectPath(name));
  if (!isInside(folder, path)) throw new Error('path escapes project dir');
  return path;
}

/** The real path of a project file, existing or not; raises when a link leads out of the folder. */
export async function resolveSafeReal(folder: string, name: unknown): Promise<string> {
  const path = resolveSafe(folder, name);
  const realFolder = await resolveExistingPrefix(folder);
  const realPath = await resolveExistingPrefix(path);
  if (!isInside(realFolder, realPath)) throw escapeError();
  return realPath;
}

/** The real path of the nearest ancestor that exists, with the missing tail appended. */
async function resolveExistingPrefix(path: string): Promise<string> {
  try {
    return await realpath(path);
  } catch (error) {
    if (!isMissing(error)) throw error;
  }
  // A link whose target does not exist yet: writing through it would create the target.
  if ((await unlessMissing(lstat(path)))?.isSymbolicLink()) throw escapeError();
  const parent = dirname(path);
  return parent === path ? path : join(await resolveExistingPrefix(parent), basename(path));
}

function escapeError(): Error {
  return codedError('EPATHESCAPE', 'path escapes project dir via symlink');
}

/** An error that callers tell apart by its code, as they do those of the file system. */
export function codedError(code: string, message: string): NodeJS.ErrnoException {
  return Object.assign(new Error(message), { code });
}
