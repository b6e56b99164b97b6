import type { Database } from '../store/database.ts';
import { completeMessage, getUnfinishedMessage } from '../store/messages.ts';
import type { RunRecord } from './run-record.ts';
import { spokenText } from './spoken-text.ts';

/**
 * Clients save the answers that they follow. For one that left before the end, this saves the rest
 * once the run is about to be forgotten: until then the client may come back for its events.
 */
export function saveUnsavedAnswer(db: Database, run: RunRecord): void {
  const { assistantMessageId, status, updatedAt } = run;
  if (!assistantMessageId) return;
  try {
    const message = getUnfinishedMessage(db, assistantMessageId);
    if (!message) return;
    // Without the event that it was saved at, it's unknown how much of the answer a message holds.
    const savedUpTo = Number(message.lastRunEventId ?? (message.content ? Infinity : 0));
    const missed = run.events
      .filter(({ id }) => id > savedUpTo)
      .map(({ event, data }) => spokenText(event, data))
      .join('');
    completeMessage(db, assistantMessageId, { runStatus: status, endedAt: updatedAt, missed });
  } catch (error) {
    console.error('[runs] an answer could not be saved', error);
  }
}
