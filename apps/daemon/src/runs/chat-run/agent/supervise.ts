import type { ChildProcess } from 'node:child_process';
import { redactionOf } from '@vantrel/platform/secret-redaction';
import { apiKeysOf } from '../../../runtimes/launch/environment.ts';
import { signalChild } from '../../child-exit.ts';
import { isStopped, type RunRecord } from '../../run-record.ts';
import type { ChatRequest } from '../chat-request.ts';
import { reportFailure } from '../failure.ts';
import type { RunLease } from '../lease.ts';
import { rememberExchange } from '../remember.ts';
import type { ChatRunServices } from '../services.ts';
import { endingOf } from './ending.ts';
import {
  createInactivityWatchdog,
  resolveChatRunInactivityTimeoutMs,
  stallMessage,
} from './inactivity.ts';
import type { LaunchPlan } from './launch-plan.ts';
import { AgentReport } from './report.ts';
import { openAgentSource } from './source.ts';

const STALL_KILL_GRACE_MS = 3000;

export interface AgentTurn {
  run: RunRecord;
  request: ChatRequest;
  plan: LaunchPlan;
  lease: RunLease;
}

/** Turns all that an agent process says and does into events of its run, up to the run's end. */
export function superviseAgent(
  { runs, sinks, paths }: ChatRunServices,
  { run, request, plan, lease }: AgentTurn,
  child: ChildProcess,
): void {
  const timeoutMs = resolveChatRunInactivityTimeoutMs();
  const watchdog = createInactivityWatchdog(timeoutMs, () => {
    if (isStopped(run)) return;
    const message = stallMessage(report, timeoutMs, plan.bin);
    runs.fail(run, 'AGENT_EXECUTION_FAILED', message, { retryable: true });
    run.acpSession?.abort();
    stopStalled(child);
  });
  const report = new AgentReport(
    runs,
    run,
    plan.def,
    watchdog,
    redactionOf(...apiKeysOf(plan.env)),
  );
  lease.hold(watchdog.stop);
  if (lease.grant) {
    sinks.activeChatAgentEventSinks.set(run.id, (payload) => report.payload(payload));
    lease.hold(() => sinks.activeChatAgentEventSinks.delete(run.id));
  }
  watchdog.noteActivity();

  child.on('error', (error) => {
    lease.release();
    runs.fail(run, 'AGENT_EXECUTION_FAILED', error.message);
  });
  const { output, session } = openAgentSource(child, plan, report, paths.UPLOAD_DIR);
  run.acpSession = session ?? null;
  child.stdout?.setEncoding('utf8').on('data', (text: string) => {
    report.noteStdout(text);
    output?.feed(text);
  });
  child.stderr?.setEncoding('utf8').on('data', (text: string) => report.stderr(text));
  child.on('close', (code, signal) => {
    output?.flush();
    lease.release();
    // A program that could not be started closes too.
    if (child.pid !== undefined) rememberExchange(paths, request, report.answer);
    const ending = endingOf({
      agentId: plan.def.id,
      code,
      signal,
      cancelled: run.cancelRequested,
      failed: report.failure !== undefined || (session?.hasFatalError() ?? false),
      turnCompleted: session?.completedSuccessfully?.() ?? false,
      silent: report.silent,
      stdoutTail: report.stdoutTail,
      stderrTail: report.stderrTail,
      env: plan.env,
    });
    if (ending.failure) reportFailure(runs, run, ending.failure);
    runs.finish(run, ending.status, ending.code, ending.signal);
  });
}

function stopStalled(child: ChildProcess): void {
  if (!child.killed) signalChild(child, 'SIGTERM');
  setTimeout(() => signalChild(child, 'SIGTERM'), STALL_KILL_GRACE_MS).unref();
  setTimeout(() => signalChild(child, 'SIGKILL'), 2 * STALL_KILL_GRACE_MS).unref();
}
