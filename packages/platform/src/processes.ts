import type { ChildProcess } from 'node:child_process';
import { setTimeout as sleep } from 'node:timers/promises';
import { errorCode } from './failure-text.ts';
import { spawnTree } from './process-tree.ts';

export interface CommandOptions {
  cwd?: string;
  env?: NodeJS.ProcessEnv;
  /** Written to standard input, which is closed after it; without it, standard input is empty. */
  input?: string | Uint8Array;
  timeoutMs: number;
  /** Most bytes taken of standard output, and of standard error. */
  maxOutputBytes: number;
  /** How long a stopped command may take to end by itself before it is killed. */
  graceMs?: number;
  /** Wait only this long for a stopped command to end; it is killed behind the caller. */
  leaveAfterMs?: number;
  windowsVerbatimArguments?: boolean;
}

export interface CommandResult {
  code: number | null;
  signal: NodeJS.Signals | null;
  stdout: string;
  stderr: string;
  timedOut: boolean;
  overflowed: boolean;
  /** Why the command could not start; nothing else is set then. */
  error?: Error;
}

const DEFAULT_GRACE_MS = 2000;
/** How long output may still arrive after the exit, when a grandchild holds the pipes open. */
const DRAIN_MS = 250;

/** True also for a child that never started. */
export function hasExited(child: ChildProcess): boolean {
  return child.pid === undefined || child.exitCode !== null || child.signalCode !== null;
}

/** SIGTERM, and SIGKILL when the child still runs after the grace. Resolves once it has exited. */
export function endProcess(child: ChildProcess, graceMs: number): Promise<void> {
  if (hasExited(child)) return Promise.resolve();
  return new Promise((resolve) => {
    const timer = setTimeout(() => child.kill('SIGKILL'), graceMs).unref();
    child.once('exit', () => {
      clearTimeout(timer);
      resolve();
    });
    child.kill('SIGTERM');
  });
}

/**
 * Runs a program to its end without a shell and gives what it printed. Past its time or output
 * limit it is ended. Never rejects, and without `leaveAfterMs` resolves only when the child is gone.
 */
export function runCommand(
  file: string,
  args: readonly string[],
  options: CommandOptions,
): Promise<CommandResult> {
  return new Promise((resolve) => {
    const result: CommandResult = {
      code: null,
      signal: null,
      stdout: '',
      stderr: '',
      timedOut: false,
      overflowed: false,
    };
    let child: ChildProcess;
    try {
      child = spawnTree(file, args, {
        cwd: options.cwd,
        env: options.env,
        stdio: [options.input === undefined ? 'ignore' : 'pipe', 'pipe', 'pipe'],
        windowsHide: true,
        windowsVerbatimArguments: options.windowsVerbatimArguments,
      });
    } catch (error) {
      resolve({ ...result, error: error instanceof Error ? error : new Error(String(error)) });
      return;
    }
    endWithProcess(child);

    let leave: NodeJS.Timeout | undefined;
    const stop = () => {
      void endProcess(child, options.graceMs ?? DEFAULT_GRACE_MS);
      if (options.leaveAfterMs === undefined) return;
      leave ??= setTimeout(
        () => resolve({ ...result, stdout: stdout(), stderr: stderr() }),
        options.leaveAfterMs,
      );
    };
    const overflow = () => {
      result.overflowed = true;
      stop();
    };
    const stdout = collect(child.stdout, options.maxOutputBytes, overflow);
    const stderr = collect(child.stderr, options.maxOutputBytes, overflow);
    const timer = setTimeout(() => {
      // After a busy stretch of this process, an exit that came in time may still wait to be noticed.
      setImmediate(() => {
        if (hasExited(child)) return;
        result.timedOut = true;
        stop();
      });
    }, options.timeoutMs);

    child.on('error', (error) => {
      if (child.pid !== undefined) return; // a signal that could not be sent, not a failed start
      clearTimeout(timer);
      resolve({ ...result, error });
    });
    child.once('exit', (code, signal) => {
      clearTimeout(timer);
      clearTimeout(leave);
      const drain = setTimeout(() => {
        // One more turn of the event loop reads what already waits in the pipes.
        setImmediate(() => {
          child.stdout?.destroy();
          child.stderr?.destroy();
        });
      }, DRAIN_MS);
      child.once('close', () => {
        clearTimeout(drain);
        resolve({ ...result, code, signal, stdout: stdout(), stderr: stderr() });
      });
    });
    // A command that ends without reading its input closes the pipe; its exit tells the rest.
    child.stdin?.on('error', () => {});
    child.stdin?.end(options.input);
  });
}

