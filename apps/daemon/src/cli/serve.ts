/*
 * Starts a daemon in the current process and ties the end of that process to its signals. The port
 * is checked before the server's modules are loaded, and the signal handlers are set once the
 * server runs. Stopping closes the HTTP server and shuts the daemon down side by side, then exits.
 */
import type { Server } from 'node:http';
import type { RunningDaemon } from '../server.ts';
import { exitWithMessage, ignoreClosedPipe } from './exit.ts';

const IDLE_CLOSE_MS = 1000;
const FORCED_CLOSE_MS = 5000;

/** Runs a daemon inside this process; the first SIGINT or SIGTERM stops it. */
export async function startDaemonHere(port: string | number, host: string): Promise<string> {
  const checkedPort = checkPort(port);
  ignoreClosedPipe();
  const { startServer } = await import('../server.ts');
  const daemon = await startServer({ port: checkedPort, host, returnServer: true });
  stopOnSignals(daemon);
  return daemon.url;
}

function checkPort(given: string | number): number {
  // `Number('')` is 0, so an empty text passes as port 0, while `80.5`, `abc` and 65536 are
  // refused.
  const port = Number(given);
  if (Number.isInteger(port) && port >= 0 && port <= 65_535) return port;
  return exitWithMessage(1, `invalid port: ${given}`);
}

function stopOnSignals({ server, shutdown }: RunningDaemon): void {
  let stopping = false;
  const stop = () => {
    if (stopping) process.exit(0);
    stopping = true;
    // `allSettled` waits for both and never rejects, so a failed shutdown still reaches the exit.
    void Promise.allSettled([closeServer(server), shutdown()]).then(() => process.exit(0));
  };
  process.on('SIGINT', stop);
  process.on('SIGTERM', stop);
}

/** Open event streams would hold a server for ever, so they are cut after a while. */
export function closeServer(server: Server): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(idle);
      clearTimeout(forced);
      server.closeIdleConnections();
      resolve();
    };
    const idle = setTimeout(() => server.closeIdleConnections(), IDLE_CLOSE_MS).unref();
    const forced = setTimeout(() => {
      server.closeAllConnections();
      finish();
    }, FORCED_CLOSE_MS).unref();
    // Calls `finish` once the last connection has ended. After a forced close it runs a second
    // time, which changes nothing: the timers are cleared and the promise is settled.
    server.close(finish);
  });
}
