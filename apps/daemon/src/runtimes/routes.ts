import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orPlainError } from '../http/failure-answers.ts';
import { detectAgents } from './detection/detect-agents.ts';

export function registerAgentRoutes(
  app: Router,
  { paths, appConfig }: Pick<RouteContext, 'paths' | 'appConfig'>,
): void {
  const routes = Router();

  /** By settings. Each look starts dozens of programs, and any web page can make a browser ask. */
  const looks = new Map<string, ReturnType<typeof detectAgents>>();
  routes.get('/api/agents', async (_request, response) => {
    const { agentCliEnv = {} } = await appConfig.readAppConfig(paths.RUNTIME_DATA_DIR);
    const key = JSON.stringify(agentCliEnv);
    const look = looks.get(key) ?? detectAgents(agentCliEnv).finally(() => looks.delete(key));
    looks.set(key, look);
    response.json({ agents: await look });
  });

  routes.use(orPlainError);
  app.use(routes);
}
