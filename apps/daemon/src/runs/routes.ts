/*
 * Offers runs over HTTP. A run starts in one of two ways: one answers with an id, under which
 * events are fetched separately, while the other makes its own response the event stream. Both
 * pass through the same start function, and both are turned away during shutdown, when runs can
 * still be read and cancelled.
 */
import { recordOf } from '@vantrel/platform/records';
import type { RequestHandler, Response, Router } from 'express';
import type { RouteContext } from '../context.ts';
import type { RunRecord } from './run-record.ts';

type RunRoutesContext = Pick<RouteContext, 'design' | 'http' | 'chat' | 'lifecycle'>;

export function registerRunRoutes(app: Router, context: RunRoutesContext): void {
  const { runs } = context.design;
  const { sendApiError } = context.http;
  const { startChatRun } = context.chat;

  const unlessShuttingDown: RequestHandler = (_request, response, next) => {
    if (!context.lifecycle.isDaemonShuttingDown()) return next();
    sendApiError(response, 503, 'UPSTREAM_UNAVAILABLE', 'daemon is shutting down');
  };
  // Sends the 404 itself, so a caller that gets null must not answer again.
  const findRun = (id: string, response: Response): RunRecord | null => {
    const run = runs.get(id);
    if (!run) sendApiError(response, 404, 'NOT_FOUND', 'run not found');
    return run;
  };

  app.post('/api/runs', unlessShuttingDown, (request, response) => {
    const body = recordOf(request.body);
    const run = runs.create(body);
    // Answered before the start, so a refused turn shows in the run's events and not in this
    // status.
    response.status(202).json({ runId: run.id });
    runs.start(run, () => startChatRun(body, run));
  });

  app.get('/api/runs', (request, response) => {
    response.json({ runs: runs.list(request.query).map(runs.statusBody) });
  });

  app.get('/api/runs/:id', (request, response) => {
    const run = findRun(request.params.id, response);
    if (run) response.json(runs.statusBody(run));
  });

  app.get('/api/runs/:id/events', (request, response) => {
    const run = findRun(request.params.id, response);
    if (run) runs.stream(run, request, response);
  });

  app.post('/api/runs/:id/cancel', (request, response) => {
    const run = findRun(request.params.id, response);
    if (!run) return;
    runs.cancel(run);
    response.json({ ok: true });
  });

  app.post('/api/chat', unlessShuttingDown, (request, response) => {
    const run = runs.create();
    // Attached before the start, so the client is already following when the first events come.
    runs.stream(run, request, response);
    runs.start(run, () => startChatRun(request.body, run));
  });
}
