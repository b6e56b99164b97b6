/*
 * Decides when routines run, starts them through the given handler and keeps a row for each
 * started run. An armed timer fires, the start is awaited, the row is inserted, and the routine is
 * armed again for a time after the one just served, while the agent may still be working. Its
 * outcome is written to the row later. Timers exist only between `start` and `stop`, but `runNow`
 * works regardless of that and of whether the routine is enabled.
 */
import { randomUUID } from 'node:crypto';
import { failureMessage } from '@vantrel/platform/failure-text';
import { atWallClock } from '@vantrel/platform/wall-clock';
import type { RoutineRun } from '../../store/routines.ts';
import type { RunTrigger } from '../unattended-run.ts';
import { afterServed } from '../wall-times.ts';
import type { Routine } from './routine-record.ts';
import { nextRunAtForSchedule } from './schedule.ts';

export interface RoutinePersistence {
  list(): Routine[];
  insertRun(run: RoutineRun): unknown;
  updateRun(
    id: string,
    outcome: Pick<RoutineRun, 'status' | 'completedAt' | 'summary' | 'error'>,
  ): unknown;
}

export interface RoutineRunRequest {
  routine: Routine;
  trigger: RunTrigger;
  startedAt: number;
}

export interface RoutineRunStart {
  projectId: string;
  conversationId: string;
  agentRunId: string;
  /** Settles when the agent has ended. */
  completion: Promise<{ status: string; summary: string }>;
}

export type RoutineRunHandler = (request: RoutineRunRequest) => Promise<RoutineRunStart>;

/**
 * The least wait before a firing. A time only 300 ms away is waited for a full second, though
 * `nextRunAt` still reports the exact time.
 */
const SHORTEST_DELAY_MS = 1000;

/** Keeps one timer for each enabled routine, starts runs and records them. */
export class RoutineService {
  readonly #persistence: RoutinePersistence;
  readonly #startRun: RoutineRunHandler;
  /**
   * By routine id, and only while armed; disabled routines and those with an invalid schedule have
   * no entry.
   */
  readonly #timers = new Map<string, { fireAt: number; cancel: () => void }>();
  /**
   * Holds a start only until it settles, so a routine whose agent is still at work can be started
   * again.
   */
  readonly #starting = new Map<string, Promise<RoutineRunStart>>();
  #started = false;

  constructor(persistence: RoutinePersistence, startRun: RoutineRunHandler) {
    this.#persistence = persistence;
    this.#startRun = startRun;
  }

  start(): void {
    if (this.#started) return;
    this.#started = true;
    for (const routine of this.#persistence.list()) this.#scheduleRoutine(routine);
  }

  stop(): void {
    // Cleared first, so that a firing whose start is still under way can't arm its routine again
    // afterwards. Agents already running are left to finish.
    this.#started = false;
    for (const id of [...this.#timers.keys()]) this.unschedule(id);
  }

  get isWaiting(): boolean {
    return this.#timers.size > 0;
  }

  /** To be called after every change. `served` is the fire time that has just come. */
  rescheduleOne(id: string, served = 0): void {
    // Without this the new timer would replace the old one in the map, and the old one would still
    // fire. It also leaves a deleted or disabled routine without a timer.
    this.unschedule(id);
    const routine = this.#started && this.#find(id);
    if (routine) this.#scheduleRoutine(routine, served);
  }

  /** Finds the fire times anew, as when the local clock shows another zone. */
  rescheduleAll(): void {
    // The copy is needed: rescheduling removes a key and adds it again at the end, so a loop over
    // the live map would keep meeting it.
    for (const id of [...this.#timers.keys()]) this.rescheduleOne(id);
  }

  unschedule(id: string): void {
    this.#timers.get(id)?.cancel();
    this.#timers.delete(id);
  }

  nextRunAt(id: string): number | null {
    return this.#timers.get(id)?.fireAt ?? null;
  }

  runNow(id: string): Promise<RoutineRunStart> {
    return this.#start(id, 'manual');
  }

  #find(id: string): Routine | undefined {
    return this.#persistence.list().find((routine) => routine.id === id);
  }

  #scheduleRoutine({ id, enabled, schedule }: Routine, served = 0): void {
    if (!enabled) return;
    // The served time counts as well as the clock. Were the clock set back just after 09:00, the
    // same 09:00 would otherwise be found a second time.
    const fireAt = nextRunAtForSchedule(schedule, afterServed(served))?.epochMilliseconds;
    if (fireAt === undefined) return;
    const epochMilliseconds = Math.max(fireAt, Date.now() + SHORTEST_DELAY_MS);
    // Passes on the scheduled time, not the delayed one, since that is what has been served.
    const cancel = atWallClock({ epochMilliseconds }, () => this.#fire(id, fireAt));
    this.#timers.set(id, { fireAt, cancel });
  }

  #fire(id: string, fireAt: number): void {
    const report = (error: unknown) =>
      console.error(`[vx] routine ${id} scheduled run failed:`, failureMessage(error));
    this.#timers.delete(id);
    // The first catch turns a failed start into a log line, so the routine is rearmed either way;
    // the second covers a failure of the rearming itself. In the meantime `nextRunAt` gives null.
    this.#start(id, 'scheduled')
      .catch(report)
      .then(() => this.rescheduleOne(id, fireAt))
      .catch(report);
  }

  /** A routine that is being started is not started twice. */
  #start(id: string, trigger: RunTrigger): Promise<RoutineRunStart> {
    const pending = this.#starting.get(id);
    // The later caller joins the start under way, whose trigger stands: a manual call during a
    // scheduled start gets the scheduled run.
    if (pending) return pending;
    const start = this.#startAndRecord(id, trigger).finally(() => this.#starting.delete(id));
    this.#starting.set(id, start);
    return start;
  }

  async #startAndRecord(routineId: string, trigger: RunTrigger): Promise<RoutineRunStart> {
    const routine = this.#find(routineId);
    if (!routine) throw new Error(`Routine ${routineId} not found`);
    const id = `routine-run-${randomUUID()}`;
    const startedAt = Date.now();
    // Awaited before anything is stored, so a start that fails leaves no row.
    const start = await this.#startRun({ routine, trigger, startedAt });
    const { projectId, conversationId, agentRunId, completion } = start;
    // Attached before the insert, so that a rejected `completion` is handled even if inserting
    // throws. The update can't overtake the insert, because it needs at least one promise step and
    // the insert follows without an await.
    void this.#recordOutcome(id, completion);
    this.#persistence.insertRun({
      id,
      routineId,
      trigger,
      status: 'running',
      projectId,
      conversationId,
      agentRunId,
      startedAt,
      completedAt: null,
      summary: null,
      error: null,
    });
    return start;
  }

  async #recordOutcome(id: string, completion: RoutineRunStart['completion']): Promise<void> {
    // Both ways end in the same fields. Only a rejection fills `error`; a run that ends with a bad
    // status of its own keeps null there.
    const outcome = await completion.then(
      ({ status, summary }) => ({ status, summary, error: null }),
      (error: unknown) => ({ status: 'failed', summary: null, error: failureMessage(error) }),
    );
    // Nobody awaits this method, so a database error has to be caught here or it would be an
    // unhandled rejection.
    try {
      this.#persistence.updateRun(id, { ...outcome, completedAt: Date.now() });
    } catch (error) {
      console.error(`[vx] routine run ${id} could not be recorded:`, failureMessage(error));
    }
  }
}
