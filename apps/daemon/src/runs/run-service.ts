/*
 * Keeps runs in a map and takes each one to a single terminal status. Whoever launches an agent
 * reports its output through emit, which logs an event and passes it to the followers. Ending goes
 * through finish, which fail, cancel and shutdownActive use too: it sends the last event, closes
 * the followers, answers the waiters and schedules the removal. The child process and session are
 * only read here, so the launching code must store them on the run for a cancel to reach them.
 */
import { randomUUID } from 'node:crypto';
import type { ApiErrorInit } from '@vantrel/contracts/api-errors';
import { failureMessage } from '@vantrel/platform/failure-text';
import { hasExited } from '@vantrel/platform/processes';
import { textOf } from '@vantrel/platform/records';
import type { Request, Response } from 'express';
import type { CreateSseResponse } from '../http/event-stream.ts';
import type { SseErrorPayload } from '../http/responses.ts';
import { reapChild, signalChild } from './child-exit.ts';
import {
  type RunEvent,
  type RunIdentity,
  type RunRecord,
  type RunStatusBody,
  statusBody,
  TERMINAL_RUN_STATUSES,
  type TerminalRunStatus,
} from './run-record.ts';

export interface ChatRunServiceOptions {
  createSseResponse: CreateSseResponse;
  createSseErrorPayload: (code: string, message: string, extras?: ApiErrorInit) => SseErrorPayload;
  /** The newest events kept of each run. */
  maxEvents?: number;
  /** How long an ended run stays readable. */
  ttlMs?: number;
  /** Told of each ended run right before it is dropped. */
  onForget?: (run: RunRecord) => void;
  /** How long agents may take to end at shutdown before they are killed. */
  shutdownGraceMs?: number;
}

export interface RunFilter {
  projectId?: unknown;
  conversationId?: unknown;
  /** "active", or exactly one status. */
  status?: unknown;
}

export type ChatRunService = ReturnType<typeof createChatRunService>;

/** How long an agent may ignore the SIGTERM of a cancel. */
const CANCEL_KILL_GRACE_MS = 3000;
const DEFAULT_ABORT_GRACE_MS = 3000;

