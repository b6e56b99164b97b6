/*
 * Works out where the daemon finds its shipped material and where it keeps its data.
 * `prepareFolders` derives the paths from the facts it is given and refuses an unusable data
 * folder or resource root by throwing. `createDataFolders` comes second: it makes the folders on
 * disk and then replaces the provisional canonical path in the same object. Whoever copies that
 * path between the two calls keeps the unresolved one.
 */
import { accessSync, constants, mkdirSync, realpathSync } from 'node:fs';
import { homedir, tmpdir, userInfo } from 'node:os';
import { basename, dirname, join, resolve, sep } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { isInside } from '@vantrel/platform/files';
import { expandHomePrefix } from '@vantrel/platform/home';

/** The folders a daemon works with, settled once before anything is opened. */
export interface DaemonPaths {
  PROJECT_ROOT: string;
  /**
   * Comes from the workspace even when a resource root is given, unlike the shipped folders below.
   */
  STATIC_DIR: string;
  /** The command that agents call back through, and the program that runs it. */
  VX_BIN: string;
  VX_NODE_BIN: string;
  SKILLS_DIR: string;
  DESIGN_SYSTEMS_DIR: string;
  DESIGN_TEMPLATES_DIR: string;
  CRAFT_DIR: string;
  FRAMES_DIR: string;
  BUNDLED_PETS_DIR: string;
  PROMPT_TEMPLATES_DIR: string;
  BUNDLED_PLUGINS_DIR: string;
  PLUGIN_REGISTRY_DIR: string;
  RUNTIME_DATA_DIR: string;
  /**
   * Equal to RUNTIME_DATA_DIR until `createDataFolders` has resolved its links.
   */
  RUNTIME_DATA_DIR_CANONICAL: string;
  DATABASE_FILE: string;
  ARTIFACTS_DIR: string;
  CRITIQUE_ARTIFACTS_DIR: string;
  PROJECTS_DIR: string;
  USER_SKILLS_DIR: string;
  USER_DESIGN_SYSTEMS_DIR: string;
  USER_DESIGN_TEMPLATES_DIR: string;
  USER_PLUGINS_DIR: string;
  UPLOAD_DIR: string;
  SKILL_ROOTS: string[];
  DESIGN_TEMPLATE_ROOTS: string[];
  ALL_SKILL_LIKE_ROOTS: string[];
}

export interface FolderFacts {
  /** Where the server component lies. */
  serverFolder: string;
  env: NodeJS.ProcessEnv;
  execPath: string;
  /** The resources folder that the desktop runtime reports, when there is one. */
  resourcesPath?: string | undefined;
  /**
   * Base for a relative VX_RESOURCE_ROOT, VX_DAEMON_CLI_PATH or VX_BIN; a relative VX_DATA_DIR
   * starts at the workspace root instead.
   */
  workingFolder: string;
}

