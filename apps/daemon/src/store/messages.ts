import type { ChatMessage } from '@vantrel/contracts/projects';
import { withoutUndefined } from '@vantrel/platform/records';
import { type Database, parseJsonOrUndef } from './database.ts';

/** What a client saves; members of other names are ignored. */
export type MessageInput = Omit<ChatMessage, 'createdAt'>;

type MessageRow = {
  id: string;
  role: string;
  content: string;
  agentId: string | null;
  agentName: string | null;
  runId: string | null;
  runStatus: string | null;
  lastRunEventId: string | null;
  eventsJson: string | null;
  attachmentsJson: string | null;
  commentAttachmentsJson: string | null;
  producedFilesJson: string | null;
  feedbackJson: string | null;
  createdAt: number;
  startedAt: number | null;
  endedAt: number | null;
};

const MESSAGE_COLS = `
  id, role, content, agent_id AS agentId, agent_name AS agentName, run_id AS runId,
  run_status AS runStatus, last_run_event_id AS lastRunEventId, events_json AS eventsJson,
  attachments_json AS attachmentsJson, comment_attachments_json AS commentAttachmentsJson,
  produced_files_json AS producedFilesJson, feedback_json AS feedbackJson,
  created_at AS createdAt, started_at AS startedAt, ended_at AS endedAt`;

/** The conversation's messages in their order. */
export function listMessages(db: Database, conversationId: string): ChatMessage[] {
  return db
    .all<MessageRow>(
      `SELECT ${MESSAGE_COLS} FROM messages WHERE conversation_id = ? ORDER BY position`,
      conversationId,
    )
    .map(normalizeMessage);
}

/**
 * Saves a message whole: a field that it lacks is cleared. A known id stays in its conversation, at
 * its place; a new one goes to the end of the given conversation.
 */
export function upsertMessage(
  db: Database,
  conversationId: string,
  message: MessageInput,
): ChatMessage {
  const now = Date.now();
  return db.transaction(() => {
    const row = db.one<MessageRow>(
      `INSERT INTO messages
         (id, conversation_id, role, content, agent_id, agent_name, run_id, run_status,
          last_run_event_id, events_json, attachments_json, comment_attachments_json,
          produced_files_json, feedback_json, started_at, ended_at, position, created_at)
       VALUES
         (:id, :conversationId, :role, :content, :agentId, :agentName, :runId, :runStatus,
          :lastRunEventId, :eventsJson, :attachmentsJson, :commentAttachmentsJson,
          :producedFilesJson, :feedbackJson, :startedAt, :endedAt,
          (SELECT COALESCE(MAX(position) + 1, 0) FROM messages
           WHERE conversation_id = :conversationId),
          :now)
       ON CONFLICT (id) DO UPDATE SET
         role = excluded.role, content = excluded.content,
         agent_id = excluded.agent_id, agent_name = excluded.agent_name,
         run_id = excluded.run_id, run_status = excluded.run_status,
         last_run_event_id = excluded.last_run_event_id, events_json = excluded.events_json,
         attachments_json = excluded.attachments_json,
         comment_attachments_json = excluded.comment_attachments_json,
         produced_files_json = excluded.produced_files_json,
         feedback_json = excluded.feedback_json,
         started_at = excluded.started_at, ended_at = excluded.ended_at
       RETURNING ${MESSAGE_COLS}`,
      {
        id: message.id,
        conversationId,
        // Left to the table's own constraint: the input may come straight from a request.
        role: message.role ?? null,
        content: message.content ?? null,
        agentId: message.agentId ?? null,
        agentName: message.agentName ?? null,
        runId: message.runId ?? null,
        runStatus: message.runStatus ?? null,
        lastRunEventId: message.lastRunEventId ?? null,
        eventsJson: jsonOrNull(message.events),
        attachmentsJson: jsonOrNull(message.attachments),
        commentAttachmentsJson: jsonOrNull(message.commentAttachments),
        producedFilesJson: jsonOrNull(message.producedFiles),
        feedbackJson: jsonOrNull(message.feedback),
        startedAt: message.startedAt ?? null,
        endedAt: message.endedAt ?? null,
        now,
      },
    );
    db.run('UPDATE conversations SET updated_at = ? WHERE id = ?', now, conversationId);
    return normalizeMessage(row);
  });
}

/** Notes how a run ended. Its answer is kept unless a client that followed the run saved one. */
export function endMessage(db: Database, id: string, runStatus: string, answer: string): void {
  db.run(
    `UPDATE messages
     SET run_status = ?, ended_at = ?, content = CASE content WHEN '' THEN ? ELSE content END
     WHERE id = ?`,
    runStatus,
    Date.now(),
    answer,
    id,
  );
}

/** A message whose run hadn't ended when it was last saved. */
export function getUnfinishedMessage(db: Database, id: string) {
  return db.get<{ content: string; lastRunEventId: string | null }>(
    `SELECT content, last_run_event_id AS lastRunEventId FROM messages
     WHERE id = ? AND run_status IN ('queued', 'starting', 'running')`,
    id,
  );
}

/** Adds to a message what its client did not stay for. */
export function completeMessage(
  db: Database,
  id: string,
  { runStatus, endedAt, missed }: { runStatus: string; endedAt: number; missed: string },
): void {
  db.run(
    `UPDATE messages
     SET run_status = :runStatus, ended_at = :endedAt, content = content || :missed,
         events_json = CASE :missed WHEN '' THEN events_json ELSE
           json_insert(events_json, '$[#]', json_object('kind', 'text', 'text', :missed)) END
     WHERE id = :id`,
    { id, runStatus, endedAt, missed },
  );
}

/**
 * Ends the messages whose runs an earlier daemon left behind; gives how many.
 * To be called as soon as this daemon listens: until then another may still be at work, later they
 * may be its own.
 */
export function failInterruptedMessages(db: Database): number {
  return db.run(
    `UPDATE messages SET run_status = 'failed', ended_at = COALESCE(started_at, created_at)
     WHERE run_status IN ('queued', 'starting', 'running')`,
  );
}

function jsonOrNull(value: unknown): string | null {
  return value ? JSON.stringify(value) : null;
}

function normalizeMessage(row: MessageRow): ChatMessage {
  return withoutUndefined({
    id: row.id,
    role: row.role,
    content: row.content,
    agentId: row.agentId ?? undefined,
    agentName: row.agentName ?? undefined,
    runId: row.runId ?? undefined,
    runStatus: row.runStatus ?? undefined,
    lastRunEventId: row.lastRunEventId ?? undefined,
    events: parseJsonOrUndef(row.eventsJson),
    attachments: parseJsonOrUndef(row.attachmentsJson),
    commentAttachments: parseJsonOrUndef(row.commentAttachmentsJson),
    producedFiles: parseJsonOrUndef(row.producedFilesJson),
    feedback: parseJsonOrUndef(row.feedbackJson),
    createdAt: row.createdAt,
    startedAt: row.startedAt ?? undefined,
    endedAt: row.endedAt ?? undefined,
  });
}
