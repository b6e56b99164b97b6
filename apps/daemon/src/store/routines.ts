/*
 * Stores routines, which are prompts with a schedule, and the runs they lead to. Both updates work
 * alike: read the current row, lay the defined keys of the patch over it, write, and read again.
 * Routines pass through a mapping in each direction because SQLite keeps the enabled flag as a
 * number; runs need none and are returned as stored. A run is inserted while in progress, gets its
 * outcome by a later update, and is closed as failed if the daemon stopped in between.
 */
import { withoutUndefined } from '@vantrel/platform/records';
import type { Database } from './database.ts';

export type RoutineRow = {
  id: string;
  name: string;
  prompt: string;
  /** "hourly", "daily", "weekdays" or "weekly". */
  scheduleKind: string;
  /**
   * Read together with scheduleKind, such as "09:00" for a daily routine.
   */
  scheduleValue: string;
  /** The schedule's JSON text, unparsed. */
  scheduleJson: string | null;
  /** "create_each_run" or "reuse". */
  projectMode: string;
  projectId: string | null;
  skillId: string | null;
  agentId: string | null;
  enabled: boolean;
  createdAt: number;
  updatedAt: number;
};

/**
 * These may be left out of a new routine and are then stored as null; everything else must be
 * given.
 */
type OptionalColumn = 'scheduleJson' | 'projectId' | 'skillId' | 'agentId';
export type NewRoutine = Omit<RoutineRow, OptionalColumn> &
  Partial<Pick<RoutineRow, OptionalColumn>>;

/**
 * The keys equal the aliases in ROUTINE_RUN_COLS and the values need no conversion, so query
 * results are used as this type directly.
 */
export type RoutineRun = {
  id: string;
  routineId: string;
  /** "scheduled" or "manual". */
  trigger: string;
  /** "running", then the final status of the agent run. */
  status: string;
  projectId: string;
  conversationId: string;
  agentRunId: string;
  startedAt: number;
  completedAt: number | null;
  summary: string | null;
  error: string | null;
};

/**
 * Not known while a run is in progress, so an insert may leave them out. Together with status they
 * are all that updateRoutineRun can change.
 */
type RunOutcome = 'completedAt' | 'summary' | 'error';
export type NewRoutineRun = Omit<RoutineRun, RunOutcome> & Partial<Pick<RoutineRun, RunOutcome>>;

/**
 * enabled comes back as a number, so rows read with this list must go through normalizeRoutine
 * before they leave the file.
 */
const ROUTINE_COLS = `
  id, name, prompt, schedule_kind AS scheduleKind, schedule_value AS scheduleValue,
  schedule_json AS scheduleJson, project_mode AS projectMode, project_id AS projectId,
  skill_id AS skillId, agent_id AS agentId, enabled, created_at AS createdAt,
  updated_at AS updatedAt`;

const ROUTINE_RUN_COLS = `
  id, routine_id AS routineId, trigger, status, project_id AS projectId,
  conversation_id AS conversationId, agent_run_id AS agentRunId, started_at AS startedAt,
  completed_at AS completedAt, summary, error`;

/** Every routine, the oldest first. */
export function listRoutines(db: Database): RoutineRow[] {
  // Sorted by creation and not by last change, so editing a routine doesn't move it in the list.
  return db
    .all<StoredRoutine>(`SELECT ${ROUTINE_COLS} FROM routines ORDER BY created_at`)
    .map(normalizeRoutine);
}

export function getRoutine(db: Database, id: string): RoutineRow | null {
  const row = db.get<StoredRoutine>(`SELECT ${ROUTINE_COLS} FROM routines WHERE id = ?`, id);
  return row ? normalizeRoutine(row) : null;
}

export function insertRoutine(db: Database, routine: NewRoutine): RoutineRow {
  // RETURNING gives the stored row, with null for each optional field left out, so the result
  // equals what a later getRoutine would give.
  const row = db.one<StoredRoutine>(
    `INSERT INTO routines
       (id, name, prompt, schedule_kind, schedule_value, schedule_json, project_mode, project_id,
        skill_id, agent_id, enabled, created_at, updated_at)
     VALUES (:id, :name, :prompt, :scheduleKind, :scheduleValue, :scheduleJson, :projectMode,
        :projectId, :skillId, :agentId, :enabled, :createdAt, :updatedAt)
     RETURNING ${ROUTINE_COLS}`,
    { id: routine.id, createdAt: routine.createdAt, ...writableColumns(routine) },
  );
  return normalizeRoutine(row);
}

/** Null clears an optional field. Null when there is no such routine. */
export function updateRoutine(
  db: Database,
  id: string,
  patch: Partial<Omit<RoutineRow, 'id' | 'createdAt'>>,
): RoutineRow | null {
  const current = getRoutine(db, id);
  if (!current) return null;
  // A time in the patch wins; without one the change is stamped with the current time, even if the
  // patch is empty.
  const updatedAt = typeof patch.updatedAt === 'number' ? patch.updatedAt : Date.now();
  // Every column is written, not just the changed ones: for { enabled: false } the others get
  // their current values back. Undefined keys are dropped first, since an undefined projectId
  // would otherwise override the stored one and be written as null. updatedAt is laid on last.
  db.run(
    `UPDATE routines
     SET name = :name, prompt = :prompt, schedule_kind = :scheduleKind,
         schedule_value = :scheduleValue, schedule_json = :scheduleJson,
         project_mode = :projectMode, project_id = :projectId, skill_id = :skillId,
         agent_id = :agentId, enabled = :enabled, updated_at = :updatedAt
     WHERE id = :id`,
    { id, ...writableColumns({ ...current, ...withoutUndefined({ ...patch }), updatedAt }) },
  );
  return getRoutine(db, id);
}

