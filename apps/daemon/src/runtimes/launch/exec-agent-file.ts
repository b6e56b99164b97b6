import { createCommandInvocation } from '@vantrel/platform/command-invocation';
import { runCommand } from '@vantrel/platform/processes';
import type { ProcessEnv } from '../types.ts';

export interface ExecAgentOptions {
  env?: ProcessEnv;
  timeoutMs: number;
  /** Of standard output, and of standard error. */
  maxOutputBytes?: number;
}

/** A program that could not start, failed, or passed a limit. */
export class ExecAgentError extends Error {
  override name = 'ExecAgentError';
  /** The system's code when it could not start ("ENOENT"), else the exit code. */
  readonly code: string | number | null;
  readonly signal: NodeJS.Signals | null;
  readonly stdout: string;
  readonly stderr: string;

  constructor(
    message: string,
    end: Partial<Pick<ExecAgentError, 'code' | 'signal' | 'stdout' | 'stderr'>> = {},
  ) {
    super(message);
    this.code = end.code ?? null;
    this.signal = end.signal ?? null;
    this.stdout = end.stdout ?? '';
    this.stderr = end.stderr ?? '';
  }
}

/** How long past its limit a program may take to end before the caller stops waiting. */
const ENDING_MS = 400;

/** Runs an agent program to its end and gives what it printed; rejects with `ExecAgentError`. */
export async function execAgentFile(
  command: string,
  args: readonly string[],
  { env = process.env, timeoutMs, maxOutputBytes = 1024 * 1024 }: ExecAgentOptions,
): Promise<{ stdout: string; stderr: string }> {
  const invocation = createCommandInvocation({ command, args, env });
  const result = await runCommand(invocation.command, invocation.args, {
    env,
    timeoutMs,
    maxOutputBytes,
    leaveAfterMs: ENDING_MS,
    ...(invocation.windowsVerbatimArguments && { windowsVerbatimArguments: true }),
  });

  if (result.error) {
    const code = 'code' in result.error ? String(result.error.code) : null;
    throw new ExecAgentError(result.error.message, { code });
  }
  if (result.timedOut) {
    throw new ExecAgentError(`${command} did not answer within ${timeoutMs}ms`, result);
  }
  if (result.overflowed) {
    throw new ExecAgentError(`${command} printed more than ${maxOutputBytes} bytes`, result);
  }
  if (result.code !== 0) {
    const end = result.code === null ? `signal ${result.signal}` : `code ${result.code}`;
    throw new ExecAgentError(`${command} ended with ${end}`, result);
  }
  return { stdout: result.stdout, stderr: result.stderr };
}
