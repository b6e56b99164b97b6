/*
 * Serves conversations, their messages and preview comments, and a project's tabs as JSON. Routes
 * with a project in their path first check that it exists or that the conversation belongs to it,
 * then read or write through the stores they were given. Writes to messages and comments touch the
 * project afterwards, so a request that is refused leaves the order of the project list alone.
 * Nothing is kept here between requests.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { recordOf, trimmed } from '@vantrel/platform/records';
import type { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { sendTextError } from '../http/responses.ts';
import { messageFrom } from './message-input.ts';

type ConversationRoutesContext = Pick<
  RouteContext,
  'db' | 'projectStore' | 'projectFiles' | 'conversations' | 'ids' | 'telemetry'
>;

/** Conversations with their messages and preview comments, and the tabs of a project. */
export function registerConversationRoutes(
  app: Router,
  { db, projectStore, projectFiles, conversations, ids, telemetry }: ConversationRoutesContext,
): void {
  // Relies on getProject giving null for an unknown id; undefined would count as found.
  const hasProject = (id: string) => projectStore.getProject(db, id) !== null;
  // An unknown conversation gives undefined, which equals no id, so a missing conversation and one
  // of another project get the same 404.
  const owns = ({ id, cid }: { id: string; cid: string }) =>
    conversations.getConversation(db, cid)?.projectId === id;
  /** Moves the project to the top of the list. */
  const touchProject = (id: string) => projectStore.updateProject(db, id, {});

  app.get('/api/conversations/:id', (request, response) => {
    const conversation = conversations.getConversation(db, request.params.id);
    if (!conversation) return sendTextError(response, 404, 'conversation not found');
    response.json({ conversation });
  });

  app.get('/api/projects/:id/conversations', (request, response) => {
    const { id } = request.params;
    if (!hasProject(id)) return sendTextError(response, 404, 'project not found');
    response.json({ conversations: conversations.listConversations(db, id) });
  });

  app.post('/api/projects/:id/conversations', (request, response) => {
    const { id: projectId } = request.params;
    if (!hasProject(projectId)) return sendTextError(response, 404, 'project not found');
    // One reading for both fields, so a new conversation starts with equal times.
    const now = Date.now();
    // A missing or blank title is handed over as null.
    const conversation = conversations.insertConversation(db, {
      id: ids.randomId(),
      projectId,
      title: trimmed(request.body?.title) || null,
      createdAt: now,
      updatedAt: now,
    });
    response.json({ conversation });
  });

  app.patch('/api/projects/:id/conversations/:cid', (request, response) => {
    if (!owns(request.params)) return sendTextError(response, 404, 'not found');
    // The title goes to the store as undefined or null just as it came, so the two stay distinct.
    // An updatedAt that isn't a number is dropped without an error, unlike a wrong title.
    const { title, updatedAt } = recordOf(request.body);
    if (title !== undefined && title !== null && typeof title !== 'string') {
      return sendTextError(response, 400, 'title must be a string or null');
    }
    const conversation = conversations.updateConversation(db, request.params.cid, {
      title,
      updatedAt: typeof updatedAt === 'number' ? updatedAt : undefined,
    });
    response.json({ conversation });
  });

  app.delete('/api/projects/:id/conversations/:cid', (request, response) => {
    // The delete below is given the conversation's id alone, so this check is what ties it to the
    // project in the path.
    if (!owns(request.params)) return sendTextError(response, 404, 'not found');
    conversations.deleteConversation(db, request.params.cid);
    response.json({ ok: true });
  });

  app.get('/api/projects/:id/conversations/:cid/messages', (request, response) => {
    if (!owns(request.params)) return sendTextError(response, 404, 'conversation not found');
    response.json({ messages: conversations.listMessages(db, request.params.cid) });
  });

  app.put('/api/projects/:id/conversations/:cid/messages/:mid', (request, response) => {
    const { id, cid, mid } = request.params;
    if (!owns(request.params)) return sendTextError(response, 404, 'conversation not found');
    const body = recordOf(request.body);
    // The id in the body is optional, but one that is there must equal the id in the path. An
    // empty one counts as absent.
    if (body['id'] && body['id'] !== mid) return sendTextError(response, 400, 'id mismatch');
    // The id comes from the path, so a body without one still names its message.
    const message = conversations.upsertMessage(db, cid, messageFrom(body, mid));
    touchProject(id);
    // Comes after the write because it needs the message as the store returned it; the raw body
    // goes along with it.
    telemetry.reportFinalizedMessage(message, body);
    response.json({ message });
  });

  app.get('/api/projects/:id/conversations/:cid/comments', (request, response) => {
    const { id, cid } = request.params;
    if (!owns(request.params)) return sendTextError(response, 404, 'conversation not found');
    response.json({ comments: conversations.listPreviewComments(db, id, cid) });
  });

  app.post('/api/projects/:id/conversations/:cid/comments', (request, response) => {
    const { id, cid } = request.params;
    if (!owns(request.params)) return sendTextError(response, 404, 'conversation not found');
    // The store judges the body: what it throws becomes a 400 with its message. The touch sits
    // behind the write, so a refused comment doesn't move the project.
    try {
      const comment = conversations.upsertPreviewComment(db, id, cid, request.body);
      touchProject(id);
      response.json({ comment });
    } catch (error) {
      sendTextError(response, 400, failureMessage(error));
    }
  });

  app.patch('/api/projects/:id/conversations/:cid/comments/:commentId', (request, response) => {
    const { id, cid, commentId } = request.params;
    if (!owns(request.params)) return sendTextError(response, 404, 'conversation not found');
    try {
      const status = request.body?.status;
      const comment = conversations.updatePreviewCommentStatus(db, id, cid, commentId, status);
      // An empty result means that no such comment was found here, which is a 404, while a throw
      // from the store is answered with 400.
      if (!comment) return sendTextError(response, 404, 'comment not found');
      touchProject(id);
      response.json({ comment });
    } catch (error) {
      sendTextError(response, 400, failureMessage(error));
    }
  });

  app.delete('/api/projects/:id/conversations/:cid/comments/:commentId', (request, response) => {
    const { id, cid, commentId } = request.params;
    if (!owns(request.params)) return sendTextError(response, 404, 'conversation not found');
    // The result tells whether there was something to delete; without it the project must not move
    // either.
    if (!conversations.deletePreviewComment(db, id, cid, commentId)) {
      return sendTextError(response, 404, 'comment not found');
    }
    touchProject(id);
    response.json({ ok: true });
  });

  app.get('/api/projects/:id/tabs', (request, response) => {
    const { id } = request.params;
    if (!hasProject(id)) return sendTextError(response, 404, 'project not found');
    response.json(projectFiles.listTabs(db, id));
  });

  app.put('/api/projects/:id/tabs', (request, response) => {
    const { id } = request.params;
    if (!hasProject(id)) return sendTextError(response, 404, 'project not found');
    // The default stands in for undefined only: a body without tabs sets an empty list, while
    // tabs: null fails the check below with a 400.
    const { tabs = [], active } = recordOf(request.body);
    if (!isTextList(tabs)) return sendTextError(response, 400, 'tabs must be string[]');
    // An active tab that isn't a string is stored as null rather than refused.
    response.json(projectFiles.setTabs(db, id, tabs, typeof active === 'string' ? active : null));
  });
}

/**
 * An empty list passes, since every holds for it. The constant may stand below its use because the
 * handlers read it only at request time, when the module has been evaluated.
 */
const isTextList = (value: unknown): value is string[] =>
  Array.isArray(value) && value.every((item) => typeof item === 'string');
