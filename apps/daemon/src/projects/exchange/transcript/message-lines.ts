/*
 * Reads the conversations and messages of a project and turns each into a line, counting on the
 * way. The stored JSON is not relied on: unreadable events give way to the message's plain content
 * with a warning, and unusable references are dropped without one. So one bad column does not stop
 * the export.
 */
import { isRecord } from '@vantrel/platform/records';
import { type Database, parseJsonOrUndef } from '../../../store/database.ts';
import { coalesceBlocks, type TranscriptBlock } from './blocks.ts';

interface ConversationRow {
  id: string;
  title: string | null;
  createdAt: number;
  updatedAt: number;
}

/**
 * Rows are returned under this type without a check, so the fields must match the aliases in the
 * query of `messagesOf`. The three JSON columns are still raw text here.
 */
interface MessageRow {
  id: string;
  role: string;
  content: string;
  position: number;
  eventsJson: string | null;
  createdAt: number;
  attachmentsJson: string | null;
  commentAttachmentsJson: string | null;
}

export interface TranscriptCounts {
  conversationCount: number;
  messageCount: number;
  attachmentCount: number;
  commentAttachmentCount: number;
}

/** Every conversation of a project with its messages, in order, one JSON text each. */
export function transcriptLines(
  db: Database,
  projectId: string,
): { lines: string[]; counts: TranscriptCounts } {
  const counts = {
    conversationCount: 0,
    messageCount: 0,
    attachmentCount: 0,
    commentAttachmentCount: 0,
  };
  const lines: string[] = [];
  for (const conversation of conversationsOf(db, projectId)) {
    counts.conversationCount += 1;
    // The whole row is spread into the line, so a column added to the query would also appear in
    // the transcript.
    lines.push(JSON.stringify({ kind: 'conversation', ...conversation }));
    for (const message of messagesOf(db, conversation.id)) {
      // References are filtered before they are counted, so the header's numbers agree with what
      // the lines hold. Of two stored attachments with one lacking a name, one is written and
      // counted.
      const attachments = referencesIn(message.attachmentsJson, attachmentReference);
      const comments = referencesIn(message.commentAttachmentsJson, commentReference);
      counts.messageCount += 1;
      counts.attachmentCount += attachments.length;
      counts.commentAttachmentCount += comments.length;
      lines.push(
        JSON.stringify({
          kind: 'message',
          conversationId: conversation.id,
          id: message.id,
          role: message.role,
          position: message.position,
          createdAt: message.createdAt,
          blocks: blocksOf(message, projectId),
          ...(attachments.length > 0 && { attachments }),
          ...(comments.length > 0 && { commentAttachments: comments }),
        }),
      );
    }
  }
  return { lines, counts };
}

function conversationsOf(db: Database, projectId: string): ConversationRow[] {
  // `rowid` settles the order of conversations created at the same time, which keeps repeated
  // exports alike.
  return db.all(
    `SELECT id, title, created_at AS createdAt, updated_at AS updatedAt
     FROM conversations WHERE project_id = ? ORDER BY created_at, rowid`,
    projectId,
  );
}

function messagesOf(db: Database, conversationId: string): MessageRow[] {
  return db.all(
    `SELECT id, role, content, position, events_json AS eventsJson, created_at AS createdAt,
            attachments_json AS attachmentsJson,
            comment_attachments_json AS commentAttachmentsJson
     FROM messages WHERE conversation_id = ? ORDER BY position`,
    conversationId,
  );
}

function blocksOf(message: MessageRow, projectId: string): TranscriptBlock[] {
  const blocks = coalesceBlocks(storedEvents(message, projectId));
  // The content is used only when the events gave no block at all; mixing both could repeat the
  // answer. With no events and the content `Done` the result is one text block.
  if (blocks.length > 0 || message.content === '') return blocks;
  return [{ type: 'text', text: message.content }];
}

function storedEvents({ id, eventsJson }: MessageRow, projectId: string): unknown[] {
  // No stored events is a normal state, so it brings no warning.
  if (eventsJson === null) return [];
  const events = parseJsonOrUndef(eventsJson);
  if (Array.isArray(events)) return events;
  // Valid JSON never parses to undefined, so that value means the text could not be read. An
  // object such as `{}` is readable but reported as `not_array`.
  const reason = events === undefined ? 'malformed' : 'not_array';
  console.warn(
    `[transcript-export] message ${id} (project ${projectId}): events_json is non-null but ${reason}; falling back to content.`,
  );
  return [];
}

function referencesIn(
  json: string | null,
  referenceOf: (stored: Record<string, unknown>) => object | undefined,
): object[] {
  const stored = parseJsonOrUndef(json);
  if (!Array.isArray(stored)) return [];
  // A refused entry becomes an empty list, which `flatMap` removes, so the others keep their
  // order.
  return stored.filter(isRecord).flatMap((each) => referenceOf(each) ?? []);
}

function attachmentReference({ path, name, kind, size }: Record<string, unknown>) {
  // Path, name and a known kind are required. A size that is not a number costs only the size, and
  // further stored fields are not passed on.
  if (typeof path !== 'string' || typeof name !== 'string') return undefined;
  if (kind !== 'image' && kind !== 'file') return undefined;
  return { path, name, kind, ...(typeof size === 'number' && { size }) };
}

function commentReference({ id, filePath, label, comment }: Record<string, unknown>) {
  // Without an id or a file the comment could not be placed, so it is dropped. A label or comment
  // that is not text just becomes empty.
  if (typeof id !== 'string' || typeof filePath !== 'string') return undefined;
  return { id, filePath, label: textOrEmpty(label), comment: textOrEmpty(comment) };
}

const textOrEmpty = (value: unknown) => (typeof value === 'string' ? value : '');