/** Removes the routine with its runs; true when there was one. */
export function deleteRoutine(db: Database, id: string): boolean {
  // The database removes the runs along with the routine; the count only has to tell whether the
  // routine was there, so a second call gives false.
  return db.run('DELETE FROM routines WHERE id = ?', id) > 0;
}

/** The routine's runs, the newest first. */
export function listRoutineRuns(db: Database, routineId: string, limit = 20): RoutineRun[] {
  return db.all<RoutineRun>(
    `SELECT ${ROUTINE_RUN_COLS} FROM routine_runs
     WHERE routine_id = ? ORDER BY started_at DESC LIMIT ?`,
    routineId,
    limit,
  );
}

export function getLatestRoutineRun(db: Database, routineId: string): RoutineRun | null {
  // Uses the list's own order, so "latest" means the run that started last, not the one that ended
  // last. A routine without runs gives null.
  return listRoutineRuns(db, routineId, 1)[0] ?? null;
}

export function getRoutineRun(db: Database, id: string): RoutineRun | null {
  // A query without a match gives undefined; callers are promised null.
  return (
    db.get<RoutineRun>(`SELECT ${ROUTINE_RUN_COLS} FROM routine_runs WHERE id = ?`, id) ?? null
  );
}

export function insertRoutineRun(db: Database, run: NewRoutineRun): RoutineRun {
  // Outcome fields left out are stored as null, which is the usual state of a run that has just
  // started. They can also be given, for a run recorded after it ended.
  return db.one<RoutineRun>(
    `INSERT INTO routine_runs
       (id, routine_id, trigger, status, project_id, conversation_id, agent_run_id, started_at,
        completed_at, summary, error)
     VALUES (:id, :routineId, :trigger, :status, :projectId, :conversationId, :agentRunId,
        :startedAt, :completedAt, :summary, :error)
     RETURNING ${ROUTINE_RUN_COLS}`,
    {
      id: run.id,
      routineId: run.routineId,
      trigger: run.trigger,
      status: run.status,
      projectId: run.projectId,
      conversationId: run.conversationId,
      agentRunId: run.agentRunId,
      startedAt: run.startedAt,
      completedAt: run.completedAt ?? null,
      summary: run.summary ?? null,
      error: run.error ?? null,
    },
  );
}

/** Only the run's outcome can change. Null when there is no such run. */
export function updateRoutineRun(
  db: Database,
  id: string,
  patch: Partial<Pick<RoutineRun, 'status' | RunOutcome>>,
): RoutineRun | null {
  const current = getRoutineRun(db, id);
  if (!current) return null;
  // Only these four fields are taken from the merged object, so other keys in a patch have no
  // effect even if they get past the type. Null clears a value and undefined keeps it: after {
  // error: null } the summary is still there.
  const { status, completedAt, summary, error } = {
    ...current,
    ...withoutUndefined({ ...patch }),
  };
  db.run(
    'UPDATE routine_runs SET status = ?, completed_at = ?, summary = ?, error = ? WHERE id = ?',
    status,
    completedAt,
    summary,
    error,
    id,
  );
  return getRoutineRun(db, id);
}

/**
 * Ends the routine runs that an earlier daemon left behind; gives how many.
 * To be called as soon as this daemon listens: until then another may still be at work, later they
 * may be its own.
 */
export function failInterruptedRoutineRuns(db: Database): number {
  // Goes by the status alone, so a run is picked up only if it was stored as exactly 'running'.
  // All runs found get the same completion time, that of this call and not of the moment they
  // stopped, and any earlier error text is overwritten. Runs with a final status keep theirs.
  return db.run(
    `UPDATE routine_runs SET status = 'failed', completed_at = ?, error = 'daemon restarted'
     WHERE status = 'running'`,
    Date.now(),
  );
}

/**
 * SQLite has no boolean type, so the flag is stored as 0 or 1.
 */
type StoredRoutine = Omit<RoutineRow, 'enabled'> & { enabled: number };

function normalizeRoutine(row: StoredRoutine): RoutineRow {
  // Only 1 counts as enabled, the value that writableColumns stores for true.
  return { ...row, enabled: row.enabled === 1 };
}

/**
 * The opposite of normalizeRoutine, shared by insert and update, with keys named after the SQL
 * parameters. It leaves out id and createdAt, so an update can't change when a routine was made.
 */
function writableColumns(routine: Omit<NewRoutine, 'id' | 'createdAt'>) {
  return {
    name: routine.name,
    prompt: routine.prompt,
    scheduleKind: routine.scheduleKind,
    scheduleValue: routine.scheduleValue,
    scheduleJson: routine.scheduleJson ?? null,
    projectMode: routine.projectMode,
    projectId: routine.projectId ?? null,
    skillId: routine.skillId ?? null,
    agentId: routine.agentId ?? null,
    enabled: routine.enabled ? 1 : 0,
    updatedAt: routine.updatedAt,
  };
}
