import type { ChildProcess } from 'node:child_process';
import { hasExited } from '@vantrel/platform/processes';

/** False when the process is already gone or can't be signalled. */
export function signalChild(child: ChildProcess, signal: NodeJS.Signals): boolean {
  return !hasExited(child) && child.kill(signal);
}

/** True once the process has ended, false when the time passes first. */
export function waitForChildExit(child: ChildProcess | null, timeoutMs: number): Promise<boolean> {
  if (!child || hasExited(child)) return Promise.resolve(true);
  return new Promise((resolve) => {
    const settle = (exited: boolean) => {
      clearTimeout(timer);
      child.off('exit', onExit);
      child.off('close', onExit);
      resolve(exited);
    };
    const onExit = () => settle(true);
    const timer = setTimeout(() => settle(false), timeoutMs).unref();
    child.once('exit', onExit);
    child.once('close', onExit);
  });
}

/** Waits for a process that has been told to end, and kills it when it doesn't. */
export async function reapChild(child: ChildProcess, graceMs: number): Promise<void> {
  if (await waitForChildExit(child, graceMs)) return;
  signalChild(child, 'SIGKILL');
  await waitForChildExit(child, 500);
}
