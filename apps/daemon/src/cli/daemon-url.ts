import { DEFAULT_PORT } from '../startup/daemon.ts';
import { type Flags, flagText } from './flags.ts';

export const DEFAULT_DAEMON_URL = `http://127.0.0.1:${DEFAULT_PORT}`;

export interface DaemonUrlOptions {
  flagUrl?: string | undefined;
  env?: NodeJS.ProcessEnv;
}

/** Where to look for the daemon: the flag, then the environment, then its default address. */
export async function resolveDaemonUrl(options: DaemonUrlOptions = {}): Promise<string> {
  const { flagUrl, env = process.env } = options;
  return flagUrl || env['VX_DAEMON_URL'] || DEFAULT_DAEMON_URL;
}

export const cliDaemonUrl = (flags: Flags): Promise<string> =>
  resolveDaemonUrl({ flagUrl: flagText(flags, 'daemon-url') });

/** The same without its final slash, for joining with a route's path. */
export const cliDaemonBaseUrl = async (flags: Flags): Promise<string> =>
  (await cliDaemonUrl(flags)).replace(/\/$/, '');