/** Every run of the daemon, in memory only: its log of events, who follows it, who waits for it. */
export function createChatRunService(options: ChatRunServiceOptions) {
  const { maxEvents = 2000, ttlMs = 30 * 60_000, shutdownGraceMs = 3000 } = options;
  // A Map iterates in insertion order, so list returns runs from oldest to newest.
  const runs = new Map<string, RunRecord>();

  const isTerminal = (status: string) => TERMINAL_RUN_STATUSES.has(status);

  function create(meta: Record<string, unknown> = {}): RunRecord {
    const now = Date.now();
    const run: RunRecord = {
      id: randomUUID(),
      ...identityOf(meta),
      status: 'queued',
      createdAt: now,
      updatedAt: now,
      events: [],
      nextEventId: 1,
      clients: new Set(),
      waiters: new Set(),
      child: null,
      acpSession: null,
      exitCode: null,
      signal: null,
      cancelRequested: false,
    };
    runs.set(run.id, run);
    return run;
  }

  // Returns without waiting for the starter. Only a rejection ends the run here; a starter that
  // resolves must have seen to it that finish is called, or the run stays active.
  function start(run: RunRecord, starter: (run: RunRecord) => Promise<unknown>): RunRecord {
    starter(run).catch((error: unknown) => {
      fail(run, 'AGENT_EXECUTION_FAILED', failureMessage(error));
    });
    return run;
  }

  // Ids count up from 1 for each run and are not reused when old events are dropped, so a client
  // can resume by the last id that it saw.
  function emit(run: RunRecord, event: string, data: unknown): RunEvent {
    const record: RunEvent = { id: run.nextEventId++, event, data, timestamp: Date.now() };
    run.events.push(record);
    // One event is added per call, so removing one is enough to keep the limit.
    if (run.events.length > maxEvents) run.events.shift();
    run.updatedAt = record.timestamp;
    for (const client of run.clients) client.send(event, data, record.id);
    return record;
  }

  function finish(
    run: RunRecord,
    status: TerminalRunStatus,
    code: number | null = null,
    signal: string | null = null,
  ): void {
    // The first ending wins. A process that closes after a cancel has finished its run can't
    // overwrite the status, send a second end or start a second removal timer.
    if (isTerminal(run.status)) return;
    run.status = status;
    run.exitCode = code;
    run.signal = signal;
    // Comes after the status is set and before the followers are let go: they still receive the
    // end, and the waiters below get a body with the final values.
    emit(run, 'end', { code, signal, status });
    for (const client of run.clients) client.end();
    run.clients.clear();
    for (const waiter of run.waiters) waiter(statusBody(run));
    run.waiters.clear();
    // The run can be read and replayed until this fires. onForget runs while the run is still in
    // the map. The timer is unreferenced, so it doesn't hold up the exit of the daemon, and a
    // removal still pending then doesn't happen.
    setTimeout(() => {
      options.onForget?.(run);
      runs.delete(run.id);
    }, ttlMs).unref();
  }

  // The error has to be sent first, because finish closes the followers and they would miss it.
  function fail(run: RunRecord, code: string, message: string, init: ApiErrorInit = {}): void {
    emit(run, 'error', options.createSseErrorPayload(code, message, init));
    finish(run, 'failed', 1, null);
  }

  // Takes unknown values, as a query string may hold anything. A value that is no text, or an
  // empty one, leaves its condition out; the remaining conditions must hold together.
  function list(filter: RunFilter = {}): RunRecord[] {
    const projectId = textOf(filter.projectId);
    const conversationId = textOf(filter.conversationId);
    const status = textOf(filter.status);
    return [...runs.values()].filter(
      (run) =>
        (!projectId || run.projectId === projectId) &&
        (!conversationId || run.conversationId === conversationId) &&
        (!status || (status === 'active' ? !isTerminal(run.status) : run.status === status)),
    );
  }

  /** Replays what the client missed and follows the run, without a gap between the two. */
  function stream(run: RunRecord, request: Request, response: Response): void {
    const writer = options.createSseResponse(response);
    // Nothing from here to the adding of the writer awaits, so no event can be emitted in between
    // and be lost or sent twice. A client that saw event 3 of a log holding 2 to 5 is sent 4 and
    // 5.
    for (const { id, event, data } of eventsAfter(run, resumePoint(request))) {
      writer.send(event, data, id);
    }
    // finish has already closed its followers, so a writer added now would never be ended by it.
    if (isTerminal(run.status)) {
      writer.end();
      return;
    }
    run.clients.add(writer);
    response.on('close', () => {
      run.clients.delete(writer);
      writer.cleanup();
    });
  }

  // Asks an agent to stop, the gentlest way first. As long as there is a session or a process to
  // stop, the status stays as it is, and the run ends only when finish is called for it.
  function cancel(run: RunRecord): void {
    if (isTerminal(run.status)) return;
    run.cancelRequested = true;
    run.updatedAt = Date.now();
    const { child, acpSession } = run;
    const terminate = () => {
      // In Node, killed means that a signal was sent, not that the process is gone. Checking it
      // keeps a repeated cancel from sending SIGTERM again.
      if (!child || child.killed) return;
      child.kill('SIGTERM');
      // An agent that ignores the signal would go on changing files.
      setTimeout(() => signalChild(child, 'SIGKILL'), CANCEL_KILL_GRACE_MS).unref();
    };
    if (acpSession) {
      acpSession.abort();
      // The session gets time to end its agent by itself; the signals follow only if that time
      // passes.
      setTimeout(terminate, abortGraceMs()).unref();
    } else if (child && !child.killed) {
      terminate();
    } else {
      // Reached when there is no process to wait for, and also on a second cancel of a run without
      // a session whose process was already signalled: that run then ends without waiting for the
      // exit.
      finish(run, 'canceled', null, 'SIGTERM');
    }
  }

  /** Also ends the processes of runs that are over but whose agent has not gone yet. */
  async function shutdownActive({ graceMs = shutdownGraceMs } = {}): Promise<void> {
    const alive = [...runs.values()].filter(
      ({ status, child }) => !isTerminal(status) || (child && !hasExited(child)),
    );
    // The agents are ended side by side, so a slow one doesn't use up the time of the others.
    await Promise.all(
      alive.map(async (run) => {
        run.cancelRequested = true;
        run.updatedAt = Date.now();
        try {
          run.acpSession?.abort();
        } catch {
          // The process is signalled next, whatever its session says.
        }
        const { child } = run;
        if (child) signalChild(child, 'SIGTERM');
        // Followers and waiters hear of the end before the wait for the process. For a run that
        // was already over this does nothing, and its status stays.
        finish(run, 'canceled', null, 'SIGTERM');
        if (child) await reapChild(child, graceMs);
      }),
    );
  }

  // Doesn't reject, whatever the outcome: a failed run resolves too, with its status in the body.
  // Resolves at once for a run that is over.
  function wait(run: RunRecord): Promise<RunStatusBody> {
    if (isTerminal(run.status)) return Promise.resolve(statusBody(run));
    return new Promise((resolve) => run.waiters.add(resolve));
  }

  return {
    create,
    start,
    get: (id: string): RunRecord | null => runs.get(id) ?? null,
    list,
    stream,
    emit,
    finish,
    fail,
    cancel,
    shutdownActive,
    wait,
    statusBody,
    isTerminal,
  };
}

/**
 * Copies just these fields, and one that is missing or no text becomes null. An agentId of 7 is
 * stored as null, not as "7".
 */
function identityOf(meta: Record<string, unknown>): RunIdentity {
  const given = (field: keyof RunIdentity) => textOf(meta[field]) ?? null;
  return {
    projectId: given('projectId'),
    conversationId: given('conversationId'),
    assistantMessageId: given('assistantMessageId'),
    clientRequestId: given('clientRequestId'),
    agentId: given('agentId'),
    appliedPluginSnapshotId: given('appliedPluginSnapshotId'),
    pluginId: given('pluginId'),
  };
}

/** The last event a client has: a header when it reconnects, a query parameter when it joins. */
function resumePoint(request: Request): number {
  // The header wins over the parameter, and with neither the replay starts at the beginning. A
  // repeated parameter, such as after=1&after=2, arrives as an array and gives NaN, which
  // eventsAfter answers with the whole log.
  return Number(request.headers['last-event-id'] ?? request.query['after'] ?? 0);
}

/**
 * For a number that isn't finite this is the run's own array and not a copy, so callers must not
 * change it.
 */
export const eventsAfter = (run: RunRecord, after: number): RunEvent[] =>
  Number.isFinite(after) ? run.events.filter(({ id }) => id > after) : run.events;

/**
 * A value of 500 gives 500 ms; an unset one, 0 or a word gives the default.
 */
function abortGraceMs(env: NodeJS.ProcessEnv = process.env): number {
  return Number(env['PI_ABORT_GRACE_MS']) || DEFAULT_ABORT_GRACE_MS;
}
