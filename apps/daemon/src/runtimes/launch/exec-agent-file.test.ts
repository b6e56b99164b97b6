/*
 * Runs real child processes, with Node itself as the agent, to check what `execAgentFile` returns
 * and what its errors carry.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { ExecAgentError, execAgentFile } from './exec-agent-file.ts';

const node = (script: string, timeoutMs = 10_000, maxOutputBytes?: number) =>
  execAgentFile(process.execPath, ['-e', script], { timeoutMs, maxOutputBytes });

/**
 * Only the expected fields are compared, and `assert.rejects` needs the `true`.
 */
const failure = (expected: Partial<ExecAgentError>) => (error: unknown) => {
  assert(error instanceof ExecAgentError);
  assert.partialDeepStrictEqual({ ...error }, expected);
  return true;
};

test('a program that fails, cannot start or prints too much rejects with what is known', async () => {
  const streams = 'console.log("out"); console.error("err");';
  assert.deepEqual(await node(streams), { stdout: 'out\n', stderr: 'err\n' });
  const known = { code: 3, stdout: 'out\n', stderr: 'err\n' };
  // Setting `exitCode` lets the process end by itself, so both streams are written out first.
  await assert.rejects(node(`${streams} process.exitCode = 3`), failure(known));
  await assert.rejects(node(`console.log("12345")`, 10_000, 4), failure({ stdout: '1234' }));
  const missing = execAgentFile('/no/such/agent', [], { timeoutMs: 1000 });
  await assert.rejects(missing, failure({ code: 'ENOENT' }));
});

test('the time limit holds for a program that ignores its end', async () => {
  const started = performance.now();
  // The wait should end near 700 + 400 = 1100 ms. The bound of 2600 lies before the kill at 2700,
  // so waiting for the kill would fail.
  await assert.rejects(node('process.on("SIGTERM", () => {}); setInterval(() => {}, 1000)', 700));
  // It is killed two seconds after the limit.
  assert(performance.now() - started < 2600);
});
