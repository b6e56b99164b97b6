import { existsSync } from 'node:fs';
import { loadOnce } from '@vantrel/platform/on-demand';
import express, { type Express, type Router } from 'express';
import type { RouteContext } from './context.ts';
import { logRefusalsBriefly } from './http/refusals.ts';
import { routesOnDemand } from './http/routes-on-demand.ts';
import { registerOperationsRoutes } from './operations/routes.ts';
import type { DaemonServices } from './startup/services.ts';

type Registration = (routes: Router, context: RouteContext) => void;

/**
 * The route table. The first route that matches answers, so the order is part of the API. A
 * subsystem is loaded with the first request below one of its paths.
 */
export function registerRoutes(app: Express, services: DaemonServices): void {
  const { paths } = services;
  const context = loadOnce(async () => {
    const { createRouteContext } = await import('./context.ts');
    return createRouteContext(services);
  });
  const below = (folders: string[], load: () => Promise<Registration>) => {
    const register = async (routes: Router) => (await load())(routes, await context());
    app.route(folders.map((folder) => `${folder}{/*rest}`)).all(routesOnDemand(register));
  };

  if (existsSync(paths.STATIC_DIR)) app.use(express.static(paths.STATIC_DIR));
  registerOperationsRoutes(app, services);
  below(['/api/memory'], async () => (await import('./memory/routes.ts')).registerMemoryRoutes);
  below(
    ['/api/analytics'],
    async () => (await import('./telemetry/routes.ts')).registerAnalyticsRoutes,
  );
  below(['/api/mcp'], async () => (await import('./mcp/routes.ts')).registerMcpRoutes);
  below(
    ['/api/active'],
    async () => (await import('./operations/active-context-routes.ts')).registerActiveContextRoutes,
  );
  below(
    ['/api/projects', '/api/conversations', '/api/templates'],
    async () => (await import('./projects/routes.ts')).registerProjectRoutes,
  );
  below(
    ['/api/import'],
    async () => (await import('./projects/exchange/import/routes.ts')).registerImportRoutes,
  );
  below(['/api/agents'], async () => (await import('./runtimes/routes.ts')).registerAgentRoutes);
  below(
    [
      '/api/prompt-templates',
      '/api/skills',
      '/api/design-templates',
      '/api/codex-pets',
      '/api/design-systems',
    ],
    async () => (await import('./library/routes.ts')).registerStaticResourceRoutes,
  );
  below(
    ['/api/upload', '/api/artifacts'],
    async () =>
      (await import('./projects/exchange/artifacts/routes.ts')).registerProjectArtifactRoutes,
  );
  app.use('/artifacts', express.static(paths.ARTIFACTS_DIR));
  below(
    ['/api/projects/:id/finalize'],
    async () => (await import('./projects/exchange/hand-off/routes.ts')).registerFinalizeRoutes,
  );
  app.use('/frames', express.static(paths.FRAMES_DIR));
  below(
    ['/api/projects/:id/archive', '/api/projects/:id/export'],
    async () => (await import('./projects/exchange/export/routes.ts')).registerProjectExportRoutes,
  );
  below(
    ['/api/projects/:id'],
    async () => (await import('./projects/file-routes.ts')).registerProjectFileRoutes,
  );
  below(
    ['/api/app-config'],
    async () => (await import('./settings/routes.ts')).registerSettingsRoutes,
  );
  below(
    ['/api/orbit'],
    async () => (await import('./unattended/orbit-routes.ts')).registerOrbitRoutes,
  );
  below(['/api/craft'], async () => (await import('./library/routes.ts')).registerCraftRoutes);
  below(
    ['/api/projects/:id/upload'],
    async () => (await import('./projects/file-writing-routes.ts')).registerProjectUploadRoutes,
  );
  below(
    ['/api/runs', '/api/chat'],
    async () => (await import('./runs/routes.ts')).registerRunRoutes,
  );
  below(
    ['/api/routines'],
    async () => (await import('./unattended/routine-routes.ts')).registerRoutineRoutes,
  );
  below(
    ['/api/proxy', '/api/provider', '/api/test'],
    async () => (await import('./providers/routes.ts')).registerChatRoutes,
  );
  app.use(logRefusalsBriefly);
}
