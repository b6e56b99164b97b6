export interface CommandInvocation {
  command: string;
  args: string[];
  /** The spawner must pass the arguments on as they stand, without quoting of its own. */
  windowsVerbatimArguments?: true;
}

type Environment = Readonly<Record<string, string | undefined>>;

/**
 * What to spawn for a command. Script shims on Windows (.cmd, .bat) start only through the command
 * interpreter; everything else is returned as it is.
 */
export function createCommandInvocation(
  {
    command,
    args = [],
    env = process.env,
  }: {
    command: string;
    args?: readonly string[];
    env?: Environment;
  },
  platform: NodeJS.Platform = process.platform,
): CommandInvocation {
  return platform === 'win32' && /\.(?:bat|cmd)$/i.test(command)
    ? buildCmdShimInvocation(command, args, env)
    : { command, args: [...args] };
}

export function buildCmdShimInvocation(
  command: string,
  args: readonly string[],
  env: Environment,
): CommandInvocation {
  const line = [command, ...args].map(quoteWindowsCommandArg).join(' ');
  return {
    command: env['ComSpec'] || process.env['ComSpec'] || 'cmd.exe',
    // /d: no AutoRun commands; /s: strip just the outermost quotes; /c: run the line, then exit.
    args: ['/d', '/s', '/c', `"${line}"`],
    windowsVerbatimArguments: true,
  };
}

/** Quotes one argument for the Windows command interpreter, so that `%` starts no variable. */
export function quoteWindowsCommandArg(value: string): string {
  if (value !== '' && !/[\s"&<>|^%]/.test(value)) return value;
  return inWindowsQuotes(value);
}

/** The same for an argument that needs its quotes whatever it holds. */
export const inWindowsQuotes = (value: string): string =>
  `"${value.replaceAll('"', '""').replaceAll('%', '"^%"')}"`;
