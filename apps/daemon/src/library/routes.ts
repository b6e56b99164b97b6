/*
 * Registers the routes for what the library holds. Prompt templates and craft sections are
 * answered here, while skills, pets, design systems and installs are handed to their own modules
 * with the same context. Each group here collects its routes on a router of its own that ends in
 * an error handler, so a failed read is answered by that handler and not by whatever the app has
 * behind it.
 */
import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orPlainError } from '../http/failure-answers.ts';
import { sendTextError } from '../http/responses.ts';
import { listCraftSections, readCraftSection, SLUG_RE } from './craft/craft-sections.ts';
import { registerDesignSystemRoutes } from './design-system-routes.ts';
import { registerInstallRoutes } from './install-routes.ts';
import { registerPetRoutes } from './pet-routes.ts';
import { listPromptTemplates, readPromptTemplate } from './prompt-templates/prompt-templates.ts';
import { registerSkillEditingRoutes } from './skill-editing-routes.ts';
import { registerSkillPageRoutes } from './skill-page-routes.ts';
import { registerSkillRoutes } from './skill-routes.ts';

type ResourceRoutesContext = Pick<RouteContext, 'paths' | 'resources' | 'http'>;

/** The libraries that shape a run: what they hold, and what the user adds to them. */
export function registerStaticResourceRoutes(app: Router, context: ResourceRoutesContext): void {
  const { paths } = context;
  const routes = Router();

  routes.get('/api/prompt-templates', async (_request, response) => {
    const templates = await listPromptTemplates(paths.PROMPT_TEMPLATES_DIR);
    // The prompt text is left out of the list and sent only with a single template.
    response.json({ promptTemplates: templates.map(({ prompt: _prompt, ...entry }) => entry) });
  });

  routes.get('/api/prompt-templates/:surface/:id', async (request, response) => {
    const { surface, id } = request.params;
    const template = await readPromptTemplate(paths.PROMPT_TEMPLATES_DIR, surface, id);
    if (!template) return sendTextError(response, 404, 'prompt template not found');
    response.json({ promptTemplate: template });
  });

  // Express passes an error only to handlers added later, so this has to follow the routes whose
  // failures it answers.
  routes.use(orPlainError);
  app.use(routes);
  // `:id` matches one path segment, so `/api/skills/:id` in this group does not catch
  // `/api/skills/x/files` from the next.
  registerSkillRoutes(app, context);
  registerSkillEditingRoutes(app, context);
  registerSkillPageRoutes(app, context);
  registerPetRoutes(app, context);
  registerDesignSystemRoutes(app, context);
  registerInstallRoutes(app, context);
}

export function registerCraftRoutes(app: Router, { paths }: Pick<RouteContext, 'paths'>): void {
  const routes = Router();
  routes.get('/api/craft', async (_request, response) => {
    response.json({ craft: await listCraftSections(paths.CRAFT_DIR) });
  });

  routes.get('/api/craft/:id', async (request, response) => {
    const { id } = request.params;
    // The form of the id is checked before it is used to read from the craft folder.
    if (!SLUG_RE.test(id)) return sendTextError(response, 400, 'invalid craft id');
    const body = await readCraftSection(paths.CRAFT_DIR, id);
    // Compared with `undefined`, so an empty section is still answered with 200.
    if (body === undefined) return sendTextError(response, 404, 'craft section not found');
    response.json({ id, body });
  });

  routes.use(orPlainError);
  app.use(routes);
}
