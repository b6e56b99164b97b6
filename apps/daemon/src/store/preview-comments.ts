/*
 * Stores the comments that users leave on elements of a previewed file, at most one per element,
 * file and conversation. Client input is untyped: it is checked and cleaned into column values
 * before any SQL runs, and a missing required text throws. Rows come back through a second
 * normalising step that parses the JSON columns and leaves out absent keys, so callers get the
 * contract type. Lookups and changes by id also match project and conversation, so an id from
 * another conversation finds nothing.
 */
import { randomUUID } from 'node:crypto';
import type {
  ElementPosition,
  PodMember,
  PreviewComment,
  PreviewCommentStatus,
} from '@vantrel/contracts/projects';
import { isRecord, recordOf, trimmed, withoutUndefined } from '@vantrel/platform/records';
import { type Database, parseJsonOrUndef } from './database.ts';

/**
 * The only values updatePreviewCommentStatus accepts. Saving a comment does not go through this
 * list: its SQL sets 'open' directly.
 */
export const PREVIEW_COMMENT_STATUSES: readonly PreviewCommentStatus[] = [
  'open',
  'attached',
  'applying',
  'needs_review',
  'resolved',
  'failed',
];

/**
 * Both limits count UTF-16 units and apply after whitespace is folded, to the element and to each
 * pod member alike.
 */
const TEXT_LIMIT = 160;
const HTML_HINT_LIMIT = 180;

/**
 * A row as the SELECT gives it: position and members are still JSON text, and null stands where
 * the contract type leaves the key out.
 */
type PreviewCommentRow = Omit<PreviewComment, 'position' | 'memberCount' | 'podMembers'> & {
  positionJson: string;
  memberCount: number | null;
  podMembersJson: string | null;
};

/**
 * Shared by the SELECTs and the RETURNING clause, so each path gives the same row shape. The
 * aliases must match the keys of PreviewCommentRow, because nothing checks them at run time.
 */
const PREVIEW_COMMENT_COLS = `
  id, project_id AS projectId, conversation_id AS conversationId, file_path AS filePath,
  element_id AS elementId, selector, label, text, position_json AS positionJson,
  html_hint AS htmlHint, selection_kind AS selectionKind, member_count AS memberCount,
  pod_members_json AS podMembersJson, note, status, created_at AS createdAt,
  updated_at AS updatedAt`;

/** The conversation's comments, the most recently changed first. */
export function listPreviewComments(
  db: Database,
  projectId: string,
  conversationId: string,
): PreviewComment[] {
  // A status change also sets updated_at, so it moves a comment to the top just as a new note
  // does.
  return db
    .all<PreviewCommentRow>(
      `SELECT ${PREVIEW_COMMENT_COLS} FROM preview_comments
       WHERE project_id = ? AND conversation_id = ? ORDER BY updated_at DESC`,
      projectId,
      conversationId,
    )
    .map(normalizePreviewComment);
}

export function getPreviewComment(
  db: Database,
  projectId: string,
  conversationId: string,
  id: string,
): PreviewComment | null {
  const row = db.get<PreviewCommentRow>(
    `SELECT ${PREVIEW_COMMENT_COLS} FROM preview_comments
     WHERE id = ? AND project_id = ? AND conversation_id = ?`,
    id,
    projectId,
    conversationId,
  );
  return row ? normalizePreviewComment(row) : null;
}

/**
 * Saves the one comment on an element of a file, from `{ note, target }` as a client sent it. Saving
 * again replaces note and target data and opens the comment anew. Throws a message for the client
 * when a required text is missing.
 */
export function upsertPreviewComment(
  db: Database,
  projectId: string,
  conversationId: string,
  input: unknown,
): PreviewComment {
  // Input or a target that is missing acts as an empty record, so the client gets "comment note
  // required" or "filePath required" and not a type error.
  const { note, target } = recordOf(input);
  // Building this object does all the checking, the note first and then the target, so a refusal
  // leaves the table untouched. A new id is made each time but is used only if a row is really
  // inserted.
  const comment = {
    projectId,
    conversationId,
    note: cleanRequiredString(note, 'comment note'),
    ...targetColumns(recordOf(target)),
    newId: `cmt_${randomUUID().slice(0, 8)}`,
    now: Date.now(),
  };
  // One statement covers both the first save and later ones. On a conflict id and created_at are
  // missing from the SET list and so keep their old values, while status goes back to the 'open'
  // of the attempted insert. RETURNING gives the stored row in both cases, so the caller sees the
  // old id and not newId.
  const row = db.one<PreviewCommentRow>(
    `INSERT INTO preview_comments
       (id, project_id, conversation_id, file_path, element_id, selector, label, text,
        position_json, html_hint, selection_kind, member_count, pod_members_json, note, status,
        created_at, updated_at)
     VALUES (:newId, :projectId, :conversationId, :filePath, :elementId, :selector, :label, :text,
        :positionJson, :htmlHint, :selectionKind, :memberCount, :podMembersJson, :note, 'open',
        :now, :now)
     ON CONFLICT (project_id, conversation_id, file_path, element_id) DO UPDATE SET
       selector = excluded.selector, label = excluded.label, text = excluded.text,
       position_json = excluded.position_json, html_hint = excluded.html_hint,
       selection_kind = excluded.selection_kind, member_count = excluded.member_count,
       pod_members_json = excluded.pod_members_json, note = excluded.note,
       status = excluded.status, updated_at = excluded.updated_at
     RETURNING ${PREVIEW_COMMENT_COLS}`,
    comment,
  );
  return normalizePreviewComment(row);
}

