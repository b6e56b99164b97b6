import { accessSync, constants, realpathSync, type Stats, statSync } from 'node:fs';

/** Undefined when there is nothing, or nothing that may be looked at. */
export function statOf(path: string): Stats | undefined {
  try {
    return statSync(path, { throwIfNoEntry: false });
  } catch {
    return undefined;
  }
}

export const existingDirectories = (paths: readonly string[]) =>
  paths.filter((path) => statOf(path)?.isDirectory());

/** A regular file that, except on Windows, the daemon's user may execute. */
export function isExecutableFile(path: string, platform: NodeJS.Platform): boolean {
  return Boolean(statOf(path)?.isFile()) && (platform === 'win32' || mayExecute(path));
}

function mayExecute(path: string): boolean {
  try {
    accessSync(path, constants.X_OK);
    return true;
  } catch {
    return false;
  }
}

export function safeRealpath(path: string): string | null {
  try {
    return realpathSync(path);
  } catch {
    return null;
  }
}
