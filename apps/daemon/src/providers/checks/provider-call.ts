/*
 * Builds the smoke request for each protocol: address, headers, body, and the function that finds
 * the text in the reply. It sends nothing itself; testProviderConnection does that. Each body
 * carries the same prompt in one user message and, except for Ollama, the same token limit.
 */
import {
  appendVersionedApiPath,
  azureChatAddress,
  googleModelUrl,
  ollamaChatUrl,
} from '../addresses.ts';
import { jsonRequestHeaders } from '../headers.ts';
import type { ProviderProtocol } from '../protocols.ts';
import { replyText } from '../reply-text.ts';
import { SMOKE_PROMPT } from './smoke-reply.ts';

/**
 * Caps what a check can cost. A reasoning model may use it all up before any text, which
 * judgeSmokeAnswer accepts if the reply has the form of a completion.
 */
const PROVIDER_MAX_TOKENS = 100;

export interface ProviderTestInput {
  protocol: ProviderProtocol;
  baseUrl: string;
  apiKey: string;
  /** For Azure the deployment's name. */
  model: string;
  /** Azure only. */
  apiVersion?: string | undefined;
  signal?: AbortSignal;
}

export interface ProviderCall {
  url: string;
  headers: Record<string, string>;
  body: Record<string, unknown>;
  extractText(reply: unknown): string;
}

/** The smallest request that shows whether a provider's configuration works. */
export function buildProviderCall(input: ProviderTestInput): ProviderCall {
  // Raises when the key can't stand in a header, so a caller must be ready for an error before
  // anything is sent.
  return {
    ...smokeRequest(input),
    headers: jsonRequestHeaders(input.protocol, input.apiKey),
    extractText: (reply) => replyText(input.protocol, reply),
  };
}

function smokeRequest({
  protocol,
  baseUrl,
  model,
  apiVersion,
}: ProviderTestInput): Pick<ProviderCall, 'url' | 'body'> {
  const messages = [{ role: 'user', content: SMOKE_PROMPT }];
  // Shared by the protocols that take `max_tokens` at the top level; Google names its limit
  // differently and nests it.
  const limited = { max_tokens: PROVIDER_MAX_TOKENS, messages, stream: false };
  switch (protocol) {
    case 'anthropic':
      return {
        url: appendVersionedApiPath(baseUrl, '/messages'),
        body: { model, ...limited },
      };
    case 'openai':
      return {
        url: appendVersionedApiPath(baseUrl, '/chat/completions'),
        body: { model, ...limited },
      };
    case 'azure': {
      const { url, modelInBody } = azureChatAddress(baseUrl, model, apiVersion);
      // azureChatAddress decides from the address whether the body must name the model.
      return { url, body: modelInBody ? { model, ...limited } : limited };
    }
    case 'google':
      return {
        url: googleModelUrl(baseUrl, model, 'generateContent'),
        body: {
          contents: [{ role: 'user', parts: [{ text: SMOKE_PROMPT }] }],
          generationConfig: { maxOutputTokens: PROVIDER_MAX_TOKENS },
        },
      };
    case 'ollama':
      return { url: ollamaChatUrl(baseUrl), body: { model, messages, stream: false } };
    default:
      // `satisfies never` stops compilation when a protocol is added without a case here; the
      // error itself is for values that got past the types.
      throw new Error(`Unknown protocol: ${protocol satisfies never}`);
  }
}
