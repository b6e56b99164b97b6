/*
 * Translates routines between their database columns and the shape that clients get. On the way
 * in, the column helpers turn a checked schedule and target into columns that the routes spread
 * into an insert or update. On the way out, the row and its latest run become one `Routine`, and
 * damaged or missing values get a fallback instead of an error.
 */
import { isRecord, parseJson } from '@vantrel/platform/records';
import type { RoutineRow, RoutineRun } from '../../store/routines.ts';
import type { RoutineSchedule, RoutineTarget } from './schedule.ts';

/** A routine as clients see it. */
export interface Routine {
  id: string;
  name: string;
  prompt: string;
  /** A `RoutineSchedule`, unless the stored text was damaged. */
  schedule: unknown;
  target: RoutineTarget;
  skillId: string | null;
  agentId: string | null;
  enabled: boolean;
  /**
   * Epoch milliseconds, or null while no timer is armed.
   */
  nextRunAt: number | null;
  lastRun: RoutineLastRun | null;
  createdAt: number;
  updatedAt: number;
}

export interface RoutineLastRun {
  runId: string;
  status: string;
  trigger: string;
  startedAt: number;
  completedAt?: number;
  projectId: string;
  conversationId: string;
  agentRunId: string;
  summary?: string;
}

export function routineDbRowToContract(
  row: RoutineRow,
  latestRun: RoutineRun | null = null,
): Routine {
  // The next run time isn't stored, so it is null here and the caller fills it in. A reuse row
  // that has lost its project id reads as `create_each_run`.
  return {
    id: row.id,
    name: row.name,
    prompt: row.prompt,
    schedule: storedSchedule(row),
    target:
      row.projectMode === 'reuse' && row.projectId
        ? { mode: 'reuse', projectId: row.projectId }
        : { mode: 'create_each_run' },
    skillId: row.skillId,
    agentId: row.agentId,
    enabled: row.enabled,
    nextRunAt: null,
    lastRun: latestRun && lastRunOf(latestRun),
    createdAt: row.createdAt,
    updatedAt: row.updatedAt,
  };
}

function storedSchedule({ scheduleKind, scheduleValue, scheduleJson }: RoutineRow): unknown {
  const schedule = parseJson(scheduleJson ?? '');
  if (isRecord(schedule)) return schedule;
  // Old rows have the kind and the value only.
  return { kind: scheduleKind || 'daily', time: scheduleValue || '09:00', timezone: 'UTC' };
}

function lastRunOf(run: RoutineRun): RoutineLastRun {
  // `completedAt` and `summary` are left out, not sent as null, while the run has none.
  return {
    runId: run.id,
    status: run.status,
    trigger: run.trigger,
    startedAt: run.startedAt,
    ...(run.completedAt !== null && { completedAt: run.completedAt }),
    projectId: run.projectId,
    conversationId: run.conversationId,
    agentRunId: run.agentRunId,
    ...(run.summary && { summary: run.summary }),
  };
}

export function scheduleColumns(schedule: RoutineSchedule) {
  // The JSON is what gets read back; kind and value serve only when it yields no object.
  return {
    scheduleKind: schedule.kind,
    scheduleValue: scheduleValue(schedule),
    scheduleJson: JSON.stringify(schedule),
  };
}

function scheduleValue(schedule: RoutineSchedule): string {
  // Minute 15 is stored as "15", and weekday 1 at 09:00 as "1:09:00".
  switch (schedule.kind) {
    case 'hourly':
      return String(schedule.minute);
    case 'weekly':
      return `${schedule.weekday}:${schedule.time}`;
    default:
      return schedule.time;
  }
}

/**
 * The explicit null clears an earlier project id when a routine changes from reuse to a new
 * project for each run.
 */
export const targetColumns = (target: RoutineTarget) => ({
  projectMode: target.mode,
  projectId: target.mode === 'reuse' ? target.projectId : null,
});
