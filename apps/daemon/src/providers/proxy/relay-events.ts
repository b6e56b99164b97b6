/*
 * Turns a model provider's streamed reply into one common sequence of delta, end and error events.
 * relayEvents cuts the body into NDJSON values for ollama and into SSE frames for the other
 * protocols, and passes each piece to that protocol's reader. A reader returns an array, since one
 * piece can yield nothing, one event or, for Gemini, both text and an error. The generator doesn't
 * stop by itself after an end or error, so the consumer must leave the loop.
 */
import { listOf, recordOf, recordsOf, textOf } from '@vantrel/platform/records';
import type { ProviderProtocol } from '../protocols.ts';
import { extractGeminiText } from '../reply-text.ts';
import { type SseFrame, streamUpstreamNdjson, streamUpstreamSse } from './upstream-stream.ts';

/** What a provider's stream says: pieces of the reply, then its end or an error. */
export type RelayEvent =
  | { type: 'delta'; delta: string }
  | { type: 'end' }
  | { type: 'error'; message: string; details: unknown };

const END: RelayEvent = { type: 'end' };

export async function* relayEvents(
  protocol: ProviderProtocol,
  body: AsyncIterable<Uint8Array> | null,
): AsyncGenerator<RelayEvent> {
  if (protocol === 'ollama') {
    for await (const reply of streamUpstreamNdjson(body)) yield* ollamaEvents(reply);
    return;
  }
  const read = FRAME_READERS[protocol];
  for await (const frame of streamUpstreamSse(body)) yield* read(frame);
}

const FRAME_READERS = {
  anthropic: anthropicEvents,
  openai: (frame: SseFrame) => openAiEvents(frame, 'Provider error'),
  azure: (frame: SseFrame) => openAiEvents(frame, 'Azure error'),
  google: googleEvents,
};

function anthropicEvents({ event, data }: SseFrame): RelayEvent[] {
  if (data === undefined) return [];
  const { type, error, message, delta } = recordOf(data);
  if (event === 'error' || type === 'error') {
    // The nested error.message wins over a top-level message.
    const said = textOf(recordOf(error)['message']) ?? textOf(message);
    return [{ type: 'error', message: said ?? 'Anthropic upstream error', details: data }];
  }
  if (event === 'message_stop') return [END];
  return event === 'content_block_delta' ? deltas(recordOf(delta)['text']) : [];
}

function openAiEvents({ payload, data }: SseFrame, prefix: string): RelayEvent[] {
  // "[DONE]" is no JSON, so data is undefined for it. This test must come before the one on data,
  // or the end would be dropped.
  if (payload === '[DONE]') return [END];
  return data === undefined ? [] : (streamError(data, prefix) ?? deltas(extractOpenAIText(data)));
}

function googleEvents({ data }: SseFrame): RelayEvent[] {
  if (data === undefined) return [];
  const failure = streamError(data, 'Gemini error');
  if (failure) return failure;
  const blocked = extractGeminiBlockMessage(data);
  // Text goes before the error because the relay stops at the first error. No end event is made
  // here: a Gemini reply ends when its stream does.
  return [
    ...deltas(extractGeminiText(data)),
    ...(blocked ? [{ type: 'error' as const, message: blocked, details: data }] : []),
  ];
}

function ollamaEvents(reply: unknown): RelayEvent[] {
  const { done, message } = recordOf(reply);
  if (done === true) return [END];
  return streamError(reply, 'Ollama error') ?? deltas(recordOf(message)['content']);
}

function deltas(text: unknown): RelayEvent[] {
  const delta = textOf(text);
  return delta ? [{ type: 'delta', delta }] : [];
}

/**
 * Gives undefined, not an empty array, when there is no error, so that callers can go on to the
 * text with ??.
 */
function streamError(data: unknown, prefix: string): RelayEvent[] | undefined {
  const message = extractStreamErrorMessage(data);
  return message === undefined
    ? undefined
    : [{ type: 'error', message: `${prefix}: ${message}`, details: data }];
}

export function extractStreamErrorMessage(data: unknown): string | undefined {
  const { error } = recordOf(data);
  if (!error) return undefined;
  if (typeof error === 'string') return error;
  const { message } = recordOf(error);
  // An error object without a message is shown as JSON: {"error":{"code":500}} gives {"code":500}.
  return typeof message === 'string' ? message : JSON.stringify(error);
}

export function extractOpenAIText(data: unknown): string {
  const choice = recordOf(listOf(recordOf(data)['choices'])[0]);
  const { content } = recordOf(choice['delta']);
  return typeof content === 'string' ? content : (textOf(choice['text']) ?? '');
}

/**
 * MAX_TOKENS counts as normal, so an answer cut at the limit closes like a finished one.
 */
const NORMAL_FINISH: readonly unknown[] = ['', 'STOP', 'MAX_TOKENS', 'FINISH_REASON_UNSPECIFIED'];

/** Why Gemini refused the prompt or broke off its answer. */
export function extractGeminiBlockMessage(data: unknown): string | undefined {
  const { promptFeedback, candidates } = recordOf(data);
  const { blockReason, blockReasonMessage } = recordOf(promptFeedback);
  if (textOf(blockReason)) {
    return sentence(`Gemini blocked the prompt (${blockReason})`, blockReasonMessage);
  }
  // Looks at all candidates, while the text comes from the first one only. A finishReason of
  // SAFETY without a finishMessage gives "Gemini stopped the response (SAFETY)."
  const stopped = recordsOf(candidates).find(
    ({ finishReason }) => typeof finishReason === 'string' && !NORMAL_FINISH.includes(finishReason),
  );
  return (
    stopped &&
    sentence(`Gemini stopped the response (${stopped['finishReason']})`, stopped['finishMessage'])
  );
}

const sentence = (what: string, why: unknown) => `${what}${textOf(why) ? ` — ${why}` : ''}.`;