/** Settles every folder and creates those that must exist. */
export function prepareFolders(facts: FolderFacts): DaemonPaths {
  const root = workspaceRoot(facts.serverFolder);
  const resources = resolveDaemonResourceRoot(root, facts);
  // The second name is for material that lies elsewhere in the workspace than in a resource root.
  // With the workspace at /opt/vantrel, frames are in /opt/vantrel/assets/frames, but with the
  // resource root /opt/vantrel/resources they are in /opt/vantrel/resources/frames.
  const shipped = (name: string, inWorkspace = name) =>
    resources ? join(resources, name) : join(root, inWorkspace);
  // Touches the disk when VX_DATA_DIR is set, so a folder that can't be written stops the start
  // here.
  const dataDir = resolveDataDir(root, facts.env);
  const data = (name: string) => join(dataDir, name);
  const paths: DaemonPaths = {
    PROJECT_ROOT: root,
    STATIC_DIR: join(root, 'apps', 'web', 'out'),
    VX_BIN: resolveDaemonCliPath(facts),
    VX_NODE_BIN: facts.execPath,
    SKILLS_DIR: shipped('skills'),
    DESIGN_SYSTEMS_DIR: shipped('design-systems'),
    DESIGN_TEMPLATES_DIR: shipped('design-templates'),
    CRAFT_DIR: shipped('craft'),
    FRAMES_DIR: shipped('frames', 'assets/frames'),
    BUNDLED_PETS_DIR: shipped('community-pets', 'assets/community-pets'),
    PROMPT_TEMPLATES_DIR: shipped('prompt-templates'),
    BUNDLED_PLUGINS_DIR: shipped('plugins/_official'),
    PLUGIN_REGISTRY_DIR: shipped('plugins/registry'),
    RUNTIME_DATA_DIR: dataDir,
    RUNTIME_DATA_DIR_CANONICAL: dataDir,
    DATABASE_FILE: data('app.sqlite'),
    ARTIFACTS_DIR: data('artifacts'),
    CRITIQUE_ARTIFACTS_DIR: data('critique-artifacts'),
    PROJECTS_DIR: data('projects'),
    USER_SKILLS_DIR: data('skills'),
    USER_DESIGN_SYSTEMS_DIR: data('design-systems'),
    USER_DESIGN_TEMPLATES_DIR: data('design-templates'),
    USER_PLUGINS_DIR: data('plugins'),
    UPLOAD_DIR: join(tmpdir(), 'vx-uploads'),
    SKILL_ROOTS: [],
    DESIGN_TEMPLATE_ROOTS: [],
    ALL_SKILL_LIKE_ROOTS: [],
  };
  // The root lists repeat entries of the finished object, so they can only be filled once it
  // exists. User folders stand before shipped ones in each list.
  paths.SKILL_ROOTS = [paths.USER_SKILLS_DIR, paths.SKILLS_DIR];
  paths.DESIGN_TEMPLATE_ROOTS = [paths.USER_DESIGN_TEMPLATES_DIR, paths.DESIGN_TEMPLATES_DIR];
  paths.ALL_SKILL_LIKE_ROOTS = [
    paths.USER_SKILLS_DIR,
    paths.USER_DESIGN_TEMPLATES_DIR,
    paths.SKILLS_DIR,
    paths.DESIGN_TEMPLATES_DIR,
  ];
  return paths;
}

/** Run after a legacy data folder has been taken over, which wants an empty data folder. */
export function createDataFolders(paths: DaemonPaths): void {
  const folders = [
    paths.PROJECTS_DIR,
    paths.USER_SKILLS_DIR,
    paths.USER_DESIGN_SYSTEMS_DIR,
    paths.USER_DESIGN_TEMPLATES_DIR,
    paths.USER_PLUGINS_DIR,
    paths.CRITIQUE_ARTIFACTS_DIR,
    paths.ARTIFACTS_DIR,
  ];
  // Creating subfolders also creates the default data folder, which `resolveDataDir` leaves alone.
  // Folders that exist already are no error, so a restart passes through here unchanged.
  for (const folder of folders) mkdirSync(folder, { recursive: true });
  // Every account of the machine may look into the temporary folder.
  mkdirSync(paths.UPLOAD_DIR, { recursive: true, mode: 0o700 });
  // Only now does the folder surely exist, so that its links can be resolved.
  paths.RUNTIME_DATA_DIR_CANONICAL = realpathSync.native(paths.RUNTIME_DATA_DIR);
}

function workspaceRoot(serverFolder: string): string {
  // Both the sources and the build lie one level below the component: /opt/vantrel/apps/daemon/src
  // first becomes /opt/vantrel/apps/daemon, and two steps up give /opt/vantrel. A folder with
  // another name counts as the component itself.
  const inBuild = ['dist', 'src'].includes(basename(serverFolder));
  return resolve(inBuild ? dirname(serverFolder) : serverFolder, '..', '..');
}

