import type { Server } from 'node:http';
import { flushCompileCache } from 'node:module';
import type { RunningDaemon } from '../../server.ts';
import { exitWhenDrained, exitWithMessage } from '../exit.ts';

/** One Ctrl-C under npm arrives twice: from the terminal and, passed on, from npm. */
const SAME_SIGNAL_MS = 100;
const IDLE_CLOSE_MS = 1000;
const FORCED_CLOSE_MS = 5000;
const COMPILED_CODE_SAVED_MS = 5000;

/** Runs a daemon inside this process; the first signal to end stops it. */
export async function startDaemonHere(port: number, host: string): Promise<string> {
  const { startServer } = await import('../../server.ts');
  const daemon = await startServer({ port, host, returnServer: true });
  stopOnSignals(daemon);
  // Node saves its compiled code at the exit, which a daemon that ends with its terminal never has.
  setTimeout(flushCompileCache, COMPILED_CODE_SAVED_MS).unref();
  return daemon.url;
}

export function checkPort(given: string | number | undefined): number {
  const port = Number(given);
  if (Number.isInteger(port) && port >= 0 && port <= 65_535) return port;
  return exitWithMessage(1, `invalid port: ${given ?? '(none)'}`);
}

function stopOnSignals({ server, shutdown }: RunningDaemon): void {
  let stoppingSince: number | undefined;
  const stop = () => {
    const now = performance.now();
    if (stoppingSince !== undefined) {
      if (now - stoppingSince > SAME_SIGNAL_MS) process.exit(0);
      return;
    }
    stoppingSince = now;
    void Promise.allSettled([closeServer(server), shutdown()]).then(() => exitWhenDrained(0));
  };
  process.on('SIGINT', stop);
  process.on('SIGTERM', stop);
  // Closing the terminal would end the daemon without its agents. Under `nohup` there is none.
  if (process.stdout.isTTY) process.on('SIGHUP', stop);
}

/** Open event streams would hold a server for ever, so they are cut after a while. */
function closeServer(server: Server): Promise<void> {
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
    server.close(finish);
  });
}
