import { desktopResourcesPath } from '../operations/app-version.ts';
import { migrateLegacyDataDirSync } from '../settings/legacy-data.ts';
import { createDataFolders, type DaemonPaths, prepareFolders } from './folders.ts';

/** Settles the daemon's folders and creates those that must exist. */
export function openFolders(serverFolder: string): DaemonPaths {
  const paths = prepareFolders({
    serverFolder,
    env: process.env,
    execPath: process.execPath,
    resourcesPath: desktopResourcesPath(),
    workingFolder: process.cwd(),
  });
  // Before the folders exist: a legacy folder is only taken over into an empty one.
  migrateLegacyDataDirSync({
    legacyDir: process.env['VX_LEGACY_DATA_DIR'],
    dataDir: paths.RUNTIME_DATA_DIR,
  });
  createDataFolders(paths);
  return paths;
}
