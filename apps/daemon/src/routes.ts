import { existsSync } from 'node:fs';
import express, { type Express } from 'express';
import type { RouteContext } from './context.ts';
import { registerOperationsRoutes } from './operations/routes.ts';
import type { DaemonPaths } from './startup/folders.ts';

/** The route table. The first route that matches answers, so the order is part of the API. */
export function registerRoutes(app: Express, context: RouteContext, paths: DaemonPaths): void {
  if (existsSync(paths.STATIC_DIR)) app.use(express.static(paths.STATIC_DIR));
  registerOperationsRoutes(app, context);
  app.use('/artifacts', express.static(paths.ARTIFACTS_DIR));
  app.use('/frames', express.static(paths.FRAMES_DIR));
}
