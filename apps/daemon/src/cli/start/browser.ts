/*
 * Picks the system's command for opening a URL and launches it without waiting for it. The choice
 * is a function of platform, URL and environment alone, so it can be checked without starting a
 * process. A launch can fail by throwing or by a later `error` event, and both ways lead to the
 * same report.
 */
import { type ChildProcess, type SpawnOptions, spawn } from 'node:child_process';
import { inWindowsQuotes } from '@vantrel/platform/command-invocation';
import { failureMessage } from '@vantrel/platform/failure-text';

export interface BrowserInvocation {
  command: string;
  args: string[];
  options: SpawnOptions;
}

export function createBrowserOpenInvocation(
  platform: NodeJS.Platform,
  url: string,
  env: NodeJS.ProcessEnv,
): BrowserInvocation {
  const options: SpawnOptions = { detached: true, stdio: 'ignore' };
  if (platform === 'darwin') return { command: 'open', args: [url], options };
  if (platform !== 'win32') return { command: 'xdg-open', args: [url], options };
  // `start` takes its first quoted word for a title.
  const line = `start "" ${inWindowsQuotes(url)}`;
  // `/d` skips AutoRun commands, and `/s` makes cmd.exe strip just the outermost quotes, which is
  // why the whole line gets a pair of its own. Without verbatim arguments Node would escape the
  // inner quotes.
  return {
    command: env['ComSpec'] ?? env['COMSPEC'] ?? 'cmd.exe',
    args: ['/d', '/s', '/c', `"${line}"`],
    options: { ...options, windowsHide: true, windowsVerbatimArguments: true },
  };
}

export interface BrowserReplacements {
  platform?: NodeJS.Platform;
  launch?: typeof spawn;
  warn?: (line: string) => void;
  env?: NodeJS.ProcessEnv;
}

/** Opens the system's browser; when there is none, a warning is all that happens. */
export function openBrowser(
  url: string,
  replacements: BrowserReplacements = {},
): ChildProcess | undefined {
  const { platform = process.platform, launch = spawn, env = process.env } = replacements;
  const { warn = console.error } = replacements;
  const report = (error: unknown) => {
    warn(`[vx] failed to open browser: ${failureMessage(error)}`);
  };
  const { command, args, options } = createBrowserOpenInvocation(platform, url, env);
  try {
    const child = launch(command, args, options);
    // An `error` event without a listener would be thrown and could end the daemon.
    child.on('error', report);
    child.unref();
    return child;
  } catch (error) {
    report(error);
    return undefined;
  }
}
