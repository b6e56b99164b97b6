import { randomUUID } from 'node:crypto';
import type { EventSinks } from './http/event-sinks.ts';
import { createSseResponse } from './http/event-stream.ts';
import { isLocalSameOrigin } from './http/gates.ts';
import { requireLocalDaemonRequest } from './http/local-guard.ts';
import { sendApiError } from './http/responses.ts';
import { sendMulterError, type Uploads } from './http/uploads.ts';
import type { ChatRunService } from './runs/run-service.ts';
import { readAppConfig, writeAppConfig } from './settings/app-config.ts';
import { type Daemon, liveReference } from './startup/daemon.ts';
import type { DaemonPaths } from './startup/folders.ts';
import type { Database } from './store/database.ts';
import { conversations, projectStore, status, templates } from './store/groups.ts';

/** What `startServer` builds before any route exists. */
export interface DaemonServices {
  db: Database;
  daemon: Daemon;
  paths: DaemonPaths;
  sinks: EventSinks;
  uploads: Uploads;
  runs: ChatRunService;
}

/** Joins the subsystems' groups; each registration takes just those it needs. */
export function createRouteContext({ db, daemon, paths, sinks, uploads, runs }: DaemonServices) {
  return {
    db,
    daemon,
    paths,
    projectStore,
    conversations,
    templates,
    status,
    appConfig: { readAppConfig, writeAppConfig },
    design: { runs },
    http: {
      sendApiError,
      sendMulterError,
      createSseResponse,
      requireLocalDaemonRequest,
      isLocalSameOrigin,
      resolvedPortRef: liveReference(() => daemon.resolvedPort),
    },
    ids: { randomId: () => randomUUID(), randomUUID },
    uploads,
    events: { activeProjectEventSinks: sinks.activeProjectEventSinks },
    lifecycle: { isDaemonShuttingDown: () => daemon.daemonShuttingDown },
  };
}

export type RouteContext = ReturnType<typeof createRouteContext>;
