/*
 * Exposes the orbit service over HTTP: one route reports its status, the other starts a run by
 * hand. The origin gate is registered before both and the error handler after them, since Express
 * goes by order of registration.
 */
import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orMessage } from '../http/failure-answers.ts';
import { sameOriginOnly } from '../http/gates.ts';

export function registerOrbitRoutes(
  app: Router,
  { http, orbit: { orbitService } }: Pick<RouteContext, 'http' | 'orbit'>,
): void {
  const routes = Router();
  routes.use('/api/orbit', sameOriginOnly(http.resolvedPortRef));

  routes.get('/api/orbit/status', async (_request, response) => {
    response.json(await orbitService.status());
  });

  routes.post('/api/orbit/run', async (_request, response) => {
    response.json(await orbitService.start('manual'));
  });

  routes.use(orMessage(500));
  app.use(routes);
}
