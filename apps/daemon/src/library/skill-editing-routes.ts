/*
 * Lets the user import and change skills and see which files a skill has. A change is written by
 * the user-skills module, then the catalog is read again and the saved skill is answered in its
 * summary form. Errors from any of these routes end in `refuseSkill`, which turns them into a
 * status and a code.
 */
import { failureText } from '@vantrel/platform/failure-text';
import { recordOf } from '@vantrel/platform/records';
import { type Response, Router } from 'express';
import type { RouteContext } from '../context.ts';
import { orAnswer } from '../http/failure-answers.ts';
import { sendApiError } from '../http/responses.ts';
import { skillSummary } from './skill-routes.ts';
import { listSkillFiles } from './skills/skill-files.ts';
import { findSkillById } from './skills/skill-ids.ts';
import { SkillImportError } from './skills/skill-input.ts';
import { importUserSkill, updateUserSkill } from './skills/user-skills.ts';

export function registerSkillEditingRoutes(
  app: Router,
  { paths, resources }: Pick<RouteContext, 'paths' | 'resources'>,
): void {
  const routes = Router();

  /** Answers what the library lists after a change, which is what the next run will use. */
  async function sendSavedSkill(response: Response, status: number, id: string, missing: string) {
    const skill = findSkillById(await resources.listAllSkills(), id);
    if (!skill) return sendApiError(response, 500, 'INTERNAL_ERROR', missing);
    response.status(status).json({ skill: skillSummary(skill) });
  }

  routes.post('/api/skills/import', async (request, response) => {
    const { id } = await importUserSkill(paths.USER_SKILLS_DIR, request.body);
    await sendSavedSkill(response, 201, id, 'imported skill was not found in catalog');
  });

  routes.put('/api/skills/:id', async (request, response) => {
    // The search covers the whole catalog, so the folder found here may lie outside the user's
    // skills folder.
    const skill = findSkillById(await resources.listAllSkills(), request.params.id);
    if (!skill) return sendApiError(response, 404, 'NOT_FOUND', 'skill not found');
    // `sourceDir` comes last, so a field of that name in the request cannot replace the folder
    // that was found.
    const edit = { ...recordOf(request.body), sourceDir: skill.dir };
    // The answer is looked up by the id the update returns, not by the one in the address.
    const { id } = await updateUserSkill(paths.USER_SKILLS_DIR, edit);
    await sendSavedSkill(response, 200, id, 'updated skill was not found in catalog');
  });

  routes.get('/api/skills/:id/files', async (request, response) => {
    const skill = findSkillById(await resources.listAllSkills(), request.params.id);
    if (!skill) return sendApiError(response, 404, 'NOT_FOUND', 'skill not found');
    response.json({ files: await listSkillFiles(skill.dir) });
  });

  // `refuseSkill` is a constant declared further down, which works because this line runs only
  // when the function is called, after the module has loaded.
  routes.use(refuseSkill);
  app.use(routes);
}

/**
 * Codes without an entry here are answered with 500, for example `CONFLICT`.
 */
const STATUS_BY_CODE: Partial<Record<SkillImportError['code'], number>> = {
  NOT_FOUND: 404,
  BAD_REQUEST: 400,
};

const refuseSkill = orAnswer((response, error) => {
  const { code, message } =
    error instanceof SkillImportError
      ? error
      : { code: 'INTERNAL_ERROR' as const, message: failureText(error) };
  sendApiError(response, STATUS_BY_CODE[code] ?? 500, code, message);
});
