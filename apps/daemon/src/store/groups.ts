/*
 * Gathers the functions of the store's modules into four plain objects for the route context. The
 * functions are passed on as they are, with no database handle bound to them, and the keys are the
 * names that users of the context see.
 */
import {
  deleteConversation,
  getConversation,
  insertConversation,
  listConversations,
  updateConversation,
} from './conversations.ts';
import { listMessages, upsertMessage } from './messages.ts';
import {
  deletePreviewComment,
  listPreviewComments,
  updatePreviewCommentStatus,
  upsertPreviewComment,
} from './preview-comments.ts';
import { listLatestProjectRunStatuses, listProjectsAwaitingInput } from './project-status.ts';
import {
  deleteProject,
  getProject,
  insertProject,
  listProjects,
  updateProject,
} from './projects.ts';
import {
  deleteTemplate,
  findTemplateByNameAndProject,
  getTemplate,
  insertTemplate,
  listTemplates,
  updateTemplate,
} from './templates.ts';

// The store's groups of the route context.

export const projectStore = {
  getProject,
  insertProject,
  updateProject,
  dbDeleteProject: deleteProject,
};

/**
 * Messages and preview comments are reached through this group too; they have none of their own.
 */
export const conversations = {
  insertConversation,
  getConversation,
  listConversations,
  updateConversation,
  deleteConversation,
  listMessages,
  upsertMessage,
  listPreviewComments,
  upsertPreviewComment,
  updatePreviewCommentStatus,
  deletePreviewComment,
};

export const templates = {
  getTemplate,
  listTemplates,
  deleteTemplate,
  insertTemplate,
  findTemplateByNameAndProject,
  updateTemplate,
};

/**
 * Listing projects belongs here, beside the run statuses, and not to projectStore.
 */
export const status = {
  listLatestProjectRunStatuses,
  listProjectsAwaitingInput,
  listProjects,
};
