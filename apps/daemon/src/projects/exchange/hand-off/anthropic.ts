import { setTimeout as pause } from 'node:timers/promises';
import { bodyText } from '@vantrel/platform/fetch-within';
import { isRecord, recordsOf } from '@vantrel/platform/records';
import { appendVersionedApiPath } from '../../../providers/addresses.ts';
import { jsonRequestHeaders } from '../../../providers/headers.ts';

const RETRY_PAUSE_MS = 1000;

export interface AnthropicRequest {
  baseUrl: string;
  apiKey: string;
  model: string;
  maxTokens: number;
  systemPrompt: string;
  userPrompt: string;
}

export class FinalizeUpstreamError extends Error {
  readonly status: number;
  /** The provider's answer, not yet cleaned of secrets; may be empty. */
  readonly rawText: string;
  constructor(status: number, rawText = '', message = `upstream Anthropic returned ${status}`) {
    super(message);
    this.name = 'FinalizeUpstreamError';
    this.status = status;
    this.rawText = rawText;
  }
}

/** Asks once more when the provider is busy or failing, for nothing else. */
export async function callAnthropicWithRetry(
  request: AnthropicRequest,
  signal: AbortSignal,
): Promise<Response> {
  const first = await send(request, signal);
  if (first.ok) return first;
  if (first.status !== 429 && first.status < 500) throw await refusal(first);
  await first.body?.cancel();
  await pause(RETRY_PAUSE_MS);
  const second = await send(request, signal);
  if (second.ok) return second;
  throw await refusal(second);
}

function send(request: AnthropicRequest, signal: AbortSignal): Promise<Response> {
  const { baseUrl, apiKey, model, maxTokens, systemPrompt, userPrompt } = request;
  return globalThis.fetch(appendVersionedApiPath(baseUrl, '/messages'), {
    method: 'POST',
    // On a kept HTTP/1.1 connection, Node 26.7 would send the second attempt up to 2 s late.
    headers: { ...jsonRequestHeaders('anthropic', apiKey), connection: 'close' },
    body: JSON.stringify({
      model,
      max_tokens: maxTokens,
      system: systemPrompt,
      messages: [{ role: 'user', content: userPrompt }],
      stream: false,
    }),
    // The key must not follow to another host.
    redirect: 'error',
    signal,
  });
}

async function refusal(response: Response): Promise<FinalizeUpstreamError> {
  const text = await bodyText(response).catch(() => '');
  return new FinalizeUpstreamError(response.status, text);
}

/** The document in a reply, exactly as the model wrote it. */
export function extractDesignMd(reply: unknown): string {
  if (!isRecord(reply)) throw unusable('response was not an object');
  if (!Array.isArray(reply['content'])) throw unusable('response had no content array');
  const text = recordsOf(reply['content'])
    .filter((block) => block['type'] === 'text' && typeof block['text'] === 'string')
    .map((block) => block['text'])
    .join('');
  if (!text) throw unusable('response contained no text blocks');
  return text;
}

const unusable = (fault: string) =>
  new FinalizeUpstreamError(502, '', `upstream Anthropic ${fault}`);
