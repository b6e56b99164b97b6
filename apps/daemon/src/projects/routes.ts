/*
 * Registers the routes that list, create, read, change, remove and watch projects, then passes the
 * same app and context on to the conversation and template routes. Creating and changing run the
 * body through the input checks first, and a refusal ends the request before anything is stored.
 * Creation and removal touch the database first and the project's folder afterwards. Faults are
 * answered as API errors with a code and a message.
 */
import { failureText } from '@vantrel/platform/failure-text';
import { recordOf } from '@vantrel/platform/records';
import type { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { registerConversationRoutes } from './conversation-routes.ts';
import { latestProjectStatuses } from './display-status.ts';
import { streamProjectEvents } from './project-events.ts';
import { newProjectFrom, projectPatchFrom } from './project-input.ts';
import { registerTemplateRoutes } from './template-routes.ts';
import { seedFromTemplate } from './templates.ts';

type ProjectRoutesContext = Pick<
  RouteContext,
  | 'db'
  | 'design'
  | 'http'
  | 'paths'
  | 'projectStore'
  | 'projectFiles'
  | 'conversations'
  | 'templates'
  | 'status'
  | 'events'
  | 'ids'
  | 'telemetry'
>;

export function registerProjectRoutes(app: Router, context: ProjectRoutesContext): void {
  const { db, design, http, paths, projectStore, projectFiles, status, events, ids } = context;
  const { sendApiError } = http;
  const { validateLinkedDirs } = projectStore;

  app.get('/api/projects', (_request, response) => {
    try {
      const stored = status.listLatestProjectRunStatuses(db);
      // Stored run states are combined with the runs the daemon holds in memory, so the list takes
      // both into account.
      const statuses = latestProjectStatuses(stored, design.runs.list(), design.runs.isTerminal);
      const awaitingInput = status.listProjectsAwaitingInput(db);
      const projects = status.listProjects(db).map((project) => {
        // A project without any status counts as 'not_started'; whether it awaits input is worked
        // in afterwards.
        const base = statuses.get(project.id) ?? { value: 'not_started' };
        const shown = status.composeProjectDisplayStatus(base, awaitingInput, project.id);
        return { ...project, status: shown };
      });
      response.json({ projects });
    } catch (error) {
      sendApiError(response, 500, 'INTERNAL_ERROR', failureText(error));
    }
  });

  app.post('/api/projects', async (request, response) => {
    try {
      // One reading of the clock serves the project and its first conversation, so their times are
      // equal.
      const now = Date.now();
      const checked = newProjectFrom(recordOf(request.body), now, validateLinkedDirs);
      if ('refusal' in checked) {
        return sendApiError(response, 400, checked.refusal.code, checked.refusal.message);
      }
      const conversationId = ids.randomId();
      // The project and its first conversation belong in one transaction, so that a failed second
      // insert doesn't leave a project without a conversation.
      const project = db.transaction(() => {
        const inserted = projectStore.insertProject(db, checked.project);
        context.conversations.insertConversation(db, {
          id: conversationId,
          projectId: inserted.id,
          createdAt: now,
          updatedAt: now,
        });
        return inserted;
      });
      // Stays outside the transaction, whose callback is synchronous, because seeding awaits file
      // writes. It uses the stored metadata and returns at once when that names no template.
      await seedFromTemplate(db, paths.PROJECTS_DIR, project.id, project.metadata ?? {});
      response.json({ project, conversationId });
    } catch (error) {
      // Errors thrown along the way end here as well, such as a skillId of the wrong type or an id
      // that is already taken.
      sendApiError(response, 400, 'BAD_REQUEST', failureText(error));
    }
  });

  app.get('/api/projects/:id', (request, response) => {
    const project = projectStore.getProject(db, request.params.id);
    if (!project) return sendApiError(response, 404, 'PROJECT_NOT_FOUND', 'not found');
    const { id, metadata } = project;
    const resolvedDir = projectFiles.resolveProjectDir(paths.PROJECTS_DIR, id, metadata);
    response.json({ project, resolvedDir });
  });

  app.patch('/api/projects/:id', (request, response) => {
    try {
      const { id } = request.params;
      // The patch is judged against the stored metadata, so this read has to come first. For an
      // unknown id the checks still run: a bad patch gets 400, and only a valid one gets as far as
      // the 404.
      const stored = projectStore.getProject(db, id);
      const checked = projectPatchFrom(recordOf(request.body), stored, validateLinkedDirs);
      if ('refusal' in checked) {
        return sendApiError(response, 400, checked.refusal.code, checked.refusal.message);
      }
      const project = projectStore.updateProject(db, id, checked.patch);
      if (!project) return sendApiError(response, 404, 'PROJECT_NOT_FOUND', 'not found');
      response.json({ project });
    } catch (error) {
      sendApiError(response, 400, 'BAD_REQUEST', failureText(error));
    }
  });

  app.delete('/api/projects/:id', async (request, response) => {
    try {
      // The rows go first, and if that fails the request ends with runs and folder untouched. An
      // id that isn't there passes, so a repeated delete succeeds.
      projectStore.dbDeleteProject(db, request.params.id);
    } catch (error) {
      return sendApiError(response, 400, 'BAD_REQUEST', failureText(error));
    }
    // Its agents would work on unseen, and write the removed folder anew.
    const active = design.runs.list({ projectId: request.params.id, status: 'active' });
    for (const run of active) design.runs.cancel(run);
    // Cancelling only asks a run to stop. The folder may go once each of them has ended, or a late
    // write could bring it back.
    await Promise.all(active.map(design.runs.wait));
    // The project is gone for its user even when some file of it can't be removed.
    await projectStore.removeProjectDir(paths.PROJECTS_DIR, request.params.id).catch(() => {});
    response.json({ ok: true });
  });

  app.get('/api/projects/:id/events', (request, response) => {
    const project = projectStore.getProject(db, request.params.id);
    // Has to be settled before the stream is opened, while the response can still carry a status
    // and an error body.
    if (!project) return sendApiError(response, 404, 'PROJECT_NOT_FOUND', 'not found');
    const { createSseResponse } = http;
    const projectsRoot = paths.PROJECTS_DIR;
    streamProjectEvents(response, project, { ...events, createSseResponse, projectsRoot });
  });

  registerConversationRoutes(app, context);
  registerTemplateRoutes(app, context);
}
