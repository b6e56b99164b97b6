import type { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { readAnalyticsConfig } from './analytics/config.ts';

/** Tells the user interface whether and where it may send its own events. */
export function registerAnalyticsRoutes(app: Router, { paths }: Pick<RouteContext, 'paths'>): void {
  app.get('/api/analytics/config', async (_request, response) => {
    response.json(await readAnalyticsConfig(paths.RUNTIME_DATA_DIR));
  });
}
