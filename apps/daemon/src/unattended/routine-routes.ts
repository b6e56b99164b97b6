/*
 * Lets clients create, change, list, run and delete routines over HTTP. A change is written to the
 * database first, then the routine service sets its timer anew, and only then is the routine read
 * back for the answer, because its next run time comes from that timer. The order of registration
 * matters: errors from the creating and patching routes meet the 400 handler, those from the
 * routes below it the 500 handler.
 */
import { randomUUID } from 'node:crypto';
import { isRecord, textOf, trimmed } from '@vantrel/platform/records';
import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orMessage } from '../http/failure-answers.ts';
import { sendTextError } from '../http/responses.ts';
import type { Database } from '../store/database.ts';
import { getProject } from '../store/projects.ts';
import {
  deleteRoutine,
  getLatestRoutineRun,
  getRoutine,
  insertRoutine,
  listRoutineRuns,
  listRoutines,
  updateRoutine,
} from '../store/routines.ts';
import {
  type Routine,
  routineDbRowToContract,
  scheduleColumns,
  targetColumns,
} from './routines/routine-record.ts';
import { validateSchedule, validateTarget } from './routines/schedule.ts';

const MAX_LISTED_RUNS = 100;

export function registerRoutineRoutes(
  app: Router,
  { db, routines: { routineService } }: Pick<RouteContext, 'db' | 'routines'>,
): void {
  // Joins the stored row and its latest run with the fire time that only the service knows. Call
  // it after rescheduling, or the answer shows the old `nextRunAt`; a routine without a timer gets
  // null.
  const routineFromDb = (id: string): Routine | null => {
    const row = getRoutine(db, id);
    if (!row) return null;
    const nextRunAt = routineService.nextRunAt(id);
    return { ...routineDbRowToContract(row, getLatestRoutineRun(db, id)), nextRunAt };
  };
  const routes = Router();

  // `use` matches by prefix, so this check also guards the `/run` and `/runs` paths, and the
  // handlers below need no lookup of their own.
  routes.use('/api/routines/:id', (request, response, next) => {
    if (getRoutine(db, request.params.id)) return next();
    sendTextError(response, 404, 'routine not found');
  });

  routes.post('/api/routines', (request, response) => {
    const body = bodyOf(request.body);
    const now = Date.now();
    // The helpers throw while this argument is being built, so one bad field means that nothing is
    // inserted. Only an explicit false creates a disabled routine.
    const { id } = insertRoutine(db, {
      id: `routine-${randomUUID()}`,
      name: nameOf(body['name']),
      prompt: promptOf(body['prompt']),
      ...scheduleOf(body['schedule']),
      ...targetOf(db, body['target']),
      skillId: idOf('skillId', body['skillId']),
      agentId: idOf('agentId', body['agentId']),
      enabled: body['enabled'] !== false,
      createdAt: now,
      updatedAt: now,
    });
    routineService.rescheduleOne(id);
    response.status(201).json({ routine: routineFromDb(id) });
  });

  routes.patch('/api/routines/:id', (request, response) => {
    const { id } = request.params;
    const body = bodyOf(request.body);
    // Spreading false adds nothing, so a key missing from the body leaves its column alone, while
    // `skillId: null` clears it. As on creation, a bad field throws before anything is written.
    updateRoutine(db, id, {
      ...('name' in body && { name: nameOf(body['name']) }),
      ...('prompt' in body && { prompt: promptOf(body['prompt']) }),
      ...('schedule' in body && scheduleOf(body['schedule'])),
      ...('target' in body && targetOf(db, body['target'])),
      ...('skillId' in body && { skillId: idOf('skillId', body['skillId']) }),
      ...('agentId' in body && { agentId: idOf('agentId', body['agentId']) }),
      ...('enabled' in body && { enabled: Boolean(body['enabled']) }),
    });
    routineService.rescheduleOne(id);
    response.json({ routine: routineFromDb(id) });
  });

  // What fails above lies in the request.
  routes.use(orMessage(400));

  routes.get('/api/routines', (_request, response) => {
    response.json({ routines: listRoutines(db).map(({ id }) => routineFromDb(id)) });
  });

  routes.get('/api/routines/:id', (request, response) => {
    response.json({ routine: routineFromDb(request.params.id) });
  });

  routes.delete('/api/routines/:id', (request, response) => {
    // Deleting the row alone would leave the timer armed, to fire later for a routine that can't
    // be found.
    routineService.unschedule(request.params.id);
    deleteRoutine(db, request.params.id);
    response.status(204).end();
  });

  routes.post('/api/routines/:id/run', async (request, response) => {
    const { id } = request.params;
    // Settles once the agent has started, not when it has ended, hence the 202. The run's row has
    // been inserted by then, so the lookup below can find it.
    const { projectId, conversationId, agentRunId } = await routineService.runNow(id);
    response.status(202).json({
      routine: routineFromDb(id),
      run: getLatestRoutineRun(db, id),
      projectId,
      conversationId,
      agentRunId,
    });
  });

  routes.get('/api/routines/:id/runs', (request, response) => {
    // A missing limit, text that is no number and 0 all become 20. Of the rest, -5 gives 1, 2.9
    // gives 2 and 500 gives 100.
    const wanted = Math.trunc(Number(request.query['limit'])) || 20;
    const limit = Math.min(Math.max(wanted, 1), MAX_LISTED_RUNS);
    response.json({ runs: listRoutineRuns(db, request.params.id, limit) });
  });

  routes.use(orMessage(500));
  app.use(routes);
}

/**
 * A request without a body counts as an empty object: a patch then changes no field, and a
 * creation fails at the name.
 */
function bodyOf(body: unknown = {}): Record<string, unknown> {
  if (!isRecord(body)) throw new Error('Request body must be an object');
  return body;
}

function nameOf(value: unknown): string {
  const name = trimmed(value);
  if (!name) throw new Error('name is required');
  return name;
}

function promptOf(value: unknown): string {
  if (typeof value !== 'string' || !value.trim()) throw new Error('prompt is required');
  // Returned with its outer white space, unlike the name; the trimming above only tests for blank
  // text.
  return value;
}

function scheduleOf(value: unknown) {
  validateSchedule(value);
  return scheduleColumns(value);
}

function targetOf(db: Database, value: unknown) {
  validateTarget(value);
  // Checked again when the routine runs, since the project can disappear in between.
  if (value.mode === 'reuse' && !getProject(db, value.projectId)) {
    throw new Error(`target project ${value.projectId} not found`);
  }
  return targetColumns(value);
}

function idOf(field: string, value: unknown = null): string | null {
  if (value === null || typeof value === 'string') return textOf(value) ?? null;
  throw new Error(`${field} must be a text or null`);
}
