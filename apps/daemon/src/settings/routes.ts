/*
 * Reads and writes the stored app configuration over HTTP. A write also hands the resulting orbit
 * part to the orbit service. The origin check is registered ahead of both handlers and the error
 * answer behind them, because Express goes through them in that order.
 */
import { recordOf } from '@vantrel/platform/records';
import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orMessage } from '../http/failure-answers.ts';
import { sameOriginOnly } from '../http/gates.ts';

export function registerSettingsRoutes(
  app: Router,
  { appConfig, http, orbit, paths }: Pick<RouteContext, 'appConfig' | 'http' | 'orbit' | 'paths'>,
): void {
  const dataDir = paths.RUNTIME_DATA_DIR;
  const routes = Router();
  routes.use('/api/app-config', sameOriginOnly(http.resolvedPortRef));

  routes.get('/api/app-config', async (_request, response) => {
    response.json({ config: await appConfig.readAppConfig(dataDir) });
  });

  routes.put('/api/app-config', async (request, response) => {
    const update = recordOf(request.body);
    const config = await appConfig.writeAppConfig(dataDir, update);
    // Storing alone would leave the running service on its former settings.
    orbit.orbitService.configure(config.orbit);
    response.json({ config });
  });

  routes.use(orMessage(500));
  app.use(routes);
}
