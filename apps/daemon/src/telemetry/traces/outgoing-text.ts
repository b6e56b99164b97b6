import { redactSecrets } from '@vantrel/platform/redaction';

/**
 * An escape or a terminal colour, written out or real. Its last letter touches the word after it, and
 * a secret is only recognised at the start of a word.
 */
const LETTERED_CODE = /(?:\x1b|\\(?:u[\da-f]{4}|x[\da-f]{2}|0\d\d|[a-z]))(?:\[[\d;]*m)?/gi;
const WORD_BREAK = '\0';

/** A text as it may leave the machine. */
export function withoutSecrets(text: string): string {
  const scrubbed = redactSecrets(text);
  const parted = scrubbed.replace(LETTERED_CODE, `$&${WORD_BREAK}`);
  return parted === scrubbed ? scrubbed : redactSecrets(parted).replaceAll(WORD_BREAK, '');
}

/** What a tool was given or gave back, as text; none for nothing. */
export function toolPayloadText(payload: unknown): string | undefined {
  if (payload === undefined || payload === null) return undefined;
  if (typeof payload === 'string') return withoutSecrets(payload);
  // Twice: quotes inside a text look different once it is JSON, and some secrets are known only by
  // the name of the member that holds them.
  return withoutSecrets(
    JSON.stringify(payload, (_name, part) =>
      typeof part === 'string' ? withoutSecrets(part) : part,
    ),
  );
}
