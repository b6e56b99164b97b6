import type { ChatMessage } from '@vantrel/contracts/projects';
import type { AppVersionInfo } from '../../operations/app-version.ts';
import { TERMINAL_RUN_STATUSES } from '../../runs/run-record.ts';
import type { ChatRunService } from '../../runs/run-service.ts';
import type { Database } from '../../store/database.ts';
import { reportRunCompletedFromDaemon } from './finished-run.ts';

export interface ReporterServices {
  runs: ChatRunService;
  db: Database;
  dataDir: string;
  appVersion: () => AppVersionInfo | undefined;
}

export type ReportFinalizedMessage = (
  message: ChatMessage,
  requestBody: Record<string, unknown>,
) => void;

/** Told of every saved message, it reports each run once, in the background. */
export function createFinalizedMessageTelemetryReporter({
  runs,
  db,
  dataDir,
  appVersion,
}: ReporterServices): ReportFinalizedMessage {
  const reportedRuns = new Set<string>();
  return (message, requestBody) => {
    if (!shouldReportRunCompletedFromMessage(message, requestBody)) return;
    const run = runs.get(message.runId);
    if (!run || reportedRuns.has(run.id)) return;
    // Before anything is awaited: a second save of the message may be on its way.
    reportedRuns.add(run.id);
    void reportRunCompletedFromDaemon({
      db,
      dataDir,
      run,
      status: message.runStatus,
      endedAt: message.endedAt,
      appVersion: appVersion(),
    });
  };
}

/** Whether this save is the one with which the client completes a run's answer. */
export function shouldReportRunCompletedFromMessage(
  message: ChatMessage,
  requestBody: Record<string, unknown>,
): message is ChatMessage & { runId: string } {
  const { runId, runStatus } = message;
  return (
    requestBody['telemetryFinalized'] === true &&
    Boolean(runId) &&
    TERMINAL_RUN_STATUSES.has(runStatus ?? '')
  );
}
