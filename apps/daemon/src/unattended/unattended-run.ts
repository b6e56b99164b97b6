/*
 * Runs a chat turn for a schedule or a manual trigger without a client that follows it. The
 * conversation and both its messages are stored in one transaction, with the project if it is new;
 * then the conversation is announced, and only then does the run start. The assistant's message is
 * stored empty and queued, and gets its status and text when the run has ended. The same result
 * goes to the caller through `ended`.
 */
import { randomUUID } from 'node:crypto';
import type { ProjectMetadata } from '@vantrel/contracts/projects';
import { textOf } from '@vantrel/platform/records';
import type { ChatRunServices } from '../runs/chat-run/services.ts';
import type { StartChatRun } from '../runs/chat-run/start-chat-run.ts';
import type { RunStatus } from '../runs/run-record.ts';
import { detectAgents } from '../runtimes/detection/detect-agents.ts';
import { getAgentDef } from '../runtimes/registry.ts';
import type { AppConfig } from '../settings/app-config.ts';
import { insertConversation } from '../store/conversations.ts';
import { endMessage, upsertMessage } from '../store/messages.ts';
import { insertProject } from '../store/projects.ts';
import { followAnswer } from './run-answer.ts';

export interface UnattendedServices extends ChatRunServices {
  startChatRun: StartChatRun;
}

export type RunTrigger = 'scheduled' | 'manual';

export interface UnattendedTurn {
  /** Who asks: begins the ids of all that the run leaves behind. */
  by: 'orbit' | 'routine';
  trigger: RunTrigger;
  agentId: string;
  projectId: string;
  /** Of a project that is made for the run; an existing one just gets a new conversation. */
  newProject?: ProjectMetadata;
  title: string;
  /**
   * Also the creation time of the project, the conversation and its event, so that all of them
   * agree.
   */
  startedAt: number;
  prompt: string;
  systemPrompt: string;
  skillId: string | null;
  designSystemId: string | null;
}

export interface UnattendedRun {
  conversationId: string;
  agentRunId: string;
  /**
   * Resolves after `endMessage` was called for the assistant's message.
   */
  ended: Promise<{ status: RunStatus; answer: string }>;
}

/** The first agent asked for; without one, the first that this machine has. */
export async function chooseAgent(
  settings: AppConfig,
  wanted?: string | null,
): Promise<string | undefined> {
  // An agent that is named is taken as it is, without a look at whether this machine has it.
  const chosen = textOf(wanted) ?? textOf(settings.agentId);
  if (chosen) return chosen;
  // A failed detection counts as no agents, so the caller gets undefined and not a rejection.
  const agents = await detectAgents(settings.agentCliEnv).catch(() => []);
  return agents.find(({ available }) => available)?.id;
}

/** Starts a chat turn that nobody watches: what a client would store of it is stored here. */
export function startUnattendedRun(
  { db, daemon, sinks, runs, startChatRun }: UnattendedServices,
  turn: UnattendedTurn,
  settings: AppConfig,
): UnattendedRun {
  // Its agent would outlive the daemon.
  if (daemon.daemonShuttingDown) throw new Error('daemon is shutting down');
  const { by, agentId, projectId, title, startedAt, prompt } = turn;
  const { systemPrompt, skillId, designSystemId } = turn;
  const created = { createdAt: startedAt, updatedAt: startedAt };
  const conversationId = `${by}-conv-${randomUUID()}`;
  const assistantMessageId = `${by}-assistant-${randomUUID()}`;
  const clientRequestId = `${by}-${turn.trigger}-${randomUUID()}`;
  // The run and the chat request share these ids, so both speak of the rows that are stored below.
  const ids = { agentId, projectId, conversationId, assistantMessageId, clientRequestId };

  // Comes before the rows, since both messages need `run.id`.
  const run = runs.create(ids);
  try {
    // One transaction, so that a failed insert leaves no project without its conversation and no
    // question without the message that awaits the answer.
    db.transaction(() => {
      if (turn.newProject) {
        const metadata = turn.newProject;
        const project = { id: projectId, name: title, skillId, designSystemId, metadata };
        insertProject(db, { ...project, ...created });
      }
      insertConversation(db, { id: conversationId, projectId, title, ...created });
      const userMessageId = `${by}-user-${run.id}`;
      upsertMessage(db, conversationId, { id: userMessageId, role: 'user', content: prompt });
      upsertMessage(db, conversationId, {
        id: assistantMessageId,
        role: 'assistant',
        content: '',
        agentId,
        agentName: getAgentDef(agentId)?.name ?? agentId,
        runId: run.id,
        runStatus: 'queued',
        startedAt,
      });
    });
  } catch (error) {
    // It would count as active for ever.
    runs.finish(run, 'failed', 1);
    throw error;
  }
  const type = 'conversation-created';
  // Told after the transaction, so that whoever hears of the conversation finds it in the store.
  sinks.emitProjectEvent(projectId, {
    type,
    projectId,
    conversationId,
    title,
    createdAt: startedAt,
  });

  // Has to follow before the run starts: what is sent before the client joins would be missing
  // from the answer.
  const answer = followAnswer(run);
  // An agent without an entry in the settings gets null for both.
  const { model = null, reasoning = null } = settings.agentModels?.[agentId] ?? {};
  const request = { ...ids, message: prompt, systemPrompt, skillId, designSystemId };
  runs.start(run, () => startChatRun({ ...request, model, reasoning }, run));

  const ended = runs.wait(run).then(({ status }) => {
    // Read only now that the run is over, so the answer holds all that was gathered, up to the
    // limit of `followAnswer`.
    endMessage(db, assistantMessageId, status, answer());
    return { status, answer: answer() };
  });
  return { conversationId, agentRunId: run.id, ended };
}
