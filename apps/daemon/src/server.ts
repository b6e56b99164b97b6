import type { Server } from 'node:http';
import { nodeHttp } from '@vantrel/platform/node-http';
import type { DesktopPdfExporter } from './projects/exchange/export/desktop-pdf.ts';
import { registerRoutes } from './routes.ts';
import { reportDisabledPlugins } from './runtimes/defs/codex.ts';
import { createApp, readAccessRules } from './startup/app.ts';
import { applySettings } from './startup/apply-settings.ts';
import { newDaemon } from './startup/daemon.ts';
import { failInterruptedRuns } from './startup/interrupted-runs.ts';
import { listen } from './startup/listening.ts';
import { openFolders } from './startup/open-folders.ts';
import { openServices } from './startup/services.ts';
import { endWithServer } from './startup/shutdown.ts';
import { startSchedules } from './unattended/schedules.ts';

export interface StartServerOptions {
  port?: number;
  host?: string;
  /** Resolve with a handle for a host that stops the daemon itself. */
  returnServer?: boolean;
  /** Prints a page as PDF in the desktop shell. */
  desktopPdfExporter?: DesktopPdfExporter;
}

export interface RunningDaemon {
  url: string;
  server: Server;
  /** Ends the active runs. The host closes the server at the same time. */
  shutdown: () => Promise<void>;
}

export function startServer(
  options: StartServerOptions & { returnServer: true },
): Promise<RunningDaemon>;
export function startServer(options?: StartServerOptions): Promise<string | RunningDaemon>;
export async function startServer(
  options: StartServerOptions = {},
): Promise<string | RunningDaemon> {
  const daemon = newDaemon(options);
  const access = readAccessRules(daemon);
  reportDisabledPlugins();
  const paths = openFolders(import.meta.dirname);
  const services = openServices(daemon, paths, options.desktopPdfExporter);
  const app = createApp(daemon, access);
  registerRoutes(app, services);

  const server = nodeHttp().createServer(app);
  const url = await listen(server, daemon);
  const shutdown = endWithServer(server, services);
  // Not earlier: a second daemon that finds its port taken must not end the first one's runs.
  failInterruptedRuns(services.db);
  startSchedules(services);
  void applySettings(services);

  if (options.returnServer) return { url, server, shutdown };
  console.log(`[vx] daemon listening on ${url}`);
  return url;
}
