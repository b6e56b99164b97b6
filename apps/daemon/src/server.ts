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
import type { DesktopPdfExporter } from './projects/exchange/export/desktop-pdf.ts';
import { decodeMultipartFilename, ensureProject, sanitizeName } from './projects/files/paths.ts';
import { registerRoutes } from './routes.ts';
import { createChatRun } from './runs/chat-run/start-chat-run.ts';
import { createChatRunService } from './runs/run-service.ts';
import { detectAgents } from './runtimes/detection/detect-agents.ts';
import { type AppConfig, readAppConfig } from './settings/app-config.ts';
import { migrateLegacyDataDirSync } from './settings/legacy-data.ts';
import { type Daemon, reportedUrl } from './startup/daemon.ts';
import { createDataFolders, type DaemonPaths, prepareFolders } from './startup/folders.ts';
import { listen, resolveChatRunShutdownGraceMs } from './startup/listening.ts';
import { openDatabase } from './store/database.ts';
import { failInterruptedMessages } from './store/messages.ts';
import { getProject } from './store/projects.ts';
import { failInterruptedRoutineRuns } from './store/routines.ts';
import { createAnalyticsService } from './telemetry/analytics/service.ts';
import { createSchedules } from './unattended/schedules.ts';
import { onLocalTimeZoneChange } from './unattended/wall-times.ts';

export const DEFAULT_PORT = 7456;
const JSON_BODY_LIMIT = 4 * 1024 * 1024;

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
  const paths = openFolders();
  const services = openServices(daemon, paths);
  const app = createApp(daemon, access);
  const { desktopPdfExporter } = options;
  registerRoutes(app, createRouteContext({ ...services, desktopPdfExporter }), paths);

  const server = createServer(app);
  const shutdown = onceOnly(() => shutdownDaemonRuns(services));
  server.on('close', async () => {
    await shutdown();
    stopSchedules(services);
  });
  const url = await listen(server, daemon);
  // Not earlier: a second daemon that finds its port taken must not end the first one's runs.
  endInterruptedRuns(services);
  startSchedules(services);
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

function reportDisabledPlugins(): void {
  if (process.env['VX_CODEX_DISABLE_PLUGINS'] === '1') {
    console.log('[vx] Codex plugins disabled via VX_CODEX_DISABLE_PLUGINS=1');
  }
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
  const startChatRun = createChatRun({ db, daemon, paths, sinks, runs });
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
    startChatRun,
    analytics: createAnalyticsService(paths.RUNTIME_DATA_DIR),
    ...createSchedules({ db, daemon, paths, sinks, runs, startChatRun }),
  };
}

/** Ends what a crashed daemon left marked as running. */
function endInterruptedRuns({ db }: DaemonServices): void {
  failInterruptedMessages(db);
  failInterruptedRoutineRuns(db);
}

/** The routines and the daily digest run by themselves from here on. */
function startSchedules(services: DaemonServices): void {
  const { orbitService, routineService } = services;
  routineService.start();
  onLocalTimeZoneChange(() => {
    orbitService.rearm();
    routineService.rescheduleAll();
  });
  void applySettings(services);
}

/** Also asks the agent programs ahead of the first client that wants to know them. */
async function applySettings({ orbitService, paths }: DaemonServices): Promise<void> {
  const config = await readAppConfig(paths.RUNTIME_DATA_DIR).catch((): AppConfig => ({}));
  orbitService.configure(config.orbit);
  // Clients ask again, and are told what is wrong.
  await detectAgents(config.agentCliEnv).catch(() => {});
}

function stopSchedules({ orbitService, routineService }: DaemonServices): void {
  orbitService.stop();
  routineService.stop();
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

async function shutdownDaemonRuns({ daemon, runs, analytics }: DaemonServices): Promise<void> {
  daemon.daemonShuttingDown = true;
  await runs.shutdownActive({ graceMs: resolveChatRunShutdownGraceMs() });
  await analytics.shutdown();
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
