/*
 * Serves the install and uninstall requests for skills and design systems. Each route first passes
 * the local-origin check, then hands the work to the install or uninstall functions and turns
 * their result into a response. An install counts only once the catalog lists the new item;
 * otherwise it is taken out again and answered with 500. Thrown errors go to the handler
 * registered last.
 */
import { realpath } from 'node:fs/promises';
import { basename } from 'node:path';
import { type NextFunction, type Request, type Response, Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orPlainError } from '../http/failure-answers.ts';
import { sendApiError, sendTextError } from '../http/responses.ts';
import { listDesignSystems } from './design-systems/design-systems.ts';
import { installFromTarget, removeInstalled } from './installs/install.ts';
import { uninstallById } from './installs/uninstall.ts';
import { skillSummary } from './skill-routes.ts';

export function registerInstallRoutes(
  app: Router,
  { paths, resources, http }: Pick<RouteContext, 'paths' | 'resources' | 'http'>,
): void {
  const { SKILLS_DIR, USER_SKILLS_DIR, DESIGN_SYSTEMS_DIR, USER_DESIGN_SYSTEMS_DIR } = paths;
  const routes = Router();

  const localOriginOnly = (
    request: Pick<Request, 'headers'>,
    response: Response,
    next: NextFunction,
  ) => {
    // The port is read from the ref at each request, so a value set after registration still
    // counts.
    if (http.isLocalSameOrigin(request, http.resolvedPortRef.current)) return next();
    sendApiError(response, 403, 'FORBIDDEN', 'local origin required');
  };

  routes.post('/api/skills/install', localOriginOnly, async (request, response) => {
    const result = await installFromTarget(request.body, USER_SKILLS_DIR, 'skill');
    if (!result.ok) return sendTextError(response, 400, result.error);
    // A locally installed skill is a link in the user's folder, so both sides are resolved before
    // they are compared.
    const installed = await realpath(result.dir);
    for (const skill of await resources.listAllSkills()) {
      // A listed skill whose folder can't be resolved is passed over instead of failing the whole
      // install.
      if ((await realpath(skill.dir).catch(() => undefined)) !== installed) continue;
      return response.json({ skill: skillSummary(skill) });
    }
    // Not listed, it could not be uninstalled either, and would stand in the way of a retry.
    await removeInstalled(result.dir);
    const problem = `installed skill was not found in catalog: ${result.dir}`;
    sendTextError(response, 500, problem);
  });

  routes.delete('/api/skills/:id', localOriginOnly, async (request, response) => {
    const { id } = request.params;
    const result = await uninstallById(id, USER_SKILLS_DIR, SKILLS_DIR, 'skill');
    if (!result.ok) return sendTextError(response, result.status ?? 400, result.error);
    response.json({ ok: true });
  });

  routes.post('/api/design-systems/install', localOriginOnly, async (request, response) => {
    // Shipped ids go in as taken names, so an install can't claim the folder name of a built-in
    // design system.
    const shipped = (await listDesignSystems(DESIGN_SYSTEMS_DIR)).map(({ id }) => id);
    const result = await installFromTarget(
      request.body,
      USER_DESIGN_SYSTEMS_DIR,
      'design-system',
      shipped,
    );
    if (!result.ok) return sendTextError(response, 400, result.error);
    // The folder's name is looked up as the id here, whereas skills are matched by their resolved
    // folder.
    const id = basename(result.dir);
    const designSystem = (await resources.listAllDesignSystems()).find((item) => item.id === id);
    if (designSystem) return response.json({ designSystem });
    // As with skills, an unlisted folder would make the next attempt fail as already installed.
    await removeInstalled(result.dir);
    const problem = `installed design system was not found in catalog: ${result.dir}`;
    sendTextError(response, 500, problem);
  });

  routes.delete('/api/design-systems/:id', localOriginOnly, async (request, response) => {
    const { id } = request.params;
    const result = await uninstallById(
      id,
      USER_DESIGN_SYSTEMS_DIR,
      DESIGN_SYSTEMS_DIR,
      'design-system',
    );
    if (!result.ok) return sendTextError(response, result.status ?? 400, result.error);
    response.json({ ok: true });
  });

  // Must come after the routes: Express passes an error only to handlers registered later.
  routes.use(orPlainError);
  app.use(routes);
}
