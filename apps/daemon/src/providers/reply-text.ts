/*
 * Finds the assistant's text in a provider's parsed reply, following the shape of each protocol. A
 * level that is absent or of the wrong type leads to an empty string instead of an exception.
 */
import { isRecord, listOf, recordOf, recordsOf } from '@vantrel/platform/records';
import type { ProviderProtocol } from './protocols.ts';

/** The assistant's text in a whole (not streamed) reply; empty when there is none. */
export function replyText(protocol: ProviderProtocol, reply: unknown): string {
  if (!isRecord(reply)) return '';
  switch (protocol) {
    case 'anthropic':
      // Takes the first text block only; blocks of other types before it are passed over.
      return text(
        recordsOf(reply['content']).find(
          (block) => block['type'] === 'text' && typeof block['text'] === 'string',
        )?.['text'],
      );
    case 'google':
      return extractGeminiText(reply);
    case 'ollama':
      return text(recordOf(reply['message'])['content']);
    // Covers openai and azure, which answer in the same form.
    default:
      return extractOpenAIMessageText(reply);
  }
}

export function extractOpenAIMessageText(reply: unknown): string {
  const choice = recordOf(listOf(recordOf(reply)['choices'])[0]);
  const { content } = recordOf(choice['message']);
  return typeof content === 'string' ? content : text(choice['text']);
}

/** Gemini sends the same form whole and in pieces. */
export function extractGeminiText(reply: unknown): string {
  const candidate = recordOf(listOf(recordOf(reply)['candidates'])[0]);
  // Parts are joined with nothing between them: "Hel" and "lo" give "Hello".
  return recordsOf(recordOf(candidate['content'])['parts'])
    .map((part) => text(part['text']))
    .join('');
}

const text = (value: unknown): string => (typeof value === 'string' ? value : '');
