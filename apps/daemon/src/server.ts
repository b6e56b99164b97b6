import { createServer, type Server } from 'node:http';
import express, { type Express } from 'express';
import { createRouteContext, type DaemonServices } from './context.ts';
import { createEventSinks } from './http/event-sinks.ts';
import { createSseResponse } from './http/event-stream.ts';
import { apiTokenGate, browserOriginGate } from './http/gates.ts';
import { configuredAllowedOrigins, isLoopbackHostname2 } from './http/origins.ts';
import { createSseErrorPayload } from './http/responses.ts';
import { createUploads } from './http/uploads.ts';
import { desktopResourcesPath, readCurrentAppVersionInfo } from './operations/app-version.ts';
import { decodeMultipartFilename, ensureProject, sanitizeName } from './projects/files/paths.ts';
import { registerRoutes } from './routes.ts';
import { createChatRun } from './runs/chat-run/start-chat-run.ts';
import { createChatRunService } from './runs/run-service.ts';
import { migrateLegacyDataDirSync } from './settings/legacy-data.ts';
import { type Daemon, reportedUrl } from './startup/daemon.ts';
import { createDataFolders, type DaemonPaths, prepareFolders } from './startup/folders.ts';
import { listen, resolveChatRunShutdownGraceMs } from './startup/listening.ts';
import { openDatabase } from './store/database.ts';
import { failInterruptedMessages } from './store/messages.ts';
import { getProject } from './store/projects.ts';
import { failInterruptedRoutineRuns } from './store/routines.ts';

export const DEFAULT_PORT = 7456;
const JSON_BODY_LIMIT = 4 * 1024 * 1024;

export interface StartServerOptions {
  port?: number;
  host?: string;
  /** Resolve with a handle for a host that stops the daemon itself. */
  returnServer?: boolean;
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
  const paths = openFolders();
  const services = openServices(daemon, paths);
  const app = createApp(daemon, access);
  registerRoutes(app, createRouteContext(services), paths);

  const server = createServer(app);
  const shutdown = onceOnly(() => shutdownDaemonRuns(services));
  server.on('close', () => void shutdown());
  const url = await listen(server, daemon);
  // Not earlier: a second daemon that finds its port taken must not end the first one's runs.
  endInterruptedRuns(services);
  if (options.returnServer) return { url, server, shutdown };
  console.log(`[vx] daemon listening on ${url}`);
  return url;
}

function newDaemon({ port = DEFAULT_PORT, host }: StartServerOptions): Daemon {
  return {
    bindHost: host ?? (process.env['VX_BIND_HOST'] || '127.0.0.1'),
    resolvedPort: port,
    daemonUrl: reportedUrl('127.0.0.1', port),
    daemonShuttingDown: false,
  };
}

interface AccessRules {
  extraOrigins: string[];
  apiToken: string;
}

/** Refuses a daemon that others could reach without a token. */
function readAccessRules({ bindHost }: Daemon): AccessRules {
  const extraOrigins = configuredAllowedOrigins();
  const apiToken = (process.env['VX_API_TOKEN'] ?? '').trim();
  if (!apiToken && !isLoopbackHostname2(bindHost)) {
    throw new Error(
      `VX_BIND_HOST=${bindHost} requires VX_API_TOKEN to be set. Generate one with \`openssl rand -hex 32\` and re-launch. (Loopback hosts 127.0.0.1 / ::1 / localhost do not need a token.)`,
    );
  }
  return { extraOrigins, apiToken };
}

function openFolders(): DaemonPaths {
  const paths = prepareFolders({
    serverFolder: import.meta.dirname,
    env: process.env,
    execPath: process.execPath,
    resourcesPath: desktopResourcesPath(),
    workingFolder: process.cwd(),
  });
  // Before the folders exist: a legacy folder is only taken over into an empty one.
  migrateLegacyDataDirSync({
    legacyDir: process.env['VX_LEGACY_DATA_DIR'],
    dataDir: paths.RUNTIME_DATA_DIR,
  });
  createDataFolders(paths);
  return paths;
}

function openServices(daemon: Daemon, paths: DaemonPaths): DaemonServices {
  const db = openDatabase(paths.PROJECT_ROOT, { dataDir: paths.RUNTIME_DATA_DIR });
  daemon.cachedAppVersion = readCurrentAppVersionInfo();
  const sinks = createEventSinks();
  const runs = createChatRunService({ createSseResponse, createSseErrorPayload });
  return {
    db,
    daemon,
    paths,
    sinks,
    uploads: createUploads({
      uploadDir: paths.UPLOAD_DIR,
      projectFolder: (id) => ensureProject(paths.PROJECTS_DIR, id, getProject(db, id)?.metadata),
      decodeMultipartFilename,
      sanitizeName,
    }),
    runs,
    startChatRun: createChatRun({ db, daemon, paths, sinks, runs }),
  };
}

/** Ends what a crashed daemon left marked as running. */
function endInterruptedRuns({ db }: DaemonServices): void {
  failInterruptedMessages(db);
  failInterruptedRoutineRuns(db);
}

function createApp(daemon: Daemon, { extraOrigins, apiToken }: AccessRules): Express {
  const app = express();
  // Stacks and paths of this machine stay out of error pages.
  app.set('env', 'production');
  app.disable('x-powered-by');
  app.use(express.json({ limit: JSON_BODY_LIMIT }));
  if (apiToken) app.use('/api', apiTokenGate(apiToken));
  const { bindHost } = daemon;
  const currentPort = () => daemon.resolvedPort;
  app.use('/api', browserOriginGate({ currentPort, bindHost, extraOrigins }));
  return app;
}

async function shutdownDaemonRuns({ daemon, runs }: DaemonServices): Promise<void> {
  daemon.daemonShuttingDown = true;
  await runs.shutdownActive({ graceMs: resolveChatRunShutdownGraceMs() });
}

/** The first call does the work; later ones complete at once. */
function onceOnly(task: () => Promise<void>): () => Promise<void> {
  let started = false;
  return async () => {
    if (started) return;
    started = true;
    await task();
  };
}
