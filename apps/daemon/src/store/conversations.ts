/*
 * Stores conversations and adds to those it reads a summary of their latest run. That summary
 * isn't a column: it is worked out at each read from the newest assistant message with a run
 * status. Its duration comes from the start and end times or, when one is missing, from the usage
 * events of the message.
 */
import type { Conversation, ConversationRunSummary } from '@vantrel/contracts/projects';
import { isRecord, withoutUndefined } from '@vantrel/platform/records';
import { type Database, parseJsonOrUndef } from './database.ts';

export type NewConversation = {
  id: string;
  projectId: string;
  title?: string | null;
  createdAt: number;
  updatedAt: number;
};

/**
 * What the table itself holds; `withLatestRun` adds the rest.
 */
type ConversationRow = Omit<Conversation, 'latestRun'>;

type RunRow = {
  runStatus: string;
  startedAt: number | null;
  endedAt: number | null;
  /**
   * Null as well when both times are set, because the query then leaves the events out.
   */
  eventsJson: string | null;
};

/**
 * The aliases turn column names into property names, so rows fit `ConversationRow` without
 * mapping. Reads and the RETURNING clause share them.
 */
const CONVERSATION_COLS = `
  id, project_id AS projectId, title, created_at AS createdAt, updated_at AS updatedAt`;

/** The project's conversations, the most recently changed first. */
export function listConversations(db: Database, projectId: string): Conversation[] {
  // Each conversation costs one more query for its run: 20 conversations take 21 queries.
  return db
    .all<ConversationRow>(
      `SELECT ${CONVERSATION_COLS} FROM conversations WHERE project_id = ? ORDER BY updated_at DESC`,
      projectId,
    )
    .map((row) => withLatestRun(db, row));
}

export function getConversation(db: Database, id: string): Conversation | null {
  const row = db.get<ConversationRow>(
    `SELECT ${CONVERSATION_COLS} FROM conversations WHERE id = ?`,
    id,
  );
  return row ? withLatestRun(db, row) : null;
}

export function insertConversation(db: Database, conversation: NewConversation): Conversation {
  // Returns the stored row without looking for a run, so `latestRun` is absent.
  return db.one<ConversationRow>(
    `INSERT INTO conversations (id, project_id, title, created_at, updated_at)
     VALUES (?, ?, ?, ?, ?) RETURNING ${CONVERSATION_COLS}`,
    conversation.id,
    conversation.projectId,
    conversation.title ?? null,
    conversation.createdAt,
    conversation.updatedAt,
  );
}

/** A null title clears it. Null when there is no such conversation. */
export function updateConversation(
  db: Database,
  id: string,
  patch: { title?: string | null; updatedAt?: number },
): Conversation | null {
  const current = getConversation(db, id);
  if (!current) return null;
  // Only undefined keeps the title. With `??` a null could no longer clear it.
  const title = patch.title === undefined ? current.title : patch.title;
  // Even an empty patch counts as a change now and moves the conversation to the front of
  // `listConversations`.
  const updatedAt = typeof patch.updatedAt === 'number' ? patch.updatedAt : Date.now();
  db.run('UPDATE conversations SET title = ?, updated_at = ? WHERE id = ?', title, updatedAt, id);
  // Read again, so that the answer holds the stored values and the latest run.
  return getConversation(db, id);
}

/** Its messages and preview comments go with it. */
export function deleteConversation(db: Database, id: string): void {
  db.run('DELETE FROM conversations WHERE id = ?', id);
}

function withLatestRun(db: Database, row: ConversationRow): Conversation {
  const latestRun = latestConversationRunSummary(db, row.id);
  // Without a run the key is left out and not set to null.
  return latestRun ? { ...row, latestRun } : row;
}

/** The run of the last assistant message that has a run status. */
export function latestConversationRunSummary(
  db: Database,
  conversationId: string,
): ConversationRunSummary | null {
  // The events can be large; they are read only when the times don't tell the duration.
  const row = db.get<RunRow>(
    `SELECT run_status AS runStatus, started_at AS startedAt, ended_at AS endedAt,
            CASE WHEN started_at IS NULL OR ended_at IS NULL THEN events_json END AS eventsJson
     FROM messages
     WHERE conversation_id = ? AND role = 'assistant' AND run_status IS NOT NULL
     ORDER BY position DESC LIMIT 1`,
    conversationId,
  );
  return row ? conversationRunSummaryFromRow(row) : null;
}

function conversationRunSummaryFromRow(row: RunRow): ConversationRunSummary {
  const startedAt = finite(row.startedAt);
  const endedAt = finite(row.endedAt);
  // Start 1000 and end 4500 give 3500. An end before the start, as after a clock correction, gives
  // 0. A run that hasn't ended has no end time and takes its duration from the events.
  const durationMs =
    startedAt !== undefined && endedAt !== undefined
      ? Math.max(0, endedAt - startedAt)
      : latestUsageDurationMs(row.eventsJson);
  return withoutUndefined({ status: row.runStatus, startedAt, endedAt, durationMs });
}

function latestUsageDurationMs(eventsJson: string | null): number | undefined {
  const events = parseJsonOrUndef(eventsJson);
  // Covers a null column as well as content that isn't a list; the duration then stays unknown.
  if (!Array.isArray(events)) return undefined;
  // The last usable value counts: usage events with 1200, 3400 and no duration give 3400. A
  // negative one becomes 0.
  const duration = events
    .filter((event) => isRecord(event) && event['kind'] === 'usage')
    .map((event) => finite(event.durationMs))
    .findLast((value) => value !== undefined);
  return duration === undefined ? undefined : Math.max(0, duration);
}

/**
 * Turns null, NaN, infinities and numbers written as text into undefined, so that the arithmetic
 * above sees only real numbers.
 */
function finite(value: unknown): number | undefined {
  return typeof value === 'number' && Number.isFinite(value) ? value : undefined;
}
