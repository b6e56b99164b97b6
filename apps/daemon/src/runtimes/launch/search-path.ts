/*
 * Finds a program by name in the folders of `PATH`, followed by those where per-user installers
 * put programs. `resolveOnPath` goes folder by folder and, on Windows, through the `PATHEXT`
 * endings in each. The list of installer folders is kept for the whole module and read anew after
 * five seconds or for another home.
 */
import { homedir } from 'node:os';
import { extname, join, resolve } from 'node:path';
import { wellKnownUserToolchainBins } from '@vantrel/platform/toolchains';
import { statOf } from './file-checks.ts';
import { type Machine, pathSeparator, thisMachine } from './machine.ts';

const TOOLCHAIN_DIR_CACHE_TTL_MS = 5000;
let toolchainDirs: { home: string; folders: string[]; readAt: number } | undefined;

/** Where per-user installers put programs; listing them is costly, so one list serves a while. */
export function userToolchainDirs({ env, platform }: Machine = thisMachine()): string[] {
  // With an agent home set, the environment and the system folders are left out, so the list comes
  // from that home alone. An empty value counts as unset.
  const agentHome = env['VX_AGENT_HOME'];
  const home = agentHome || homedir();
  const now = performance.now();
  if (toolchainDirs?.home === home && now - toolchainDirs.readAt < TOOLCHAIN_DIR_CACHE_TTL_MS) {
    // Callers share this array until it expires, so they must not change it.
    return toolchainDirs.folders;
  }
  const folders = agentHome
    ? wellKnownUserToolchainBins({ home, env: {}, includeSystemBins: false })
    : wellKnownUserToolchainBins({ home, env, includeSystemBins: platform !== 'win32' });
  toolchainDirs = { home, folders, readAt: now };
  return folders;
}

/** The folders searched for agents, absolute: an agent starts in another folder than the daemon. */
export function resolvePathDirs(machine: Machine = thisMachine()): string[] {
  const own = (machine.env['PATH'] ?? '').split(pathSeparator(machine.platform));
  // Empty entries must go before `resolve`, which would turn them into the daemon's current
  // folder.
  const folders = [...own, ...userToolchainDirs(machine)].filter(Boolean);
  return [...new Set(folders.map((folder) => resolve(folder)))];
}

/** The first file of this name on the search path. */
export function resolveOnPath(bin: string, machine: Machine = thisMachine()): string | null {
  const extensions = machine.platform === 'win32' ? windowsExtensions(machine) : [''];
  for (const folder of resolvePathDirs(machine)) {
    // All endings are tried in one folder before the next: `x.CMD` in an earlier folder beats
    // `x.EXE` in a later one.
    for (const extension of extensions) {
      const candidate = join(folder, bin + extension);
      const found = statOf(candidate);
      if (found && !found.isDirectory()) return candidate;
    }
  }
  return null;
}

const windowsExtensions = ({ env }: Machine) => (env['PATHEXT'] || '.EXE;.CMD;.BAT').split(';');

export function looksExecutableOnWindows(path: string, machine: Machine = thisMachine()): boolean {
  const extension = extname(path).trim().toUpperCase();
  const known = windowsExtensions(machine).map((entry) => entry.trim().toUpperCase());
  return extension !== '' && known.includes(extension);
}
