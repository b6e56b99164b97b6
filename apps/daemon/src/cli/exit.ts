import { failureMessage, isClosedPipe } from '@vantrel/platform/failure-text';

/** Ends a command with its exit code, after what it had to say was written. */
export class CommandEnd extends Error {
  readonly exitCode: number;
  constructor(exitCode: number) {
    super(`command ended with exit code ${exitCode}`);
    this.exitCode = exitCode;
  }
}

/** Codes of the structured errors that a caller can act on; any other code exits 1. */
export const RECOVERABLE_EXIT_CODES: Readonly<Record<string, number>> = {
  'daemon-not-running': 64,
  'plugin-not-found': 65,
  'snapshot-not-found': 65,
  'capabilities-required': 66,
  'missing-input': 67,
  'project-not-found': 68,
  'run-not-found': 69,
  'provider-not-configured': 70,
  'plugin-requires-daemon': 71,
  'snapshot-stale': 72,
  'genui-surface-awaiting': 73,
};

export interface StructuredError {
  code: string;
  message: string;
  data?: unknown;
}

export function exitWithStructuredError({ code, message, data = {} }: StructuredError): never {
  console.error(JSON.stringify({ error: { code, message, data } }));
  throw new CommandEnd(exitCodeOf(code) ?? 1);
}

export const exitCodeOf = (code: string): number | undefined =>
  Object.hasOwn(RECOVERABLE_EXIT_CODES, code) ? RECOVERABLE_EXIT_CODES[code] : undefined;

/** Prints a usage error or a failure on standard error and ends the command. */
export function exitWithMessage(exitCode: number, message: string): never {
  console.error(message);
  throw new CommandEnd(exitCode);
}

let lostOutput: Error | undefined;

/** A reader that has gone is no failure; output that could not be written (a full disk) is one. */
export function watchOutput(): void {
  process.stderr.on('error', () => {});
  process.stdout.on('error', (error) => {
    if (!isClosedPipe(error)) lostOutput ??= error;
  });
}

/** Writes and waits until it is taken; ends the command quietly once nobody reads any more. */
export function writeOut(data: string | Uint8Array): Promise<void> {
  return new Promise((resolve, reject) => {
    process.stdout.write(data, (error) => {
      if (error) reject(isClosedPipe(error) ? new CommandEnd(0) : error);
      else resolve();
    });
  });
}

/** Ends the process once everything printed has left it; a pipe may hold more than it took yet. */
export async function exitWhenDrained(exitCode: number): Promise<never> {
  await Promise.all([drained(process.stdout), drained(process.stderr)]);
  if (lostOutput && exitCode === 0) {
    console.error(`output lost: ${failureMessage(lostOutput)}`);
    process.exit(1);
  }
  process.exit(exitCode);
}

const drained = (stream: NodeJS.WriteStream): Promise<void> =>
  new Promise((resolve) => {
    if (stream.destroyed || !stream.writable) resolve();
    else stream.write('', () => resolve());
  });
