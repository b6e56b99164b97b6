import { existsSync } from 'node:fs';
import express, { type Express } from 'express';
import type { RouteContext } from './context.ts';
import { registerOperationsRoutes } from './operations/routes.ts';
import { registerProjectFileRoutes } from './projects/file-routes.ts';
import { registerProjectUploadRoutes } from './projects/file-writing-routes.ts';
import { registerProjectRoutes } from './projects/routes.ts';
import { registerChatRoutes } from './providers/routes.ts';
import { registerRunRoutes } from './runs/routes.ts';
import type { DaemonPaths } from './startup/folders.ts';

/** The route table. The first route that matches answers, so the order is part of the API. */
export function registerRoutes(app: Express, context: RouteContext, paths: DaemonPaths): void {
  if (existsSync(paths.STATIC_DIR)) app.use(express.static(paths.STATIC_DIR));
  registerOperationsRoutes(app, context);
  registerProjectRoutes(app, context);
  app.use('/artifacts', express.static(paths.ARTIFACTS_DIR));
  app.use('/frames', express.static(paths.FRAMES_DIR));
  registerProjectFileRoutes(app, context);
  registerProjectUploadRoutes(app, context);
  registerRunRoutes(app, context);
  registerChatRoutes(app, context);
}
