/*
 * Tests the routine service on a mocked clock, with a map in place of the database and a handler
 * that starts no real agent. Each test moves the clock or calls `runNow`, waits for `settled` so
 * that pending promise steps can finish, and then looks at the requests, the rows and the next
 * fire time.
 */
import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { setImmediate as settled } from 'node:timers/promises';
import type { RoutineRun } from '../../store/routines.ts';
import type { Routine } from './routine-record.ts';
import { type RoutineRunRequest, type RoutineRunStart, RoutineService } from './routine-service.ts';

const MINUTE = 60_000;
const NINE = Date.parse('2026-03-02T09:00Z');

/**
 * The schedule is unknown, as in `Routine`, so that a test can pass a damaged one.
 */
function routine(id: string, schedule: unknown, enabled = true): Routine {
  return {
    id,
    name: id,
    prompt: 'Go',
    schedule,
    target: { mode: 'create_each_run' },
    skillId: null,
    agentId: null,
    enabled,
    nextRunAt: null,
    lastRun: null,
    createdAt: 0,
    updatedAt: 0,
  };
}

const atNine = { kind: 'daily', time: '09:00', timezone: 'UTC' };

/** A service whose agents end when the test says so. */
function serviceAt(t: TestContext, now: number, routines: Routine[]) {
  // Timers and `Date` are mocked together, so that delays and the time of day agree.
  // `setImmediate` stays real, which `settled` depends on.
  t.mock.timers.enable({ apis: ['setTimeout', 'Date'], now });
  const requests: RoutineRunRequest[] = [];
  const rows = new Map<string, RoutineRun>();
  // Shared by all runs of one service: resolving it ends every one of them.
  const outcome = Promise.withResolvers<Awaited<RoutineRunStart['completion']>>();
  const service = new RoutineService(
    {
      list: () => routines,
      insertRun: (run) => rows.set(run.id, run),
      updateRun: (id, patch) => {
        const run = rows.get(id);
        if (run) rows.set(id, { ...run, ...patch });
      },
    },
    async (request) => {
      requests.push(request);
      // A routine with this prompt stands for a start that fails.
      if (request.routine.prompt === 'fail') throw new Error('no agent');
      const ids = { projectId: 'p', conversationId: 'c', agentRunId: `run-${requests.length}` };
      return { ...ids, completion: outcome.promise };
    },
  );
  return { service, requests, rows, outcome };
}

test('a machine that slept through the time runs once on waking, then again the next day', async (t) => {
  // The first schedule lacks a time and a zone and the second routine is disabled, so neither gets
  // a timer.
  const { service, requests } = serviceAt(t, NINE - 30 * MINUTE, [
    routine('broken', { kind: 'daily' }),
    routine('off', atNine, false),
    routine('morning', atNine),
  ]);
  service.start();
  assert.deepEqual(
    ['broken', 'off', 'morning'].map((id) => service.nextRunAt(id)),
    [null, null, NINE],
  );
  // Moves the clock to 11:00 without running timers, as sleep does. The minute ticked next lets
  // the waiting timer notice that 09:00 has passed.
  t.mock.timers.setTime(NINE + 120 * MINUTE);
  t.mock.timers.tick(MINUTE);
  await settled();
  assert.deepEqual(
    requests.map(({ trigger }) => trigger),
    ['scheduled'],
  );
  assert.equal(service.nextRunAt('morning'), NINE + 24 * 60 * MINUTE);
});

test('a clock set back after a firing does not bring the same time again', async (t) => {
  const { service, requests } = serviceAt(t, NINE - 2000, [routine('morning', atNine)]);
  service.start();
  t.mock.timers.tick(2000);
  // The timer has fired at 09:00, but the routine is rearmed only in a later promise step, when
  // the clock shows half a second before nine. Without the served time, 09:00 today would be next
  // again.
  t.mock.timers.setTime(NINE - 500);
  await settled();
  assert.equal(requests.length, 1);
  assert.equal(service.nextRunAt('morning'), NINE + 24 * 60 * MINUTE);
});

test('a start that fails leaves no run behind, and the routine armed', async (t) => {
  const failing = { ...routine('morning', atNine), prompt: 'fail' };
  const { service, rows } = serviceAt(t, NINE - 2000, [failing]);
  const log = t.mock.method(console, 'error', () => {});
  service.start();
  t.mock.timers.tick(2000);
  await settled();
  assert.equal(
    log.mock.calls[0]?.arguments.join(' '),
    '[vx] routine morning scheduled run failed: no agent',
  );
  // A row is inserted only after the handler has returned, so a failed start has none to clean up.
  assert.equal(rows.size, 0);
  assert.equal(service.nextRunAt('morning'), NINE + 24 * 60 * MINUTE);
  await assert.rejects(service.runNow('gone'), /^Error: Routine gone not found$/);
});

test('starts at the same moment are one run; its row gets the outcome', async (t) => {
  // Disabled routines have no timer but can still be run by hand.
  const { service, requests, rows, outcome } = serviceAt(t, NINE, [routine('off', atNine, false)]);
  const [one, other] = await Promise.all([service.runNow('off'), service.runNow('off')]);
  // Both calls got the same promise, hence the same object. The third call comes after that start
  // has settled and so makes a second request.
  assert.equal(one, other);
  await service.runNow('off');
  assert.equal(requests.length, 2);
  assert.deepEqual(
    [...rows.values()].map(({ status }) => status),
    ['running', 'running'],
  );
  outcome.resolve({ status: 'succeeded', summary: 'Done.' });
  await settled();
  const [row] = rows.values();
  // The clock was never ticked here, so the run completes at the very time the service was
  // created.
  assert.deepEqual(
    [row?.status, row?.summary, row?.error, row?.completedAt],
    ['succeeded', 'Done.', null, NINE],
  );
});