export function resolveDaemonResourceRoot(root: string, facts: FolderFacts): string | undefined {
  const given = facts.env['VX_RESOURCE_ROOT'];
  if (!given) return undefined;
  const folder = resolve(facts.workingFolder, given);
  // The second base is undefined when the program isn't packaged, and the check below then skips
  // it.
  const bases = [root, resolveProcessResourcesPath(facts.resourcesPath, facts.execPath)];
  if (bases.some((base) => base && isInside(base, folder))) return folder;
  // Throwing keeps a mistyped root from silently falling back to the workspace's material.
  throw new Error('VX_RESOURCE_ROOT must be under the workspace root or app resources path');
}

/** The resources folder of the packaged application that this process runs from. */
export function resolveProcessResourcesPath(
  reported: string | undefined,
  execPath: string,
  separator: string = sep,
): string | undefined {
  // An empty report counts as none and leads on to the search in the program's path.
  if (reported) return reported;
  // The empty ends put a separator on both sides, so that only whole folder names match:
  // /Contents/Resources/.
  const mac = ['', 'Contents', 'Resources', ''].join(separator);
  const inMac = execPath.indexOf(mac);
  // One less than the length drops the closing separator: /Apps/V.app/Contents/Resources/bin/node
  // gives /Apps/V.app/Contents/Resources.
  if (inMac >= 0) return execPath.slice(0, inMac + mac.length - 1);
  const packaged = ['', 'resources', 'vantrel', 'bin', ''].join(separator);
  // Only the search runs on lower-case text; the cut is made in the original path.
  // /opt/v/Resources/vantrel/bin/node matches at 6, and the ten characters of /resources end the
  // cut at 16, which gives /opt/v/Resources.
  const inPackage = execPath.toLowerCase().indexOf(packaged);
  if (inPackage >= 0) return execPath.slice(0, inPackage + `${separator}resources`.length);
  return undefined;
}

function resolveDaemonCliPath({ env, serverFolder, workingFolder }: FolderFacts): string {
  // VX_DAEMON_CLI_PATH goes before VX_BIN, and a blank value is passed over as if it weren't set.
  const given = [env['VX_DAEMON_CLI_PATH'], env['VX_BIN']].find((path) => path?.trim());
  return given ? resolve(workingFolder, given) : resolve(serverFolder, '..', 'bin', 'vx.mjs');
}

export function resolveDataDir(root: string, env: NodeJS.ProcessEnv, home = homedir()): string {
  const given = env['VX_DATA_DIR'];
  // Neither created nor tested here; `createDataFolders` makes it later, after any legacy folder
  // has been taken over.
  if (!given) return join(root, '.vx');
  // An absolute value wins over the root, since `resolve` starts anew at it.
  const folder = resolve(root, expandHomePrefix(given, home));
  try {
    mkdirSync(folder, { recursive: true });
    // Creating a folder that already exists succeeds even when it is read-only, so write access
    // needs its own test.
    accessSync(folder, constants.W_OK);
  } catch (error) {
    throw new Error(notWritable(folder, failureMessage(error), accountName(env)));
  }
  return folder;
}

function accountName(env: NodeJS.ProcessEnv): string {
  try {
    return userInfo().username;
  } catch {
    // An account without an entry in the system's user list has no name there.
    return env['USER'] || env['LOGNAME'] || 'unknown';
  }
}

function notWritable(folder: string, reason: string, account: string): string {
  // The parent is named too, because a folder that couldn't be created has no owner to look at
  // yet.
  const parent = dirname(folder);
  return [
    `VX_DATA_DIR "${folder}" is not writable: ${reason}`,
    `Current user: ${account}`,
    'Check whether the folder or one of its parents is owned by another user, is a symlink to a protected location, or was previously created with sudo.',
    `Try: ls -ld "${parent}" "${folder}"`,
    `If the folder should belong to you, fix ownership/permissions, for example: sudo chown -R "${account}":staff "${parent}" && chmod -R u+rwX "${parent}"`,
  ].join(' ');
}
