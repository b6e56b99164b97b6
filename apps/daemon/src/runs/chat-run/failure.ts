import { createSseErrorPayload } from '../../http/responses.ts';
import type { RunRecord } from '../run-record.ts';
import type { ChatRunService } from '../run-service.ts';

/** What went wrong with a turn, as its user is told. */
export interface RunFailure {
  code: string;
  message: string;
  details?: unknown;
  /** Whether the same request may succeed later. */
  retryable?: boolean;
}

/** The answer of a step that keeps a turn from going on. */
export interface Refused {
  refusal: RunFailure;
}

export const refuse = (code: string, message: string, retryable?: boolean): Refused => ({
  refusal: { code, message, ...(retryable !== undefined && { retryable }) },
});

/** Puts the failure on the run's stream; the run goes on. */
export function reportFailure(runs: ChatRunService, run: RunRecord, failure: RunFailure): void {
  const { code, message, ...extras } = failure;
  runs.emit(run, 'error', createSseErrorPayload(code, message, extras));
}
