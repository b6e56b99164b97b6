import { loadOnce } from '@vantrel/platform/on-demand';
import { type RequestHandler, Router } from 'express';

/** Stands for routes whose code is loaded with the first request that they may answer. */
export function routesOnDemand(register: (routes: Router) => Promise<void>): RequestHandler {
  const load = loadOnce(async () => {
    const routes = Router();
    await register(routes);
    return routes;
  });
  return async (request, response, next) => {
    const routes = await load();
    routes(request, response, next);
  };
}
