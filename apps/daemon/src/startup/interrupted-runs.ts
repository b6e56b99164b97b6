import { failureMessage } from '@vantrel/platform/failure-text';
import type { Database } from '../store/database.ts';
import { failInterruptedMessages } from '../store/messages.ts';
import { failInterruptedRoutineRuns } from '../store/routines.ts';

/** Ends what an earlier daemon left running. On a full disk this waits for the next start. */
export function failInterruptedRuns(db: Database): void {
  try {
    failInterruptedMessages(db);
    failInterruptedRoutineRuns(db);
  } catch (error) {
    console.error(`[vx] interrupted runs still count as running: ${failureMessage(error)}`);
  }
}
