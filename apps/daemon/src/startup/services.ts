/*
 * Builds the long-lived services in order of their needs: the database, the event sinks and the
 * run service come first, then what is made from them. The parts receive the same `daemon` object
 * and not copies of its values, so a port settled later reaches them too. Code for starting a chat
 * run is imported only when it is asked for.
 */
import { onDemand } from '@vantrel/platform/on-demand';
import { createEventSinks, type EventSinks } from '../http/event-sinks.ts';
import { createSseResponse } from '../http/event-stream.ts';
import { createSseErrorPayload } from '../http/responses.ts';
import { createUploads, type Uploads } from '../http/uploads.ts';
import { readCurrentAppVersionInfo } from '../operations/app-version.ts';
import type { DesktopPdfExporter } from '../projects/exchange/export/desktop-pdf.ts';
import { decodeMultipartFilename, ensureProject, sanitizeName } from '../projects/files/paths.ts';
import type { StartChatRun } from '../runs/chat-run/start-chat-run.ts';
import { type ChatRunService, createChatRunService } from '../runs/run-service.ts';
import { saveUnsavedAnswer } from '../runs/unsaved-answer.ts';
import { type Database, openDatabase } from '../store/database.ts';
import { getProject } from '../store/projects.ts';
import { type AnalyticsService, createAnalyticsService } from '../telemetry/analytics/service.ts';
import { createSchedules, type Schedules } from '../unattended/schedules.ts';
import type { Daemon } from './daemon.ts';
import type { DaemonPaths } from './folders.ts';

/** What a daemon has before any route exists. */
export interface DaemonServices extends Schedules {
  db: Database;
  daemon: Daemon;
  paths: DaemonPaths;
  sinks: EventSinks;
  uploads: Uploads;
  runs: ChatRunService;
  /**
   * Stands for a function whose module is loaded through `onDemand`, so holding it doesn't mean
   * that the module is loaded.
   */
  startChatRun: StartChatRun;
  analytics: AnalyticsService;
  /** Prints pages in the desktop shell; a daemon without one can't. */
  desktopPdfExporter: DesktopPdfExporter | undefined;
}

export function openServices(
  daemon: Daemon,
  paths: DaemonPaths,
  desktopPdfExporter: DesktopPdfExporter | undefined,
): DaemonServices {
  const db = openDatabase(paths.PROJECT_ROOT, { dataDir: paths.RUNTIME_DATA_DIR });
  // Kept on the shared object, where whatever holds the daemon can read it without another lookup.
  daemon.cachedAppVersion = readCurrentAppVersionInfo();
  const sinks = createEventSinks();
  const runs = createChatRunService({
    createSseResponse,
    createSseErrorPayload,
    // Gives an answer that isn't stored yet a last chance to reach the database; shutdown makes
    // the same call for the runs still listed.
    onForget: (run) => saveUnsavedAnswer(db, run),
  });
  // The import stands inside the callback. At the top of the module it would load the chat run
  // code at every start.
  const startChatRun = onDemand(async () => {
    const { createChatRun } = await import('../runs/chat-run/start-chat-run.ts');
    return createChatRun({ db, daemon, paths, sinks, runs });
  });
  return {
    db,
    daemon,
    paths,
    sinks,
    uploads: createUploads({
      uploadDir: paths.UPLOAD_DIR,
      // The project is looked up at each call, so metadata changed since the start counts. An id
      // without a project passes undefined metadata on.
      projectFolder: (id) => ensureProject(paths.PROJECTS_DIR, id, getProject(db, id)?.metadata),
      decodeMultipartFilename,
      sanitizeName,
    }),
    runs,
    startChatRun,
    analytics: createAnalyticsService(paths.RUNTIME_DATA_DIR),
    desktopPdfExporter,
    ...createSchedules({ db, daemon, paths, sinks, runs, startChatRun }),
  };
}
