/*
 * Keeps a short history of extraction attempts in memory and tells subscribers of each change. An
 * attempt is either added in one step, already finished, or opened as running and then changed
 * through its id until it succeeds or fails. Both ways go through the same helpers, which alter
 * the shared list at once and queue the event for later. Readers and subscribers get copies, so
 * the records change only in here.
 */
import { randomUUID } from 'node:crypto';
import { failureMessage } from '@vantrel/platform/failure-text';
import type { ProviderProtocol } from '../../providers/protocols.ts';
import { memoryEvents } from '../events.ts';
import { truncate } from './cut-text.ts';

/**
 * Counts attempts of both kinds together: the 21st pushes out the oldest, even if that one is
 * still running.
 */
const MAX_RECORDS = 20;
const MAX_WRITTEN_IDS = 12;
const PREVIEW_CAP = 120;
const ERROR_CAP = 240;

export type ExtractionKind = 'heuristic' | 'llm';
export type SkipReason = 'empty-message' | 'memory-disabled' | 'no-provider' | 'no-match';

/** Where the key of an extraction came from. */
export type CredentialSource = 'memory-config' | 'env' | 'media-config' | 'chat-byok';

export interface ExtractionProviderRecord {
  kind: ProviderProtocol;
  model: string;
  credentialSource: CredentialSource;
}

/**
 * The optional fields fill up as the attempt goes on; finishedAt is missing while it runs, and
 * reason is set only on skipped attempts.
 */
export interface ExtractionAttempt {
  id: string;
  kind: ExtractionKind;
  startedAt: number;
  finishedAt?: number;
  phase: 'running' | 'success' | 'failed' | 'skipped';
  reason?: SkipReason;
  userMessagePreview: string;
  provider?: ExtractionProviderRecord;
  proposedCount?: number;
  writtenCount?: number;
  writtenIds?: string[];
  error?: string;
}

/**
 * A deleted attempt is told with its last data, while clearing sends a single event with the id
 * 'all' instead of one for each record.
 */
export type ExtractionEvent =
  | ExtractionAttempt
  | (Omit<ExtractionAttempt, 'phase'> & { phase: 'deleted' })
  | { id: 'all'; phase: 'cleared'; startedAt: number; finishedAt: number };

interface WrittenEntries {
  writtenCount: number;
  writtenIds: readonly string[];
}

/** Newest first; gone with the process. */
const records: ExtractionAttempt[] = [];

export function startExtraction(attempt: { userMessage: string; kind?: ExtractionKind }): string {
  return add(attempt, { phase: 'running' });
}

export function markProvider(id: string, provider: ExtractionProviderRecord): void {
  // Copied, so that a later change to the caller's object doesn't reach the record.
  change(id, { provider: { ...provider } });
}

export function markProposed(id: string, proposedCount: number): void {
  change(id, { proposedCount });
}

export function markSuccess(id: string, written: WrittenEntries): void {
  change(id, { phase: 'success', ...firstOf(written), finishedAt: Date.now() });
}

export function markFailed(id: string, error: unknown): void {
  // A thrown null or undefined is logged as 'unknown error'. A run of line breaks becomes one
  // space, which keeps the text on one line.
  const text = failureMessage(error ?? 'unknown error').replace(/[\r\n]+/g, ' ');
  change(id, { phase: 'failed', error: truncate(text.trim(), ERROR_CAP), finishedAt: Date.now() });
}

export function recordSkip({
  reason,
  ...attempt
}: {
  userMessage: string;
  reason: SkipReason;
  kind?: ExtractionKind;
}): string {
  // Without a kind the skip is filed as 'llm', the default in add, so the heuristic has to name
  // itself.
  return add(attempt, { phase: 'skipped', reason, finishedAt: Date.now() });
}

export function recordHeuristic({
  userMessage,
  ...written
}: WrittenEntries & { userMessage: string }): string {
  return add(
    { userMessage, kind: 'heuristic' },
    {
      ...(written.writtenCount > 0
        ? { phase: 'success' }
        : { phase: 'skipped', reason: 'no-match' }),
      ...firstOf(written),
      finishedAt: Date.now(),
    },
  );
}

export function listExtractions(): ExtractionAttempt[] {
  // A deep copy: callers may sort or alter it without touching the log.
  return structuredClone(records);
}

/** Gives how many were removed. */
export function removeExtraction(id: string): number {
  const at = records.findIndex((record) => record.id === id);
  // The guard matters: splice(-1, 1) would remove the last record, the oldest, for an unknown id.
  const [removed] = at < 0 ? [] : records.splice(at, 1);
  if (!removed) return 0;
  announce(() => ({ ...removed, phase: 'deleted' }));
  return 1;
}

/** Gives how many were removed. */
export function clearExtractions(): number {
  // splice(0) empties the array in place; the constant is shared by all functions here and can't
  // be replaced.
  const removed = records.splice(0).length;
  const now = Date.now();
  if (removed > 0) {
    announce(() => ({ id: 'all', phase: 'cleared', startedAt: now, finishedAt: now }));
  }
  return removed;
}

function add(
  { userMessage, kind = 'llm' }: { userMessage: string; kind?: ExtractionKind },
  state: Pick<ExtractionAttempt, 'phase'> & Partial<ExtractionAttempt>,
): string {
  const record: ExtractionAttempt = {
    id: randomUUID(),
    kind,
    startedAt: Date.now(),
    userMessagePreview: truncate(userMessage.replace(/\s+/g, ' ').trim(), PREVIEW_CAP),
    ...state,
  };
  records.unshift(record);
  // Removes everything from index 20 on, which is at most the one record that the unshift pushed
  // there.
  records.splice(MAX_RECORDS);
  announce(() => record);
  return record.id;
}

/** Does nothing for an attempt that was removed or pushed out. */
function change(id: string, state: Partial<ExtractionAttempt>): void {
  const record = records.find((each) => each.id === id);
  if (!record) return;
  Object.assign(record, state);
  announce(() => record);
}

/**
 * Only the ids are capped: 15 written entries give a count of 15 and 12 ids.
 */
const firstOf = ({ writtenCount, writtenIds }: WrittenEntries) => ({
  writtenCount,
  writtenIds: writtenIds.slice(0, MAX_WRITTEN_IDS),
});

/** Later, so that a change of the memory is told before the attempt that made it ends. */
function announce(event: () => ExtractionEvent): void {
  setImmediate(() => {
    try {
      // The event is built here, not when the change was made, so it shows the record as it is at
      // delivery. An attempt that starts and fails within one turn is told as 'failed' each time.
      // The copy keeps subscribers from altering the record.
      memoryEvents.emit('extraction', structuredClone(event()));
    } catch {
      // The log goes on whatever a subscriber does.
    }
  });
}
