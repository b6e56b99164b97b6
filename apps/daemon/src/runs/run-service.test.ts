/*
 * Drives the run service directly, with no HTTP server: runs are created and pushed through emit,
 * finish, cancel and shutdown by hand. What they did is read from the log, from a fake follower
 * and from the promise of a waiter. Two tests spawn a real Node process that ignores SIGTERM,
 * because only a real one can show that the SIGKILL arrives.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { test } from 'node:test';
import { createSseResponse } from '../http/event-stream.ts';
import { createSseErrorPayload } from '../http/responses.ts';
import type { RunClient } from './run-record.ts';
import { createChatRunService, eventsAfter } from './run-service.ts';

const service = (options = {}) =>
  createChatRunService({ createSseResponse, createSseErrorPayload, ...options });

/** Follows a run as its streams do. */
function follower() {
  const seen: string[] = [];
  const client: RunClient = {
    send: (event, _data, id) => seen.push(`${id} ${event}`),
    end: () => seen.push('closed'),
    cleanup() {},
  };
  return { seen, client };
}

test('event ids go on counting when old events are dropped', () => {
  const runs = service({ maxEvents: 3 });
  const run = runs.create();
  // Five events get the ids 1 to 5, and a log of three has dropped 1 and 2 by then. The NaN below
  // stands for an unreadable resume point and yields the whole log.
  for (let count = 0; count < 5; count += 1) runs.emit(run, 'agent', {});
  const idsAfter = (after: number) => eventsAfter(run, after).map(({ id }) => id);
  assert.deepEqual(idsAfter(0), [3, 4, 5]);
  assert.deepEqual(idsAfter(4), [5]);
  assert.deepEqual(idsAfter(Number.NaN), [3, 4, 5]);
});

test('a run ends once, first for those who follow it, then for those who wait', async () => {
  const runs = service();
  const run = runs.create({ projectId: 'project-1', agentId: 7 });
  const { seen, client } = follower();
  run.clients.add(client);
  const waited = runs.wait(run);
  // The rejection goes through fail, which logs the error as event 1 and lets finish add the end
  // as event 2.
  runs.start(run, () => Promise.reject(new Error('no disk left')));
  const body = await waited;
  // Has no effect, since the run has already failed: no third event, and the exit code stays 1.
  runs.finish(run, 'succeeded', 0);
  assert.deepEqual(seen, ['1 error', '2 end', 'closed']);
  assert.deepEqual(
    [body.status, body.exitCode, body.projectId, body.agentId],
    ['failed', 1, 'project-1', null],
  );
  assert.deepEqual(await runs.wait(run), body);
});

test('a filter that is not a text does not filter', () => {
  const runs = service();
  const [first, second] = [runs.create({ projectId: 'a' }), runs.create({ projectId: 'b' })];
  runs.finish(first, 'failed');
  // The array is no text, so that filter is ignored rather than matched against its element.
  const cases: [object, object[]][] = [
    [{}, [first, second]],
    [{ projectId: '', status: ['failed'] }, [first, second]],
    [{ status: 'active' }, [second]],
    [{ status: 'failed' }, [first]],
    [{ projectId: 'a', status: 'active' }, []],
  ];
  for (const [filter, expected] of cases) assert.deepEqual(runs.list(filter), expected);
});

/** A process that only SIGKILL ends. */
async function stubbornChild() {
  const script = "process.on('SIGTERM', () => {}); setTimeout(() => {}, 30000); console.log('up')";
  const child = spawn(process.execPath, ['-e', script], { stdio: ['ignore', 'pipe', 'inherit'] });
  // The script prints only after its SIGTERM handler is set. A signal sent earlier would end the
  // child and prove nothing.
  await once(child.stdout, 'data');
  return child;
}

test('an agent that ignores a cancel is killed', async (t) => {
  const runs = service();
  const run = runs.create();
  const child = await stubbornChild();
  run.child = child;
  // Must come before the cancel, whose kill timer would otherwise be a real one that the tick
  // can't advance.
  t.mock.timers.enable({ apis: ['setTimeout'] });
  runs.cancel(run);
  t.mock.timers.tick(3000);
  await once(child, 'exit');
  assert.equal(child.signalCode, 'SIGKILL');
});

test('shutdown leaves no agent behind, not even that of a run that is already over', async () => {
  const runs = service();
  const run = runs.create();
  const child = await stubbornChild();
  run.child = child;
  // Ends the run but leaves its process alone, which is the state that shutdown has to notice.
  runs.finish(run, 'failed', 1);
  await runs.shutdownActive({ graceMs: 50 });
  assert.equal(child.signalCode, 'SIGKILL');
  assert.equal(run.status, 'failed');
});
