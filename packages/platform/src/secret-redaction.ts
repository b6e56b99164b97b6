import { trimmed } from './records.ts';

const MARKER = '[REDACTED]';

/**
 * Cleans provider and agent texts before they are shown or logged: keys in headers and queries, and
 * every exact secret given.
 */
export function redactSecrets2(text: unknown, secrets?: readonly unknown[]): string {
  if (typeof text !== 'string') return '';
  // The rules below may take only the first part of an unusual key.
  return withoutSecrets(text, secrets)
    .replace(/Bearer\s+[\w.+/=-]+/gi, `Bearer ${MARKER}`)
    .replace(/(x-api-key|api-key|x-goog-api-key)\s*[:=]\s*[^\s,;"']+/gi, `$1: ${MARKER}`)
    .replace(/([?&]key=)[^&\s]+/gi, `$1${MARKER}`);
}

/**
 * Takes secrets out of a text. Always applied before a text is cut: the first half of a key would
 * no longer be recognised.
 */
export type Redaction = (text: unknown) => string;

export const redactionOf =
  (...secrets: readonly string[]): Redaction =>
  (text) =>
    redactSecrets2(text, secrets);

/** Hides these secrets alone. A key that was given with blanks around it is sent without them. */
export function withoutSecrets(text: string, secrets: readonly unknown[] = []): string {
  return (
    secrets
      .flatMap((secret) => trimmed(secret) || [])
      // A secret that begins with another one goes first, or its rest would stay.
      .toSorted((left, right) => right.length - left.length)
      .reduce((cleaned, secret) => cleaned.replaceAll(secret, MARKER), text)
  );
}
