/*
 * Registers the daemon's operational endpoints: health, version, status, database upkeep, shutdown
 * and metrics. The database handlers go through answering, which turns a report into JSON and a
 * failure into a 500; the other handlers write their answers themselves. Verify, vacuum and
 * shutdown pass requireLocalDaemonRequest before their handler runs.
 */
import { failureText } from '@vantrel/platform/failure-text';
import type { Express, RequestHandler } from 'express';
import type { RouteContext } from '../context.ts';
import { requireLocalDaemonRequest } from '../http/local-guard.ts';
import { inspectSqliteDatabase, verifySqliteIntegrity } from '../store/inspection.ts';
import { readCurrentAppVersionInfo } from './app-version.ts';
import { compactDatabase, countInstalledPlugins } from './database.ts';

type OperationsContext = Pick<RouteContext, 'db' | 'daemon' | 'paths'>;

export function registerOperationsRoutes(
  app: Express,
  { db, daemon, paths }: OperationsContext,
): void {
  const database = { db, file: paths.DATABASE_FILE };

  app.get('/api/health', (_request, response) => {
    response.json({ ok: true, version: readCurrentAppVersionInfo().version });
  });
  app.get('/api/version', (_request, response) => {
    response.json({ version: readCurrentAppVersionInfo() });
  });
  app.get('/api/daemon/status', (_request, response) => {
    response.json({
      ok: true,
      version: readCurrentAppVersionInfo().version,
      bindHost: daemon.bindHost,
      port: daemon.resolvedPort,
      dataDir: paths.RUNTIME_DATA_DIR,
      mediaConfigDir: process.env['VX_MEDIA_CONFIG_DIR'] ?? null,
      pid: process.pid,
      shuttingDown: daemon.daemonShuttingDown,
      installedPlugins: countInstalledPlugins(db),
    });
  });
  app.get(
    '/api/daemon/db',
    answering(() => inspectSqliteDatabase(database)),
  );
  app.post(
    '/api/daemon/db/verify',
    requireLocalDaemonRequest,
    answering((request) => {
      // "1" and "TRUE" ask for the quick check. A missing parameter becomes an empty text and
      // counts as false, as does a repeated one, which turns into "1,1".
      const quick = String(request.query['quick'] ?? '').toLowerCase();
      return verifySqliteIntegrity({ db, quick: quick === '1' || quick === 'true' });
    }),
  );
  app.post(
    '/api/daemon/db/vacuum',
    requireLocalDaemonRequest,
    answering(() => compactDatabase(database)),
  );
  app.post('/api/daemon/shutdown', requireLocalDaemonRequest, (_request, response) => {
    // 202, because the stop has not begun when this is written. process.emit only calls the
    // SIGTERM listeners inside this process, so without a listener nothing would stop.
    response.status(202).json({ ok: true, scheduled: true });
    // The host's own signal handler stops the daemon; the answer is on its way by then.
    setImmediate(() => process.emit('SIGTERM', 'SIGTERM'));
  });
  // Read once at registration: a later change of the variable has no effect, and an unset one
  // leaves the route in place.
  if (process.env['VX_METRICS_ENDPOINT'] !== 'disabled') {
    app.get('/api/metrics', async (_request, response) => {
      // Loaded by the first request for metrics; later requests get the same module, and so the
      // same register, from the module cache.
      const { register } = await import('prom-client');
      response.setHeader('Content-Type', register.contentType);
      response.end(await register.metrics());
    });
  }
}

/** Answers what the report gives, or 500 with what went wrong. */
function answering(report: (request: Parameters<RequestHandler>[0]) => unknown): RequestHandler {
  return async (request, response) => {
    try {
      // The await takes plain values and promises alike, and a report that throws before it
      // returns a promise still lands in the catch.
      response.json(await report(request));
    } catch (error) {
      response.status(500).json({ error: failureText(error) });
    }
  };
}
