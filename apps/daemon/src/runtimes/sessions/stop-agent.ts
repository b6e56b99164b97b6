import type { ChildProcess } from 'node:child_process';
import { endProcess } from '@vantrel/platform/processes';

const KILL_GRACE_MS = 2_000;

/** A session that got the whole answer stops a process that stays; that is no failure of it. */
export const endedBySession = (
  turnCompleted: boolean,
  code: number | null,
  signal: string | null,
): boolean => turnCompleted && code === null && (signal === 'SIGTERM' || signal === 'SIGKILL');

/** Ends the agent's process, unless the daemon has already signalled it. */
export async function stopAgent(child: ChildProcess): Promise<void> {
  if (!child.killed) await endProcess(child, KILL_GRACE_MS);
}
