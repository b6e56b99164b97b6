/*
 * Tests routines and their runs on a migrated SQLite database in memory. Before each test one
 * routine is inserted, and the row that the insert returns serves as the expected value for later
 * comparisons. Neither the project nor the conversation that the rows name is ever created, so the
 * tests also rely on these tables accepting such ids.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { Database } from './database.ts';
import {
  deleteRoutine,
  failInterruptedRoutineRuns,
  getLatestRoutineRun,
  getRoutineRun,
  insertRoutine,
  insertRoutineRun,
  listRoutineRuns,
  type RoutineRow,
  updateRoutine,
  updateRoutineRun,
} from './routines.ts';
import { migrate } from './schema/migrate.ts';

let db: Database;
let routine: RoutineRow;

beforeEach(() => {
  db = new Database(':memory:');
  migrate(db);
  routine = insertRoutine(db, {
    id: 'r',
    name: 'Morning',
    prompt: 'Go',
    scheduleKind: 'daily',
    scheduleValue: '09:00',
    projectMode: 'reuse',
    projectId: 'p',
    enabled: true,
    createdAt: 1,
    updatedAt: 1,
  });
});

/**
 * Runs differ only in id and start time; the start time alone sets their order in the list.
 */
function startRun(id: string, startedAt: number) {
  const ids = { routineId: 'r', projectId: 'p', conversationId: 'c', agentRunId: 'a' };
  return insertRoutineRun(db, { id, ...ids, trigger: 'manual', status: 'running', startedAt });
}

test('a patch changes only what it carries', () => {
  assert.deepEqual(updateRoutine(db, 'r', { updatedAt: 2 }), { ...routine, updatedAt: 2 });
  // False and null are real values here and must not be taken for "not given": enabled is switched
  // off and the project is cleared.
  const patch = { enabled: false, projectId: null, updatedAt: 3 };
  assert.deepEqual(updateRoutine(db, 'r', patch), { ...routine, ...patch });
  assert.equal(updateRoutine(db, 'gone', {}), null);
});

test('runs are listed newest first, keep what an update leaves out, and go with the routine', () => {
  // One run more than the default limit of 20, so the oldest, x1, falls off the list; it can still
  // be reached by its id below.
  for (let n = 1; n <= 21; n++) startRun(`x${n}`, n);
  assert.equal(listRoutineRuns(db, 'r').length, 20);
  assert.equal(getLatestRoutineRun(db, 'r')?.id, 'x21');
  // The error is set first so that the next update can show both rules: its null clears the error,
  // and the summary it doesn't mention stays.
  updateRoutineRun(db, 'x1', { summary: 'done', error: 'late' });
  const ended = updateRoutineRun(db, 'x1', { status: 'succeeded', completedAt: 9, error: null });
  assert.deepEqual(
    [ended?.status, ended?.completedAt, ended?.summary, ended?.error],
    ['succeeded', 9, 'done', null],
  );
  assert.equal(deleteRoutine(db, 'r'), true);
  assert.equal(deleteRoutine(db, 'r'), false);
  // The run was never deleted by itself; it went with its routine.
  assert.equal(getRoutineRun(db, 'x1'), null);
});

test('runs that an earlier daemon left behind end as failed', () => {
  startRun('lost', 1);
  startRun('ended', 2);
  // A run that already ended must keep its status and its completion time of 3.
  updateRoutineRun(db, 'ended', { status: 'succeeded', completedAt: 3 });
  assert.equal(failInterruptedRoutineRuns(db), 1);
  const lost = getRoutineRun(db, 'lost');
  assert.deepEqual([lost?.status, lost?.error], ['failed', 'daemon restarted']);
  assert.ok(lost?.completedAt);
  assert.equal(getRoutineRun(db, 'ended')?.completedAt, 3);
});
