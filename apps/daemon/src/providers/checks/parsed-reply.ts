import { failureMessage } from '@vantrel/platform/failure-text';
import type { Redaction } from '@vantrel/platform/secret-redaction';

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
