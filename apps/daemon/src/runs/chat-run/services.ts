/*
 * Bundles what the steps of a turn share, so that they can hand it on as one value or pick parts
 * of it.
 */
import type { EventSinks } from '../../http/event-sinks.ts';
import type { Daemon } from '../../startup/daemon.ts';
import type { DaemonPaths } from '../../startup/folders.ts';
import type { Database } from '../../store/database.ts';
import type { ChatRunService } from '../run-service.ts';

/** What a turn needs of the daemon. */
export interface ChatRunServices {
  db: Database;
  daemon: Daemon;
  paths: DaemonPaths;
  sinks: EventSinks;
  runs: ChatRunService;
}
