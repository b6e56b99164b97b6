/*
 * Starts the server on the daemon's port and host, then writes the bound port and the URL back
 * into the same object for later readers. With port 0 the system chooses one, so only the server's
 * address tells the real number.
 */
import type { Server } from 'node:http';
import { type Daemon, reportedUrl } from './daemon.ts';

/** Listens and settles the daemon's port and URL. */
export function listen(server: Server, daemon: Daemon): Promise<string> {
  return new Promise((resolve, reject) => {
    server.once('error', reject);
    server.listen(daemon.resolvedPort, daemon.bindHost, () => {
      // From here on the promise no longer listens for server errors.
      server.off('error', reject);
      const address = server.address();
      if (typeof address !== 'object' || !address?.port) {
        reject(
          new Error(
            `[vx] daemon failed to resolve listening port (address=${JSON.stringify(address)})`,
          ),
        );
        return;
      }
      daemon.resolvedPort = address.port;
      daemon.daemonUrl = reportedUrl(daemon.bindHost, address.port);
      resolve(daemon.daemonUrl);
    });
  });
}
