/**
 * The value of a command-line flag, written as `--flag value` or `--flag=value`; null without one.
 * The first occurrence decides, and the next argument counts whatever it looks like.
 */
export function readFlagValue(args: readonly string[], flagName: string): string | null {
  const joined = `${flagName}=`;
  for (const [index, arg] of args.entries()) {
    if (arg === flagName) return args[index + 1] ?? null;
    if (arg.startsWith(joined)) return arg.slice(joined.length);
  }
  return null;
}
