import { type ChildProcess, type SpawnOptions, spawn, spawnSync } from 'node:child_process';

/** How long what a stopped program has started may take to end before it is killed. */
const LEFTOVER_GRACE_MS = 2000;
const TASKKILL_TIMEOUT_MS = 5000;

/**
 * Starts a program whose `kill` also reaches all that it has started: npm installs many agents as a
 * small program that starts the real one, and dies without passing a signal on.
 */
export function spawnTree(
  file: string,
  args: readonly string[],
  options: SpawnOptions,
  platform: NodeJS.Platform = process.platform,
): ChildProcess {
  if (platform === 'win32') return spawnWindowsTree(file, args, options);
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

/** Windows has neither process groups nor signals: there, whatever is sent ends the tree at once. */
function spawnWindowsTree(
  file: string,
  args: readonly string[],
  options: SpawnOptions,
): ChildProcess {
  const child = spawn(file, args, options);
  const killAlone = child.kill.bind(child);
  child.kill = (signal = 'SIGTERM') => {
    // Sends nothing, and notes that the child was signalled.
    if (!killAlone(0)) return false;
    if (signal === 0) return true;
    // Told as Node tells it of a process that it ended itself, not as the exit code of a failure.
    child.prependOnceListener('exit', () =>
      Object.assign(child, { exitCode: null, signalCode: signal }),
    );
    // Waited for, since this process may be about to exit itself.
    const { error } = spawnSync('taskkill', ['/pid', String(child.pid), '/t', '/f'], {
      timeout: TASKKILL_TIMEOUT_MS,
      windowsHide: true,
    });
    // At least the program itself. One that is ending already would refuse, which is an error event.
    if (error) killAlone(signal);
    return true;
  };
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
