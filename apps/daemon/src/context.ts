import { randomUUID } from 'node:crypto';
import {
  authorizeToolRequest,
  requestProjectOverride,
  requestRunOverride,
} from './agent-tools/access.ts';
import type { EventSinks } from './http/event-sinks.ts';
import { createSseResponse } from './http/event-stream.ts';
import { isLocalSameOrigin } from './http/gates.ts';
import { requireLocalDaemonRequest } from './http/local-guard.ts';
import { sendApiError } from './http/responses.ts';
import { sendMulterError, type Uploads } from './http/uploads.ts';
import { buildDocumentPreview } from './projects/documents/preview/document-preview.ts';
import { projectFiles, subscribeFileEvents } from './projects/files/groups.ts';
import { validateArtifactManifestInput } from './projects/files/manifests.ts';
import { projectStore, status } from './projects/groups.ts';
import { agents } from './providers/groups.ts';
import type { StartChatRun } from './runs/chat-run/start-chat-run.ts';
import type { ChatRunService } from './runs/run-service.ts';
import { readAppConfig, writeAppConfig } from './settings/app-config.ts';
import { type Daemon, liveReference } from './startup/daemon.ts';
import type { DaemonPaths } from './startup/folders.ts';
import type { Database } from './store/database.ts';
import { conversations, templates } from './store/groups.ts';

/** What `startServer` builds before any route exists. */
export interface DaemonServices {
  db: Database;
  daemon: Daemon;
  paths: DaemonPaths;
  sinks: EventSinks;
  uploads: Uploads;
  runs: ChatRunService;
  startChatRun: StartChatRun;
}

/** Joins the subsystems' groups; each registration takes just those it needs. */
export function createRouteContext(services: DaemonServices) {
  const { db, daemon, paths, sinks, uploads, runs, startChatRun } = services;
  return {
    db,
    daemon,
    paths,
    projectStore,
    projectFiles,
    documents: { buildDocumentPreview },
    artifacts: { validateArtifactManifestInput },
    conversations,
    templates,
    status,
    appConfig: { readAppConfig, writeAppConfig },
    design: { runs },
    chat: { startChatRun },
    auth: { authorizeToolRequest, requestProjectOverride, requestRunOverride },
    agents,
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
    events: { subscribeFileEvents, activeProjectEventSinks: sinks.activeProjectEventSinks },
    lifecycle: { isDaemonShuttingDown: () => daemon.daemonShuttingDown },
  };
}

export type RouteContext = ReturnType<typeof createRouteContext>;
