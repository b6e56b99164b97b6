/*
 * Builds the list of folders in which a user's command line tools may be installed. Folders named
 * by the environment come first, then fixed ones under the home folder, then the system ones, and
 * last the installed Node versions of the version managers. Those last are read from disk, sorted
 * by version and kept only when their bin folder exists; the others are listed unchecked.
 */
import { type Dirent, existsSync, readdirSync } from 'node:fs';
import { homedir } from 'node:os';
import { join } from 'node:path';
import { resolveUserScopedHome } from './home.ts';

export interface ToolchainOptions {
  home?: string;
  /**
   * On by default except on Windows, where these paths mean nothing.
   */
  includeSystemBins?: boolean;
  env?: Readonly<Record<string, string | undefined>>;
}

const USER_BINS = [
  '.local/bin',
  '.vite-plus/bin',
  '.opencode/bin',
  '.bun/bin',
  '.volta/bin',
  '.asdf/shims',
  'Library/pnpm',
  '.cargo/bin',
  '.npm-global/bin',
  '.npm-packages/bin',
];
const SYSTEM_BINS = ['/opt/homebrew/bin', '/usr/local/bin'];
/**
 * The first item is a folder under the home folder that holds one folder per version; the rest
 * lead from a version to its programs, as in .fnm/node-versions/v20.0.0/installation/bin.
 */
const VERSION_MANAGERS: readonly (readonly [root: string, ...bin: string[]])[] = [
  ['.local/share/mise/installs/node', 'bin'],
  ['.nvm/versions/node', 'bin'],
  ['.local/share/fnm/node-versions', 'installation', 'bin'],
  ['.fnm/node-versions', 'installation', 'bin'],
];

/** Where per-user installers put programs, in search order; may hold repeats and missing folders. */
export function wellKnownUserToolchainBins({
  home = homedir(),
  includeSystemBins = process.platform !== 'win32',
  env = process.env,
}: ToolchainOptions = {}): string[] {
  const vitePlusHome = resolveUserScopedHome(env['VP_HOME'], home);
  // The fallback is taken only when the upper-case name is unset: one set to blanks still hides
  // the lower-case one, and then no prefix is added.
  const npmPrefix = (env['NPM_CONFIG_PREFIX'] ?? env['npm_config_prefix'] ?? '').trim();
  return [
    ...(vitePlusHome ? [join(vitePlusHome, 'bin')] : []),
    ...(npmPrefix ? [join(npmPrefix, 'bin')] : []),
    ...USER_BINS.map((bin) => join(home, bin)),
    ...(includeSystemBins ? SYSTEM_BINS : []),
    ...VERSION_MANAGERS.flatMap(([root, ...bin]) => existingChildBinDirs(join(home, root), bin)),
  ];
}

/** `root/<child>/<segments>` of every child folder that has it, newest version first. */
export function existingChildBinDirs(root: string, segments: readonly string[]): string[] {
  let entries: Dirent[];
  try {
    entries = readdirSync(root, { withFileTypes: true });
  } catch {
    return []; // most people have none or one of the version managers
  }
  return sortVersionedDirEntries(entries)
    .filter((entry) => entry.isDirectory())
    .map((entry) => join(root, entry.name, ...segments))
    .filter((path) => existsSync(path));
}

export function sortVersionedDirEntries<Entry extends { name: string }>(
  entries: readonly Entry[],
): Entry[] {
  // Sorts a copy, so the caller's list keeps its order.
  return entries.toSorted((left, right) => compareVersionLikeDirNames(left.name, right.name));
}

/** Sorts versions before other names and newer versions before older ones. */
export function compareVersionLikeDirNames(left: string, right: string): number {
  const leftVersion = parseVersionLikeDirName(left);
  const rightVersion = parseVersionLikeDirName(right);
  if (leftVersion && rightVersion) {
    const [major, minor, patch] = rightVersion;
    // The first part that differs decides, because a difference of zero falls through to the next.
    // For v18.2.0 against 18.10.0 this is 0, then 10 - 2 = 8; being positive, it puts v18.2.0
    // second.
    const newerFirst = major - leftVersion[0] || minor - leftVersion[1] || patch - leftVersion[2];
    if (newerFirst !== 0) return newerFirst;
  } else if (leftVersion || rightVersion) {
    return leftVersion ? -1 : 1;
  }
  // Reached by two names that are not versions, or by equal versions such as 1.2.3 and v1.2.3.
  return left.localeCompare(right);
}

export function parseVersionLikeDirName(name: string): [number, number, number] | null {
  // The whole name must match: v18.2.0 gives [18, 2, 0], while 18.2 or v18.2.0-rc.1 gives null and
  // is sorted with the other names.
  const match = /^v?(\d+)\.(\d+)\.(\d+)$/.exec(name);
  return match ? [Number(match[1]), Number(match[2]), Number(match[3])] : null;
}
