/*
 * Registers the routes that list, read, save and delete templates. Saving takes a snapshot of the
 * source project's text files as they are at that moment and stores it under the trimmed name. The
 * same name and project again refresh the existing template instead of adding a second one.
 */
import { failureText } from '@vantrel/platform/failure-text';
import { recordOf } from '@vantrel/platform/records';
import type { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { sendTextError } from '../http/responses.ts';
import { snapshotTemplateFiles } from './templates.ts';

const MAX_NAME_LENGTH = 100;

type TemplateRoutesContext = Pick<
  RouteContext,
  'db' | 'paths' | 'projectStore' | 'templates' | 'ids'
>;

export function registerTemplateRoutes(
  app: Router,
  { db, paths, projectStore, templates, ids }: TemplateRoutesContext,
): void {
  app.get('/api/templates', (_request, response) => {
    response.json({ templates: templates.listTemplates(db) });
  });

  app.get('/api/templates/:id', (request, response) => {
    const template = templates.getTemplate(db, request.params.id);
    if (!template) return sendTextError(response, 404, 'not found');
    response.json({ template });
  });

  app.post('/api/templates', async (request, response) => {
    const { name: given, description, sourceProjectId } = recordOf(request.body);
    const name = typeof given === 'string' ? given.trim() : '';
    if (typeof given !== 'string' || !name) return sendTextError(response, 400, 'name required');
    // Measured on the text as sent, not the trimmed name: 99 letters between two spaces make 101
    // and are refused.
    if (given.length > MAX_NAME_LENGTH) {
      return sendTextError(response, 400, 'name must be 100 characters or fewer');
    }
    if (typeof sourceProjectId !== 'string') {
      return sendTextError(response, 400, 'sourceProjectId required');
    }
    try {
      const project = projectStore.getProject(db, sourceProjectId);
      if (!project) return sendTextError(response, 404, 'source project not found');
      const content = {
        description: typeof description === 'string' ? description : null,
        files: await snapshotTemplateFiles(paths.PROJECTS_DIR, project),
      };
      // The lookup follows the awaited snapshot on purpose of order: from here to the write
      // nothing is awaited, so no other request in this process can insert the same template in
      // between.
      const known = templates.findTemplateByNameAndProject(db, name, sourceProjectId);
      // An update keeps the id and replaces both description and files; a description left out
      // becomes null and clears the old one.
      const template = known
        ? templates.updateTemplate(db, known.id, content)
        : templates.insertTemplate(db, {
            id: ids.randomId(),
            name,
            sourceProjectId,
            createdAt: Date.now(),
            ...content,
          });
      response.json({ template });
    } catch (error) {
      sendTextError(response, 400, failureText(error));
    }
  });

  app.delete('/api/templates/:id', (request, response) => {
    // No lookup comes first, so an unknown id isn't answered with 404.
    templates.deleteTemplate(db, request.params.id);
    response.json({ ok: true });
  });
}
