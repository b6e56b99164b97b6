import { failureMessage } from '@vantrel/platform/failure-text';
import { redactSecrets2 } from '@vantrel/platform/secret-redaction';

/**
 * Takes secrets out of a text. Always applied before a text is cut: the first half of a key would
 * no longer be recognised.
 */
export type Redaction = (text: unknown) => string;

export const redactionOf =
  (...secrets: readonly string[]): Redaction =>
  (text) =>
    redactSecrets2(text, secrets);

/** The JSON of a reply, an empty record for an empty one, or why it is none. */
export function parseReply(
  text: string,
  clean: Redaction,
): { reply: unknown; failure?: undefined } | { reply?: undefined; failure: string } {
  try {
    return { reply: JSON.parse(text || '{}') };
  } catch {
    return { failure: parserMessage(clean(text)) };
  }
}

/** The parser's message quotes the beginning of the text, so it must come from the clean one. */
function parserMessage(text: string): string {
  try {
    JSON.parse(text);
    return 'The reply is not valid JSON';
  } catch (error) {
    return failureMessage(error);
  }
}
