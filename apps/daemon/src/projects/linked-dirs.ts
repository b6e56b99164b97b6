import { realpathSync, statSync } from 'node:fs';
import { isAbsolute, normalize, sep } from 'node:path';

/** Folders of the operating system that no project or library may be linked to. */
const SYSTEM_FOLDERS =
  process.platform === 'win32'
    ? ['C:\\Windows', 'C:\\Program Files', 'C:\\Program Files (x86)']
    : ['/etc', '/proc', '/sys', '/dev', '/boot'];

export type LinkedDirsCheck = { dirs: string[] } | { error: string };

/** Checks the folders that an agent may read beside its project; gives their real paths. */
export function validateLinkedDirs(value: unknown): LinkedDirsCheck {
  if (!Array.isArray(value)) return { error: 'linkedDirs must be an array' };
  const dirs = new Set<string>();
  for (const entry of value) {
    if (typeof entry !== 'string' || !entry.trim()) {
      return { error: 'each linked dir must be a non-empty string' };
    }
    if (!isAbsolute(entry)) return { error: `linked dir must be an absolute path: ${entry}` };
    const found = realFolder(entry);
    if (!found) return { error: `directory does not exist or is not accessible: ${entry}` };
    if (!found.isFolder) return { error: `not a directory: ${entry}` };
    if (isBlocked(found.path)) return { error: `system directory not allowed: ${entry}` };
    dirs.add(found.path);
  }
  return { dirs: [...dirs] };
}

function realFolder(entry: string): { path: string; isFolder: boolean } | undefined {
  try {
    const path = realpathSync.native(normalize(entry));
    return { path, isFolder: statSync(path).isDirectory() };
  } catch {
    return undefined;
  }
}

/** True for a real path that is, holds or lies in a system folder. */
export function isBlocked(realPath: string): boolean {
  if (realPath === '/' || /^[A-Za-z]:\\?$/.test(realPath)) return true;
  return SYSTEM_FOLDERS.flatMap(withRealPath).some(
    (folder) =>
      realPath === folder || realPath.startsWith(folder + sep) || folder.startsWith(realPath + sep),
  );
}

/** On some systems such a folder is itself a link. */
function withRealPath(folder: string): string[] {
  return [folder, realFolder(folder)?.path ?? folder];
}
