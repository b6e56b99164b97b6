/*
 * Answers HTTP requests for the design systems of the built-in and the user folder: the list, one
 * system's text as JSON, or an HTML page rendered from that text on each request. Two routers
 * split the JSON routes from the page routes, so that each kind has its own handler for failures.
 */
import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orPlainError, orTextPage, sendText } from '../http/failure-answers.ts';
import { sendTextError } from '../http/responses.ts';
import { readDesignSystem } from './design-systems/design-systems.ts';
import { renderDesignSystemPreview } from './design-systems/preview/preview-page.ts';
import { renderDesignSystemShowcase } from './design-systems/showcase/showcase-page.ts';

const PAGES = new Map([
  ['preview', renderDesignSystemPreview],
  ['showcase', renderDesignSystemShowcase],
]);

export function registerDesignSystemRoutes(
  app: Router,
  { paths, resources }: Pick<RouteContext, 'paths' | 'resources'>,
): void {
  const routes = Router();
  const pages = Router();
  // The built-in root is asked first, as in the listing. `??` moves on only for null, so an empty
  // built-in `DESIGN.md` still hides the user's one.
  const readText = async (id: string) =>
    (await readDesignSystem(paths.DESIGN_SYSTEMS_DIR, id)) ??
    (await readDesignSystem(paths.USER_DESIGN_SYSTEMS_DIR, id));

  routes.get('/api/design-systems', async (_request, response) => {
    const systems = await resources.listAllDesignSystems();
    response.json({ designSystems: systems.map(({ body: _body, ...summary }) => summary) });
  });

  routes.get('/api/design-systems/:id', async (request, response) => {
    const { id } = request.params;
    const body = await readText(id);
    if (body === null) return sendTextError(response, 404, 'design system not found');
    response.json({ id, body });
  });

  pages.get('/api/design-systems/:id/:page', async (request, response, next) => {
    const { id, page } = request.params;
    const render = PAGES.get(page);
    // A page name without a renderer is left to whatever the app has registered behind these
    // routes.
    if (!render) return next();
    const text = await readText(id);
    if (text === null) return sendText(response, 404, 'not found');
    response.type('text/html').send(render(id, text));
  });

  // Express runs the layers of a router in the order they were added, so each handler has to
  // follow the routes it answers for.
  routes.use(orPlainError);
  pages.use(orTextPage);
  app.use(routes, pages);
}
