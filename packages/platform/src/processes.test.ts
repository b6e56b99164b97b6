/*
 * Exercises `runCommand` and `stopProcesses` with real Node child processes: results, start
 * failures, limits, leftover grandchildren and stopping by id. Children print their ids or a word,
 * so that the tests can tell that they are running and check on them afterwards.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { test } from 'node:test';
import { type CommandOptions, isProcessAlive, runCommand, stopProcesses } from './processes.ts';

const run = (script: string, options: Partial<CommandOptions> = {}) =>
  runCommand(process.execPath, ['-e', script], {
    timeoutMs: 10_000,
    maxOutputBytes: 1000,
    ...options,
  });

test('a command gives its output, its code and its input back', async () => {
  const result = await run('process.stdin.pipe(process.stdout); process.exitCode = 3', {
    input: 'grüße',
  });
  assert.deepEqual([result.code, result.stdout, result.timedOut], [3, 'grüße', false]);
  // The child exits without reading a million characters of input; the broken pipe must not turn
  // into a failure.
  assert.equal((await run('process.exit()', { input: 'x'.repeat(1_000_000) })).code, 0);
});

test('a command that cannot start is a result', async () => {
  const limits = { timeoutMs: 1000, maxOutputBytes: 10 };
  assert.match(String((await runCommand('/no/such/program', [], limits)).error), /ENOENT/);
  // Node throws at once for a null byte in the name, whereas a missing program is reported by an
  // event; both must end up in `error`.
  assert.ok((await runCommand('a\0b', [], limits)).error);
});

test('a command past a limit is gone afterwards, even when it ignores SIGTERM', async () => {
  const stubborn = 'process.on("SIGTERM", () => {}); console.log(process.pid);';
  const late = await run(`${stubborn} setInterval(() => {}, 1000)`, {
    timeoutMs: 500,
    graceMs: 100,
  });
  assert.equal(late.timedOut, true);
  // Signal 0 only asks whether the process exists, and ESRCH says that it does not.
  assert.throws(() => process.kill(Number(late.stdout), 0), { code: 'ESRCH' });

  // One print is 999 letters and a newline, and the kept output ends at the limit of 1000.
  const loud = await run('setInterval(() => console.log("x".repeat(999)), 1)');
  assert.deepEqual([loud.overflowed, loud.stdout.length], [true, 1000]);
});

test('a grandchild that keeps the pipes open does not hold the result back', async () => {
  // The grandchild inherits the pipes and would hold them open for 30 seconds, longer than the 10
  // second timeout.
  const { code, stdout } = await run(`
    const { spawn } = require('node:child_process');
    const options = { stdio: 'inherit', detached: true };
    const grandchild = spawn(process.execPath, ['-e', 'setTimeout(() => {}, 30000)'], options);
    grandchild.unref();
    console.log(grandchild.pid);
  `);
  assert.equal(code, 0);
  // A successful kill proves that the grandchild was still alive, and also cleans it up.
  assert.ok(process.kill(Number(stdout), 'SIGKILL'), 'it runs on');
});

test('stopping by id kills what ignores SIGTERM, and never signals a group', async () => {
  const start = (onTerm: string) =>
    spawn(process.execPath, ['-e', `${onTerm} setInterval(() => {}, 1000); console.log('up')`], {
      stdio: ['ignore', 'pipe', 'inherit'],
    });
  const polite = start('');
  const stubborn = start('process.on("SIGTERM", () => {});');
  // Waiting for both outputs makes sure that the SIGTERM handler is in place before any signal.
  await Promise.all([once(polite.stdout, 'data'), once(stubborn.stdout, 'data')]);
  // The result lists ids from highest to lowest.
  const pids = [polite.pid, stubborn.pid].toSorted((left, right) => Number(right) - Number(left));

  // To `kill`, 0 means the own process group and -1 every process it may signal, so these must be
  // dropped, as must the text, the own id and the duplicate.
  const result = await stopProcesses([0, -1, 'x', process.pid, ...pids, polite.pid], 300);
  assert.deepEqual(result, {
    alreadyStopped: false,
    matchedPids: pids,
    forcedPids: [stubborn.pid],
    remainingPids: [],
    stoppedPids: pids,
  });
  // An id whose process has already ended counts as stopped.
  assert.deepEqual((await stopProcesses([polite.pid], 300)).stoppedPids, [polite.pid]);
  assert.equal((await stopProcesses([0, -1, process.pid])).alreadyStopped, true);
  assert.equal(isProcessAlive(0), false);
});
