import type { Server } from 'node:http';
import { failureMessage } from '@vantrel/platform/failure-text';
import { saveUnsavedAnswer } from '../runs/unsaved-answer.ts';
import { stopSchedules } from '../unattended/schedules.ts';
import type { DaemonServices } from './services.ts';

/** Ties the daemon's work to its server. A host that closes the server calls the result meanwhile. */
export function endWithServer(server: Server, services: DaemonServices): () => Promise<void> {
  const shutdown = onceOnly(() => shutdownDaemonRuns(services));
  server.on('close', async () => {
    await shutdown();
    stopSchedules(services);
  });
  server.on('error', (error) => {
    console.error(`[vx] server error, no more scheduled runs: ${failureMessage(error)}`);
    stopSchedules(services);
  });
  return shutdown;
}

async function shutdownDaemonRuns({ db, daemon, runs, analytics }: DaemonServices): Promise<void> {
  daemon.daemonShuttingDown = true;
  await runs.shutdownActive({ graceMs: resolveChatRunShutdownGraceMs() });
  for (const run of runs.list()) saveUnsavedAnswer(db, run);
  await analytics.shutdown();
}

/** `VX_CHAT_RUN_SHUTDOWN_GRACE_MS`: an empty value gives agents no time at all. */
export function resolveChatRunShutdownGraceMs(env: NodeJS.ProcessEnv = process.env): number {
  const given = Number(env['VX_CHAT_RUN_SHUTDOWN_GRACE_MS']);
  return Number.isFinite(given) ? Math.max(0, Math.floor(given)) : 3000;
}

/** The first call does the work; later ones complete at once. */
function onceOnly(task: () => Promise<void>): () => Promise<void> {
  let started = false;
  return async () => {
    if (started) return;
    started = true;
    await task();
  };
}
