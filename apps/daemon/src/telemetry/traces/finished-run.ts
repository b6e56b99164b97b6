import { release } from 'node:os';
import { failureText } from '@vantrel/platform/failure-text';
import { isRecord, textOf } from '@vantrel/platform/records';
import { redactSecrets } from '@vantrel/platform/redaction';
import type { AppVersionInfo } from '../../operations/app-version.ts';
import type { RunRecord, TerminalRunStatus } from '../../runs/run-record.ts';
import { readAppConfig } from '../../settings/app-config.ts';
import type { Database } from '../../store/database.ts';
import { listMessages } from '../../store/messages.ts';
import { hasTraceConsent } from '../consent.ts';
import { reportRunCompleted } from './report-run.ts';
import { collectToolCalls, findUsage, pickRunError, summarizeEvents } from './run-events.ts';
import type { ArtifactSummary, RuntimeInfo, TurnInfo } from './trace-context.ts';

export interface FinishedRun {
  db: Database;
  dataDir: string;
  run: RunRecord;
  /** As stored with the run's message. */
  status: string | undefined;
  endedAt: number | undefined;
  appVersion: AppVersionInfo | undefined;
}

/** Sends the trace of a run with its answer if the user agreed; what goes wrong is one warning. */
export async function reportRunCompletedFromDaemon(finished: FinishedRun): Promise<void> {
  try {
    const { run, dataDir } = finished;
    const settings = await readAppConfig(dataDir);
    if (!hasTraceConsent(settings)) return;
    const answer = readAnswer(finished);
    const startedAt = run.createdAt;
    // The client's clock may be behind the daemon's.
    const endedAt = Math.max(startedAt, finished.endedAt ?? run.updatedAt);
    const status = terminalStatusOf(finished.status ?? run.status);
    await reportRunCompleted({
      installationId: textOf(settings.installationId),
      projectId: run.projectId ?? '',
      conversationId: run.conversationId ?? '',
      agentId: run.agentId ?? undefined,
      run: {
        runId: run.id,
        status,
        startedAt,
        endedAt,
        error: status === 'succeeded' ? undefined : pickRunError(run.events),
      },
      message: {
        messageId: run.assistantMessageId ?? '',
        prompt: redactSecrets(run.userPrompt ?? ''),
        output: redactSecrets(answer.content),
        usage: findUsage(run.events),
      },
      artifacts: summarizeProducedFiles(answer.producedFiles),
      tools: collectToolCalls(run.events, { startedAt, endedAt }),
      eventsSummary: { ...summarizeEvents(run.events), durationMs: endedAt - startedAt },
      prefs: settings.telemetry ?? {},
      turn: turnInfoFromRun(run),
      runtime: getRuntimeInfo(finished.appVersion),
    });
  } catch (error) {
    console.warn('[langfuse-bridge] report failed:', failureText(error));
  }
}

function readAnswer({ db, run }: FinishedRun): { content: string; producedFiles?: unknown } {
  const { conversationId, assistantMessageId } = run;
  if (!conversationId || !assistantMessageId) return { content: '' };
  try {
    const messages = listMessages(db, conversationId);
    return messages.find(({ id }) => id === assistantMessageId) ?? { content: '' };
  } catch (error) {
    console.warn('[langfuse-bridge] message read failed:', failureText(error));
    return { content: '' };
  }
}

function terminalStatusOf(status: string): TerminalRunStatus {
  return status === 'succeeded' || status === 'canceled' ? status : 'failed';
}

/** The choices that the user made for this turn. */
export function turnInfoFromRun(run: RunRecord): TurnInfo | undefined {
  const chosen = (value: string | undefined) => (value ? redactSecrets(value) : undefined);
  const turn = {
    model: chosen(run.model),
    reasoning: chosen(run.reasoning),
    skillId: chosen(run.skillId),
    designSystemId: chosen(run.designSystemId),
  };
  return Object.values(turn).some(Boolean) ? turn : undefined;
}

export function summarizeProducedFiles(files: unknown): ArtifactSummary[] {
  if (!Array.isArray(files)) return [];
  return files.filter(isRecord).flatMap(({ path, name, kind, size }) => {
    const slug = textOf(path) ?? textOf(name);
    if (!slug) return [];
    return {
      slug: redactSecrets(slug),
      type: typeof kind === 'string' ? kind : 'unknown',
      sizeBytes: typeof size === 'number' ? size : 0,
    };
  });
}

export function getRuntimeInfo(app: AppVersionInfo | undefined): RuntimeInfo {
  return {
    nodeVersion: process.version,
    os: process.platform,
    osRelease: release(),
    arch: process.arch,
    ...(app && { appVersion: app.version, appChannel: app.channel, packaged: app.packaged }),
  };
}
