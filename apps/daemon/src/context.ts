/*
 * Builds the one object through which route registrations reach the rest of the daemon. Things
 * made at startup, such as the database, the runs and the uploads, come in through `services`;
 * most other members are imported functions, gathered by subject. State that changes while the
 * daemon runs is handed on as a function or live reference, so that a route reads it at the time
 * of use.
 */
import { randomUUID } from 'node:crypto';
import { validateBaseUrl } from '@vantrel/contracts/base-url';
import {
  authorizeToolRequest,
  requestProjectOverride,
  requestRunOverride,
} from './agent-tools/access.ts';
import { desktopAuth } from './http/desktop-import-token.ts';
import { createSseResponse } from './http/event-stream.ts';
import { isLocalSameOrigin } from './http/gates.ts';
import { requireLocalDaemonRequest } from './http/local-guard.ts';
import { sendApiError } from './http/responses.ts';
import { sendMulterError } from './http/uploads.ts';
import { libraryResources } from './library/resources.ts';
import { PendingAuthCache } from './mcp/oauth/pending-auth.ts';
import { APP_VERSION_FALLBACK } from './operations/app-version.ts';
import { artifactChecks, documents } from './projects/documents/groups.ts';
import { sanitizeSlug } from './projects/exchange/artifacts/saved-artifacts.ts';
import { projectExports } from './projects/exchange/groups.ts';
import { finalizeDesignPackage } from './projects/exchange/hand-off/finalize-design-package.ts';
import { importClaudeDesignZip } from './projects/exchange/import/design-archive.ts';
import { projectFiles, subscribeFileEvents } from './projects/files/groups.ts';
import { detectEntryFile } from './projects/files/listing.ts';
import { isSafeId, projectDir } from './projects/files/paths.ts';
import { projectStore, status } from './projects/groups.ts';
import { agents } from './providers/groups.ts';
import { readAppConfig, writeAppConfig } from './settings/app-config.ts';
import { liveReference } from './startup/daemon.ts';
import type { DaemonServices } from './startup/services.ts';
import { conversations, templates } from './store/groups.ts';
import { readAnalyticsContext } from './telemetry/analytics/context.ts';
import { createFinalizedMessageTelemetryReporter } from './telemetry/traces/finalized-message.ts';

/** Joins the subsystems' groups; each registration takes just those it needs. */
export function createRouteContext(services: DaemonServices) {
  // `daemon` stays a whole object because its fields can change later. Taking `resolvedPort` or
  // `daemonShuttingDown` out here would fix the value it has while the context is built.
  const { db, daemon, paths, sinks, uploads, runs, startChatRun } = services;
  // Every call makes a new `PendingAuthCache` and calls `libraryResources` again. Routes that have
  // to see the same pending sign-ins must therefore share one context.
  return {
    db,
    daemon,
    paths,
    projectStore,
    projectFiles,
    documents,
    artifacts: { ...artifactChecks, sanitizeSlug },
    imports: { importClaudeDesignZip, projectDir, detectEntryFile },
    finalize: { finalizeDesignPackage },
    exports: {
      ...projectExports,
      desktopPdfExporter: services.desktopPdfExporter,
      daemonUrlRef: liveReference(() => daemon.daemonUrl),
    },
    validation: { isSafeId, validateBaseUrl },
    conversations,
    templates,
    status,
    resources: libraryResources(paths),
    appConfig: { readAppConfig, writeAppConfig },
    orbit: { orbitService: services.orbitService },
    routines: { routineService: services.routineService },
    design: {
      runs,
      analytics: services.analytics,
      // Asked anew on each call: until a version is cached the fallback is given, afterwards the
      // cached one.
      getAppVersion: () => daemon.cachedAppVersion?.version ?? APP_VERSION_FALLBACK,
      readAnalyticsContext,
    },
    telemetry: {
      reportFinalizedMessage: createFinalizedMessageTelemetryReporter({
        runs,
        db,
        dataDir: paths.RUNTIME_DATA_DIR,
        // Hands over the cached record itself, without the fallback used above, so the reporter
        // has to cope with its absence.
        appVersion: () => daemon.cachedAppVersion,
      }),
    },
    chat: { startChatRun },
    mcp: { pendingAuth: new PendingAuthCache() },
    auth: { ...desktopAuth, authorizeToolRequest, requestProjectOverride, requestRunOverride },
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

/**
 * Derived from the returned object, so a group added or renamed above changes the type with it,
 * and the compiler finds the registrations that no longer fit.
 */
export type RouteContext = ReturnType<typeof createRouteContext>;
