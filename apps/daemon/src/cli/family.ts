/*
 * Runs one subcommand out of a family's table. runFamily answers help first, then parses the
 * flags, settles the daemon's URL, makes a client and only then looks the subcommand up and calls
 * it. Help and usage errors leave by a thrown CommandEnd, so nothing after them runs.
 */
import { createDaemonClient, type DaemonClient } from './daemon-client.ts';
import { cliDaemonBaseUrl } from './daemon-url.ts';
import { CommandEnd, exitWithMessage } from './exit.ts';
import { asksForHelp, type FlagSet, type Flags, parseFlags, positionalWords } from './flags.ts';

export interface CommandCall {
  /** All words after the subcommand. */
  words: readonly string[];
  flags: Flags;
  daemon: DaemonClient;
}

export interface CommandFamily {
  /** The command word. */
  name: string;
  usage: string;
  flags: FlagSet;
  subcommands: Readonly<Record<string, (call: CommandCall) => Promise<void>>>;
}

/** Runs a subcommand that talks to a daemon. */
export async function runFamily(family: CommandFamily, words: readonly string[]): Promise<void> {
  answerHelp(words, family.usage);
  const [subcommand = '', ...rest] = words;
  const flags = parseFlags(rest, family.flags);
  const daemon = createDaemonClient(await cliDaemonBaseUrl(flags));
  // The own-property check keeps a word such as `constructor` from finding a member of
  // Object.prototype.
  const run = Object.hasOwn(family.subcommands, subcommand) && family.subcommands[subcommand];
  if (!run) exitWithMessage(2, `unknown subcommand: vx ${family.name} ${subcommand}`);
  await run({ words: rest, flags, daemon });
}

/** Prints the usage and ends the command when help was asked for, or nothing at all. */
export function answerHelp(words: readonly string[], usage: string): void {
  if (words.length > 0 && !asksForHelp(words)) return;
  console.log(usage);
  throw new CommandEnd(words.length > 0 ? 0 : 2);
}

/**
 * An empty word counts as missing: the usage is printed and the command ends with 2.
 */
export function onePositional(words: readonly string[], usage: string): string {
  return positionalWords(words)[0] || exitWithMessage(2, usage);
}

/**
 * Words beyond the second are ignored; an empty one of the two counts as missing.
 */
export function twoPositionals(words: readonly string[], usage: string): [string, string] {
  const [first, second] = positionalWords(words);
  return first && second ? [first, second] : exitWithMessage(2, usage);
}
