import type { ChildProcess } from 'node:child_process';
import { endProcess } from '@vantrel/platform/processes';

const KILL_GRACE_MS = 2_000;

/** Ends the agent's process, unless the daemon has already signalled it. */
export async function stopAgent(child: ChildProcess): Promise<void> {
  if (!child.killed) await endProcess(child, KILL_GRACE_MS);
}
