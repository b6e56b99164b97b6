import { existsSync } from 'node:fs';
import express, { type Express } from 'express';
import type { RouteContext } from './context.ts';
import { registerCraftRoutes, registerStaticResourceRoutes } from './library/routes.ts';
import { registerMcpRoutes } from './mcp/routes.ts';
import { registerMemoryRoutes } from './memory/routes.ts';
import { registerActiveContextRoutes } from './operations/active-context.ts';
import { registerOperationsRoutes } from './operations/routes.ts';
import { registerProjectArtifactRoutes } from './projects/exchange/artifacts/routes.ts';
import { registerProjectExportRoutes } from './projects/exchange/export/routes.ts';
import { registerFinalizeRoutes } from './projects/exchange/hand-off/routes.ts';
import { registerImportRoutes } from './projects/exchange/import/routes.ts';
import { registerProjectFileRoutes } from './projects/file-routes.ts';
import { registerProjectUploadRoutes } from './projects/file-writing-routes.ts';
import { registerProjectRoutes } from './projects/routes.ts';
import { registerChatRoutes } from './providers/routes.ts';
import { registerRunRoutes } from './runs/routes.ts';
import { registerSettingsRoutes } from './settings/routes.ts';
import type { DaemonPaths } from './startup/folders.ts';
import { registerAnalyticsRoutes } from './telemetry/routes.ts';
import { registerOrbitRoutes } from './unattended/orbit-routes.ts';
import { registerRoutineRoutes } from './unattended/routine-routes.ts';

/** The route table. The first route that matches answers, so the order is part of the API. */
export function registerRoutes(app: Express, context: RouteContext, paths: DaemonPaths): void {
  if (existsSync(paths.STATIC_DIR)) app.use(express.static(paths.STATIC_DIR));
  registerOperationsRoutes(app, context);
  registerMemoryRoutes(app, context);
  registerAnalyticsRoutes(app, context);
  registerMcpRoutes(app, context);
  registerActiveContextRoutes(app, context);
  registerProjectRoutes(app, context);
  registerImportRoutes(app, context);
  registerStaticResourceRoutes(app, context);
  registerProjectArtifactRoutes(app, context);
  app.use('/artifacts', express.static(paths.ARTIFACTS_DIR));
  registerFinalizeRoutes(app, context);
  app.use('/frames', express.static(paths.FRAMES_DIR));
  registerProjectExportRoutes(app, context);
  registerProjectFileRoutes(app, context);
  registerSettingsRoutes(app, context);
  registerOrbitRoutes(app, context);
  registerCraftRoutes(app, context);
  registerProjectUploadRoutes(app, context);
  registerRunRoutes(app, context);
  registerRoutineRoutes(app, context);
  registerChatRoutes(app, context);
}
