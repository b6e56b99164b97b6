/*
 * Lists skills and design templates and answers single ones, with the same two record shapes for
 * both. Lists carry summaries without the text, a single entry carries the text, and neither
 * reveals the folder on the daemon's machine. The summary is also what the editing routes answer
 * after a save.
 */
import { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orPlainError } from '../http/failure-answers.ts';
import { sendTextError } from '../http/responses.ts';
import { findSkillById } from './skills/skill-ids.ts';
import type { SkillRecord } from './skills/skill-record.ts';

/** For lists and cards: without the text, which is long. */
export function skillSummary({ body, dir: _dir, ...skill }: SkillRecord) {
  return { ...skill, hasBody: body !== '' };
}

/**
 * Keeps the text, unlike the summary, and drops only the folder.
 */
const skillDetail = ({ dir: _dir, ...skill }: SkillRecord) => skill;

export function registerSkillRoutes(
  app: Router,
  { resources }: Pick<RouteContext, 'resources'>,
): void {
  const { listAllSkills, listAllDesignTemplates } = resources;
  const routes = Router();

  routes.get('/api/skills', async (_request, response) => {
    response.json({ skills: (await listAllSkills()).map(skillSummary) });
  });

  routes.get('/api/skills/:id', async (request, response) => {
    const skill = findSkillById(await listAllSkills(), request.params.id);
    if (!skill) return sendTextError(response, 404, 'skill not found');
    // The record is the whole answer here, whereas the list wraps its entries in `skills`.
    response.json(skillDetail(skill));
  });

  routes.get('/api/design-templates', async (_request, response) => {
    response.json({ designTemplates: (await listAllDesignTemplates()).map(skillSummary) });
  });

  routes.get('/api/design-templates/:id', async (request, response) => {
    // Looks in the design template roots only, so the id of an ordinary skill is not found here
    // unless a template has it too.
    const template = findSkillById(await listAllDesignTemplates(), request.params.id);
    if (!template) return sendTextError(response, 404, 'design template not found');
    response.json(skillDetail(template));
  });

  routes.use(orPlainError);
  app.use(routes);
}
