export interface FlagSet {
  /** Flags that take a value. */
  string?: ReadonlySet<string>;
  /** Flags that stand alone. */
  boolean?: ReadonlySet<string>;
}

export type Flags = Record<string, string | true>;

/** Reads the "--name" words; all others are left to the command. */
export function parseFlags(args: readonly string[], set: FlagSet): Flags {
  const { string = new Set<string>(), boolean = new Set<string>() } = set;
  const anyFlag = string.size === 0 && boolean.size === 0;
  const flags: Flags = Object.create(null);
  for (let index = 0; index < args.length; index += 1) {
    const word = args[index] ?? '';
    if (!word.startsWith('--')) continue;
    const equals = word.indexOf('=');
    const name = word.slice(2, equals < 0 ? undefined : equals);
    if (!anyFlag && !string.has(name) && !boolean.has(name)) {
      throw new Error(`unknown flag: --${name}. Run with --help for the list of accepted flags.`);
    }
    const next = args[index + 1];
    if (equals >= 0) {
      flags[name] = word.slice(equals + 1);
    } else if (string.has(name)) {
      if (next === undefined) throw new Error(`flag --${name} requires a value`);
      flags[name] = next;
      index += 1;
    } else if (anyFlag && next !== undefined && !next.startsWith('--')) {
      flags[name] = next;
      index += 1;
    } else {
      flags[name] = true;
    }
  }
  return flags;
}

/** A flag's value, when it was given one. */
export const flagText = (flags: Flags, name: string): string | undefined => {
  const value = flags[name];
  return typeof value === 'string' ? value : undefined;
};

export const asksForHelp = (words: readonly string[]): boolean =>
  words[0] === 'help' || words.includes('-h') || words.includes('--help');

/** Whether a flag that stands alone was given; `--json=false` turns it off. */
export const isSet = (flags: Flags, name: string): boolean =>
  flags[name] === true || flags[name] === 'true';

export const positionalWords = (words: readonly string[]): string[] =>
  words.filter((word) => !word.startsWith('-'));
