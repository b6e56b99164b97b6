/*
 * Runs the command line against a test daemon, a fake server or nothing at all, and checks its
 * exit codes and output. The tests cover the daemon subcommands, the exit code for database
 * issues, the refusal of bad ports and the way signals stop a daemon whose agent is still running.
 * Daemons and folders are released through `t.after`, so this also happens when an assertion
 * fails.
 */
import assert from 'node:assert/strict';
import type { ChildProcess } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { waitForProcessExit } from '@vantrel/platform/processes';
import { startTestDaemon } from '../../testing/daemon.ts';
import { installFakeAgents, nextFakeAgentRun } from '../../testing/fake-agents.ts';
import { sendJson, startFakeProvider } from '../../testing/model-provider.ts';
import { runVx } from '../testing/run-vx.ts';

test('a running daemon tells its state, checks its database and stops', async (t) => {
  const daemon = await startTestDaemon({ command: ['daemon', 'start'] });
  t.after(() => daemon.stop());
  const vx = (...args: string[]) => runVx(['daemon', ...args], { url: daemon.url });

  assert.match(
    (await vx('status')).stdout,
    /^\[daemon\] 127\.0\.0\.1:\d+ v\S+ pid=\d+ plugins=0$/m,
  );
  assert.match((await vx('db', 'status')).stdout, /^ {2}location: {7}\S+app\.sqlite$/m);
  const check = await vx('db', 'verify', '--quick');
  assert.equal(check.code, 0);
  assert.match(check.stdout, /^\[db verify\] mode=quick_check {2}ok=true {2}issues=0 {2}\d+ms$/m);
  assert.match((await vx('db', 'vacuum')).stdout, /^\[db vacuum\] reclaimed /);

  // Listening begins before the stop is sent, as the daemon could close before the command
  // returns.
  const closed = once(daemon.child, 'close');
  assert.equal((await vx('stop')).stdout, '[daemon] shutdown scheduled\n');
  // Code 0 and no signal: the daemon ended by itself.
  assert.deepEqual(await closed, [0, null]);
  const gone = await vx('status');
  assert.equal(gone.code, 64);
  assert.equal(JSON.parse(gone.stderr).error.code, 'daemon-not-running');
});

test('database issues exit 4 in either form', async (t) => {
  const issues = [{ kind: 'foreign_key', message: 'row 3 of messages' }];
  const report = { ok: false, mode: 'integrity_check', issues, elapsedMs: 1 };
  // Every request gets the same report, which lets the test show an issue without damaging a
  // database.
  const daemon = await startFakeProvider((_request, response) => sendJson(response, 200, report));
  t.after(() => daemon.stop());
  const plain = await runVx(['daemon', 'db', 'verify'], { url: daemon.url });
  // The summary goes to stdout, so stderr holds just the line of the one issue.
  assert.deepEqual([plain.code, plain.stderr], [4, '  [foreign_key] row 3 of messages\n']);
  const json = await runVx(['daemon', 'db', 'verify', '--json'], { url: daemon.url });
  assert.deepEqual([json.code, JSON.parse(json.stdout)], [4, report]);
});

test('a port that is none is refused before anything starts', async () => {
  // Arguments, extra environment and the port as the message shows it: one out of range, a flag
  // without its value and text from the environment.
  const cases: [string[], Record<string, string>, string][] = [
    [['--port', '99999'], {}, '99999'],
    [['--port'], {}, '(none)'],
    [['daemon', 'start', '--headless'], { VX_PORT: 'x' }, 'x'],
  ];
  for (const [args, env, port] of cases) {
    const { code, stderr } = await runVx(args, { env });
    assert.deepEqual([code, stderr], [1, `invalid port: ${port}\n`]);
  }
});

test('one Ctrl-C that arrives twice leaves agents their time, a second one does not', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'vx-cli-'));
  t.after(() => rm(folder, { recursive: true }));
  const script = { script: 'hanging', env: { FAKE_AGENT_IGNORE_SIGTERM: '1' } };
  await installFakeAgents(folder, { gemini: script });

  async function stopWithin(graceMs: number, stop: (child: ChildProcess) => void) {
    const record = join(folder, `record-${graceMs}`);
    const daemon = await startTestDaemon({
      path: [folder],
      env: { FAKE_AGENT_RECORD: record, VX_CHAT_RUN_SHUTDOWN_GRACE_MS: String(graceMs) },
    });
    t.after(() => daemon.stop());
    await daemon.api('POST', '/api/runs', { agentId: 'gemini', message: 'Wait' });
    // The stop must not come before the agent runs, or there would be nothing to wait for.
    const { pid } = await nextFakeAgentRun(record);
    const closed = once(daemon.child, 'close');
    const stoppedAt = performance.now();
    stop(daemon.child);
    assert.deepEqual(await closed, [0, null]);
    const tookMs = performance.now() - stoppedAt;
    // The agent has to be gone too, not just the daemon.
    assert.equal(await waitForProcessExit(pid, 10_000), true);
    return tookMs;
  }
  // Two of the same signal could arrive as one.
  const atOnce = (child: ChildProcess) => child.kill('SIGINT') && child.kill('SIGTERM');
  // Both signals count as one request, so the daemon waits out its full 400 ms.
  assert.ok((await stopWithin(400, atOnce)) >= 400);
  // Signals 200 ms apart count as separate requests, and the second cuts the 20 s grace short.
  // They repeat until the daemon closes, which also ends the interval.
  const againAndAgain = (child: ChildProcess) => {
    const timer = setInterval(() => child.kill('SIGINT'), 200);
    child.once('close', () => clearInterval(timer));
  };
  assert.ok((await stopWithin(20_000, againAndAgain)) < 20_000);
});