/** Throws on a status outside `PREVIEW_COMMENT_STATUSES`. */
export function updatePreviewCommentStatus(
  db: Database,
  projectId: string,
  conversationId: string,
  id: string,
  status: unknown,
): PreviewComment | null {
  // The strict comparison narrows an unknown value to the status type without a cast; the value
  // written is the list's own entry.
  const known = PREVIEW_COMMENT_STATUSES.find((candidate) => candidate === status);
  if (!known) throw new Error('invalid comment status');
  // The number of changed rows is not needed: when none matched, the read below finds none either
  // and gives null.
  db.run(
    `UPDATE preview_comments SET status = ?, updated_at = ?
     WHERE id = ? AND project_id = ? AND conversation_id = ?`,
    known,
    Date.now(),
    id,
    projectId,
    conversationId,
  );
  return getPreviewComment(db, projectId, conversationId, id);
}

/** True when there was such a comment. */
export function deletePreviewComment(
  db: Database,
  projectId: string,
  conversationId: string,
  id: string,
): boolean {
  const deleted = db.run(
    'DELETE FROM preview_comments WHERE id = ? AND project_id = ? AND conversation_id = ?',
    id,
    projectId,
    conversationId,
  );
  return deleted > 0;
}

/**
 * Turns a client's target into column values. The texts are checked in the order written, so the
 * first missing one names itself in the error.
 */
function targetColumns(target: Record<string, unknown>) {
  const element = {
    filePath: cleanRequiredString(target['filePath'], 'filePath'),
    elementId: cleanRequiredString(target['elementId'], 'elementId'),
    selector: cleanRequiredString(target['selector'], 'selector'),
    label: cleanRequiredString(target['label'], 'label'),
    text: compactText(target['text'], TEXT_LIMIT),
    htmlHint: compactText(target['htmlHint'], HTML_HINT_LIMIT),
    positionJson: JSON.stringify(normalizePosition(target['position'])),
  };
  // Any other kind, or none, is stored as 'element'. The pod columns are set to null on purpose:
  // saving a plain element over an earlier pod clears its members and count.
  if (target['selectionKind'] !== 'pod') {
    return { ...element, selectionKind: 'element', memberCount: null, podMembersJson: null };
  }
  const members = normalizePodMembers(target['podMembers']);
  // A non-empty member list decides the count, whatever was sent. With an empty list the sent
  // number is rounded and kept at 0 or above: 2.6 gives 3, -4 gives 0, a string gives 0.
  return {
    ...element,
    selectionKind: 'pod',
    memberCount: members.length || Math.max(0, finiteNumber(target['memberCount'])),
    podMembersJson: JSON.stringify(members),
  };
}

/**
 * Lenient about the list and strict about its entries: no array gives an empty list and entries
 * that are no records are dropped, but a record without elementId, selector or label throws and so
 * refuses the whole comment.
 */
function normalizePodMembers(input: unknown): PodMember[] {
  if (!Array.isArray(input)) return [];
  return input.filter(isRecord).map((member) => ({
    elementId: cleanRequiredString(member['elementId'], 'podMember.elementId'),
    selector: cleanRequiredString(member['selector'], 'podMember.selector'),
    label: cleanRequiredString(member['label'], 'podMember.label'),
    text: compactText(member['text'], TEXT_LIMIT),
    position: normalizePosition(member['position']),
    htmlHint: compactText(member['htmlHint'], HTML_HINT_LIMIT),
  }));
}

/**
 * Text of nothing but spaces counts as missing. The field name starts the message that the client
 * sees, so renaming it changes that message.
 */
function cleanRequiredString(value: unknown, field: string): string {
  const text = trimmed(value);
  if (!text) throw new Error(`${field} required`);
  return text;
}

/**
 * Folding comes before the cut so that runs of whitespace don't use up the limit. The cut is last,
 * so the result can end in a space. Anything but a string gives an empty string.
 */
function compactText(value: unknown, limit: number): string {
  return typeof value === 'string' ? value.replace(/\s+/g, ' ').trim().slice(0, limit) : '';
}

/**
 * Used on writing and again on reading, so a missing or partly filled position still yields four
 * whole numbers.
 */
function normalizePosition(value: unknown): ElementPosition {
  const { x, y, width, height } = recordOf(value);
  return {
    x: finiteNumber(x),
    y: finiteNumber(y),
    width: finiteNumber(width),
    height: finiteNumber(height),
  };
}

/**
 * Numeric strings, NaN and infinities become 0; they are not parsed or refused. Halves round
 * upwards, so -3.5 becomes -3.
 */
function finiteNumber(value: unknown): number {
  return typeof value === 'number' && Number.isFinite(value) ? Math.round(value) : 0;
}

/**
 * Takes the two JSON columns out of the row so that their raw text doesn't reach the caller.
 */
function normalizePreviewComment(row: PreviewCommentRow): PreviewComment {
  const { positionJson, podMembersJson, ...columns } = row;
  const members = parseJsonOrUndef(podMembersJson);
  const podMembers = Array.isArray(members) ? members : undefined;
  // Undefined marks keys to drop, so a plain element has neither memberCount nor podMembers. An
  // empty member list has length 0 and falls back to the stored count, which keeps the 3 of a pod
  // saved with a count but no members.
  return withoutUndefined({
    ...columns,
    position: normalizePosition(parseJsonOrUndef(positionJson)),
    selectionKind: row.selectionKind === 'pod' ? 'pod' : 'element',
    memberCount: podMembers?.length || (row.memberCount ?? undefined),
    podMembers,
  });
}
