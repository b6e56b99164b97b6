import { isRecord, textOf } from './records.ts';

/** What failed, with the kind of error in front: "TypeError: message". Never raises. */
export function failureText(error: unknown): string {
  try {
    return String(error);
  } catch {
    return 'unknown error';
  }
}

/** The error's message alone; for anything without one, its text. */
export function failureMessage(error: unknown): string {
  return error instanceof Error && error.message ? error.message : failureText(error);
}

/** True when whoever reads has gone; on Windows a write under way then ends with EOF. */
export function isClosedPipe(error: unknown): boolean {
  return ['EPIPE', 'EOF'].includes(errorCode(error) ?? '');
}

/** The name under which the system reports a failure, such as "ENOENT". */
export function errorCode(error: unknown): string | undefined {
  return isRecord(error) ? textOf(error['code']) : undefined;
}