const running = new Set<ChildProcess>();
let endsWithProcess = false;

/** Kills the child when this process exits first, whatever made it exit. */
export function endWithProcess(child: ChildProcess): void {
  if (child.pid === undefined) return; // it could not start and will never exit
  running.add(child);
  child.once('exit', () => running.delete(child));
  if (endsWithProcess) return;
  endsWithProcess = true;
  process.once('exit', () => {
    for (const command of running) command.kill('SIGKILL');
  });
}

/** Keeps the first `maxBytes` of a stream and drops the rest; returns a reader of the text. */
function collect(
  stream: NodeJS.ReadableStream | null,
  maxBytes: number,
  onOverflow: () => void,
): () => string {
  const chunks: Buffer[] = [];
  let left = maxBytes;
  stream?.on('data', (chunk: Buffer) => {
    if (left < 0) return;
    if (left > 0) chunks.push(chunk.subarray(0, left));
    left -= chunk.byteLength;
    if (left < 0) onOverflow();
  });
  return () => Buffer.concat(chunks).toString('utf8');
}

export interface StopResult {
  alreadyStopped: boolean;
  /** Highest first, as are the other lists. */
  matchedPids: number[];
  forcedPids: number[];
  remainingPids: number[];
  stoppedPids: number[];
}

const POLL_MS = 100;

/** Zero and negative ids address whole process groups: they never name a process here. */
function isProcessId(pid: unknown): pid is number {
  return typeof pid === 'number' && Number.isInteger(pid) && pid > 0 && pid < 2 ** 31;
}

/** Also true for a process of another user, which may not be signalled. */
export function isProcessAlive(pid: unknown): boolean {
  if (!isProcessId(pid)) return false;
  try {
    return process.kill(pid, 0);
  } catch (error) {
    return !isNoSuchProcess(error);
  }
}

/** A process that is gone is passed over; any other failure is raised at once. */
export function signalProcesses(pids: readonly number[], signal: NodeJS.Signals): void {
  for (const pid of pids.filter(isProcessId)) {
    try {
      process.kill(pid, signal);
    } catch (error) {
      if (!isNoSuchProcess(error)) throw error;
    }
  }
}

function isNoSuchProcess(error: unknown): boolean {
  return errorCode(error) === 'ESRCH';
}

export async function waitForProcessExit(pid: number, timeoutMs = 5000): Promise<boolean> {
  return (await waitForProcessesToExit([pid], timeoutMs)).length === 0;
}

/** Resolves with the ids still alive after the time, or with none as soon as all are gone. */
export async function waitForProcessesToExit(
  pids: readonly number[],
  timeoutMs = 5000,
): Promise<number[]> {
  const deadline = performance.now() + timeoutMs;
  for (;;) {
    const alive = pids.filter(isProcessAlive);
    const left = deadline - performance.now();
    if (alive.length === 0 || left <= 0) return alive;
    await sleep(Math.min(POLL_MS, left));
  }
}

/** SIGTERM to all, then SIGKILL to those that are still alive after the grace. */
export async function stopProcesses(pids: readonly unknown[], graceMs = 5000): Promise<StopResult> {
  const matchedPids = [...new Set(pids.filter(isProcessId))]
    .filter((pid) => pid !== process.pid)
    .sort((left, right) => right - left);
  signalProcesses(matchedPids, 'SIGTERM');
  const forcedPids = await waitForProcessesToExit(matchedPids, graceMs);
  signalProcesses(forcedPids, 'SIGKILL');
  const remainingPids = await waitForProcessesToExit(forcedPids, graceMs);
  return {
    alreadyStopped: matchedPids.length === 0,
    matchedPids,
    forcedPids,
    remainingPids,
    stoppedPids: matchedPids.filter((pid) => !remainingPids.includes(pid)),
  };
}
