/*
 * Finds the command word, loads its handler and ends the process with the right exit code.
 * Handlers report an early end by throwing CommandEnd; other errors are printed here and exit with
 * 1. Words without a known command go to the default command.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { CommandEnd, exitWhenDrained, watchOutput } from './exit.ts';
import { positionalWords } from './flags.ts';

type Handler = (words: string[]) => Promise<void>;

/** Each family is loaded only when it is called: a client command starts in a blink. */
export const SUBCOMMAND_MAP: Readonly<Record<string, () => Promise<Handler>>> = {
  project: async () => (await import('./project/project.ts')).runProject,
  run: async () => (await import('./project/run.ts')).runRun,
  files: async () => (await import('./project/files.ts')).runFiles,
  conversation: async () => (await import('./project/conversation.ts')).runConversation,
  daemon: async () => (await import('./daemon/command.ts')).runDaemon,
};

export async function main(words: string[]): Promise<void> {
  // Has to come before anything is printed, so that an output error finds its listener.
  watchOutput();
  try {
    const [command] = positionalWords(words);
    const load = command && Object.hasOwn(SUBCOMMAND_MAP, command) && SUBCOMMAND_MAP[command];
    if (load) {
      const handler = await load();
      // Only the command word's first occurrence is removed; words before it stay in the list.
      await handler(words.toSpliced(words.indexOf(command), 1));
      // This ends the process, so the default command below is not reached after a handler.
      await exitWhenDrained(0);
    }
    const { runDefaultCommand } = await import('./start/default-command.ts');
    await runDefaultCommand(words);
  } catch (error) {
    if (error instanceof CommandEnd) await exitWhenDrained(error.exitCode);
    console.error(failureMessage(error));
    await exitWhenDrained(1);
  }
}
