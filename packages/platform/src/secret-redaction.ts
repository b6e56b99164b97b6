const MARKER = '[REDACTED]';

/**
 * Cleans provider and agent texts before they are shown or logged: keys in headers and queries, and
 * every exact secret given. Redact first and shorten afterwards: a key that was cut in two is no
 * longer recognised.
 */
export function redactSecrets2(text: unknown, secrets: readonly unknown[] = []): string {
  if (typeof text !== 'string') return '';
  const exact = secrets.filter((secret) => typeof secret === 'string' && secret !== '');
  // A secret that begins with another one goes first, or its rest would stay.
  return exact
    .toSorted((left, right) => String(right).length - String(left).length)
    .reduce<string>(
      (cleaned, secret) => cleaned.replaceAll(String(secret), MARKER),
      text
        .replace(/Bearer\s+[\w.+/=-]+/gi, `Bearer ${MARKER}`)
        .replace(/(x-api-key|api-key|x-goog-api-key)\s*[:=]\s*[^\s,;"']+/gi, `$1: ${MARKER}`)
        .replace(/([?&]key=)[^&\s]+/gi, `$1${MARKER}`),
    );
}
