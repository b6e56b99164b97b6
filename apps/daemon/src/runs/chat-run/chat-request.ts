import type { ResearchContractOptions } from '@vantrel/contracts/prompts/research-contract';
import { isRecord, recordOf, textOf } from '@vantrel/platform/records';
import {
  type CommentAttachment,
  normalizeCommentAttachments,
} from '../../prompts/comment-attachments.ts';
import type { RunRecord } from '../run-record.ts';

/** What a client asks of one turn. Choices are as given: the agent's definition decides on them. */
export interface ChatRequest {
  agentId: string | undefined;
  projectId: string | undefined;
  conversationId: string | undefined;
  assistantMessageId: string | undefined;
  clientRequestId: string | undefined;
  message: string;
  /** The prompt as the user sees it, when `message` carries more than that. */
  currentPrompt: string | undefined;
  /** The client's own instructions. */
  systemPrompt: string;
  skillId: string | undefined;
  designSystemId: string | undefined;
  model: string | undefined;
  reasoning: string | undefined;
  /** Uploaded images. */
  imagePaths: readonly string[];
  /** Project files, relative to the project's folder. */
  attachments: readonly string[];
  /** Places in the preview that the user commented on. */
  comments: readonly CommentAttachment[];
  /** Present when the agent may search the web through the daemon. */
  research: ResearchContractOptions | undefined;
}

export function readChatRequest(body: unknown): ChatRequest {
  const given = recordOf(body);
  const { message, currentPrompt, systemPrompt, imagePaths = [], attachments } = given;
  if (!Array.isArray(imagePaths) || !imagePaths.every((path) => typeof path === 'string')) {
    throw new Error('imagePaths must be a list of texts');
  }
  return {
    agentId: textOf(given['agentId']),
    projectId: textOf(given['projectId']),
    conversationId: textOf(given['conversationId']),
    assistantMessageId: textOf(given['assistantMessageId']),
    clientRequestId: textOf(given['clientRequestId']),
    message: typeof message === 'string' ? message : '',
    currentPrompt: typeof currentPrompt === 'string' ? currentPrompt : undefined,
    systemPrompt: typeof systemPrompt === 'string' ? systemPrompt : '',
    skillId: textOf(given['skillId']),
    designSystemId: textOf(given['designSystemId']),
    model: textOf(given['model']),
    reasoning: textOf(given['reasoning']),
    imagePaths,
    attachments: Array.isArray(attachments)
      ? attachments.filter((path) => textOf(path) !== undefined)
      : [],
    comments: normalizeCommentAttachments(given['commentAttachments']),
    research: readResearch(given['research'], typeof message === 'string' ? message : ''),
  };
}

function readResearch(value: unknown, message: string): ResearchContractOptions | undefined {
  if (!isRecord(value) || value['enabled'] !== true) return undefined;
  const { query, maxSources } = value;
  return {
    query: typeof query === 'string' && query.trim() ? query : message,
    ...(typeof maxSources === 'number' && { maxSources }),
  };
}

/** Notes on the run whose turn it is and what was asked; a run may have begun without either. */
export function recordRequest(run: RunRecord, request: ChatRequest): void {
  run.projectId = request.projectId ?? run.projectId;
  run.conversationId = request.conversationId ?? run.conversationId;
  run.assistantMessageId = request.assistantMessageId ?? run.assistantMessageId;
  run.clientRequestId = request.clientRequestId ?? run.clientRequestId;
  run.agentId = request.agentId ?? run.agentId;
  run.userPrompt = request.currentPrompt ?? request.message;
  run.model = request.model;
  run.reasoning = request.reasoning;
  run.skillId = request.skillId;
  run.designSystemId = request.designSystemId;
}
