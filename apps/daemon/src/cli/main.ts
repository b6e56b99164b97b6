import { failureMessage } from '@vantrel/platform/failure-text';
import { CommandEnd, endOnClosedPipe, exitWhenDrained } from './exit.ts';

type Handler = (words: string[]) => Promise<void>;

/** Each family is loaded only when it is called: a client command starts in a blink. */
export const SUBCOMMAND_MAP: Readonly<Record<string, () => Promise<Handler>>> = {};

export async function main(words: string[]): Promise<void> {
  try {
    const command = words.find((word) => !word.startsWith('-'));
    const load = command && Object.hasOwn(SUBCOMMAND_MAP, command) && SUBCOMMAND_MAP[command];
    if (load) {
      endOnClosedPipe();
      const handler = await load();
      await handler(words.toSpliced(words.indexOf(command), 1));
      await exitWhenDrained(0);
    }
    const { runDefaultCommand } = await import('./default-command.ts');
    await runDefaultCommand(words);
  } catch (error) {
    if (error instanceof CommandEnd) await exitWhenDrained(error.exitCode);
    console.error(failureMessage(error));
    await exitWhenDrained(1);
  }
}
