import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';

/** How long what a stopped program has started may take to end before it is killed. */
const LEFTOVER_GRACE_MS = 2000;

/**
 * Starts a program whose `kill` also reaches all that it has started: npm installs many agents as a
 * small program that starts the real one, and dies without passing a signal on.
 */
export function spawnTree(
  file: string,
  args: readonly string[],
  options: SpawnOptions,
): ChildProcess {
  // Windows has no process groups: there, a signal ends the program alone.
  if (process.platform === 'win32') return spawn(file, args, options);
  const child = spawn(file, args, { ...options, detached: true });
  const { pid } = child;
  if (pid === undefined) return child;
  const killAlone = child.kill.bind(child);
  child.kill = (signal = 'SIGTERM') => {
    if (child.exitCode !== null || child.signalCode !== null) return false;
    signalGroup(pid, signal);
    return killAlone(0); // Sends nothing, and notes that the child was signalled.
  };
  child.once('exit', () => {
    if (child.killed) endLeftovers(pid);
  });
  return child;
}

function endLeftovers(group: number): void {
  if (!signalGroup(group, 0)) return;
  const kill = () => signalGroup(group, 'SIGKILL');
  process.once('exit', kill);
  setTimeout(() => {
    process.off('exit', kill);
    kill();
  }, LEFTOVER_GRACE_MS).unref();
}

/** False when nothing is left in the group. */
function signalGroup(group: number, signal: NodeJS.Signals | number): boolean {
  try {
    return process.kill(-group, signal);
  } catch {
    return false; // All have ended already.
  }
}
