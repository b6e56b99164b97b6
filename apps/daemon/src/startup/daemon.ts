import type { AppVersionInfo } from '../operations/app-version.ts';

/** The few values that change while a daemon runs, read at the moment of use. */
export interface Daemon {
  readonly bindHost: string;
  /** The port asked for, then the port bound. */
  resolvedPort: number;
  daemonUrl: string;
  daemonShuttingDown: boolean;
  cachedAppVersion?: AppVersionInfo;
}

export const DEFAULT_PORT = 7456;

export function newDaemon({
  port = DEFAULT_PORT,
  host = process.env['VX_BIND_HOST'] || '127.0.0.1',
}: {
  port?: number;
  host?: string;
}): Daemon {
  return {
    bindHost: host,
    resolvedPort: port,
    daemonUrl: reportedUrl('127.0.0.1', port),
    daemonShuttingDown: false,
  };
}

/** A value that route modules read while handling a request, not when they are registered. */
export interface LiveReference<T> {
  readonly current: T;
}

export const liveReference = <T>(read: () => T): LiveReference<T> => ({
  get current() {
    return read();
  },
});

const isWildcard = (host: string) => host === '0.0.0.0' || host === '::';

/** Where this machine's clients reach a daemon bound to `bindHost`. */
export function reportedUrl(bindHost: string, port: number): string {
  const host = isWildcard(bindHost) ? '127.0.0.1' : bindHost;
  return `http://${host.includes(':') ? `[${host}]` : host}:${port}`;
}
