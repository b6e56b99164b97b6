/*
 * Sends one system prompt with one payload to a language model and returns the text of its reply.
 * askModel checks the address, lets modelRequest build what the protocol wants, sends it and reads
 * the answer. Failures on the way to the provider and error replies pass through a redaction built
 * from the key before they are thrown.
 */
import { validateBaseUrl } from '@vantrel/contracts/base-url';
import { failureMessage } from '@vantrel/platform/failure-text';
import { fetchWithin } from '@vantrel/platform/fetch-within';
import { isRecord, textOf } from '@vantrel/platform/records';
import { redactionOf } from '@vantrel/platform/secret-redaction';
import {
  appendVersionedApiPath,
  azureChatAddress,
  googleModelUrl,
} from '../../providers/addresses.ts';
import { parseReply } from '../../providers/checks/parsed-reply.ts';
import { jsonRequestHeaders } from '../../providers/headers.ts';
import type { ProviderProtocol } from '../../providers/protocols.ts';
import { replyText } from '../../providers/reply-text.ts';
import type { ExtractionProvider } from './pick-provider.ts';

const FETCH_TIMEOUT_MS = 30_000;
/**
 * Sent to Anthropic only, whose API requires a limit; the other requests carry none.
 */
const MAX_OUTPUT_TOKENS = 1024;

/** The model's answer. Errors name neither the key nor the address, which may hold it. */
export async function askModel(
  provider: ExtractionProvider,
  system: string,
  payload: string,
): Promise<string> {
  // An address that came from the client is checked before a request with the key is built.
  if (provider.fromClient) {
    const { error } = validateBaseUrl(provider.baseUrl);
    if (error) throw new Error(error);
  }
  // Both spellings of the key are needed, because Google's address carries it percent-encoded as a
  // query parameter.
  const clean = redactionOf(provider.apiKey, encodeURIComponent(provider.apiKey));
  // Ollama's cloud speaks OpenAI's protocol.
  const protocol = provider.kind === 'ollama' ? 'openai' : provider.kind;
  let response: Awaited<ReturnType<typeof fetchWithin>>;
  try {
    // Built inside the try, so that an error about a malformed address is redacted too.
    const { url, headers, body } = modelRequest(protocol, provider, system, payload);
    const init: RequestInit = {
      method: 'POST',
      headers,
      body: JSON.stringify(body),
      redirect: 'error',
    };
    response = await fetchWithin(url, init, { timeoutMs: FETCH_TIMEOUT_MS });
  } catch (error) {
    // The original error is not attached as the cause, since it would bring the unredacted text
    // along.
    throw new Error(clean(describeFetchError(error)));
  }
  const text = response.text();
  // The body is read before the status is judged, because it holds the provider's explanation.
  if (!response.ok) throw new Error(`${protocol} ${response.status}: ${clean(text)}`);
  const { reply, failure } = parseReply(text, clean);
  if (failure !== undefined) throw new Error(failure);
  return replyText(protocol, reply);
}

interface ModelRequest {
  url: string;
  headers: Record<string, string>;
  body: Record<string, unknown>;
}

function modelRequest(
  protocol: Exclude<ProviderProtocol, 'ollama'>,
  { apiKey, model, baseUrl, apiVersion }: ExtractionProvider,
  system: string,
  payload: string,
): ModelRequest {
  const headers = jsonRequestHeaders(protocol, apiKey);
  const user = { role: 'user', content: payload };
  // Shared by OpenAI and Azure, which take the system prompt as the first message. Anthropic takes
  // it as a member beside the messages.
  const chat = {
    response_format: { type: 'json_object' },
    messages: [{ role: 'system', content: system }, user],
  };
  // Has no default branch, so a protocol added to the type fails to compile until it gets a case.
  switch (protocol) {
    case 'anthropic':
      return {
        url: appendVersionedApiPath(baseUrl, '/messages'),
        headers,
        body: { model, max_tokens: MAX_OUTPUT_TOKENS, system, messages: [user] },
      };
    case 'openai':
      return {
        url: appendVersionedApiPath(baseUrl, '/chat/completions'),
        headers,
        body: { model, ...chat },
      };
    case 'azure': {
      // Depending on the address, the model is named in the body or left out of it.
      const { url, modelInBody } = azureChatAddress(baseUrl, model, apiVersion);
      return { url, headers, body: modelInBody ? { model, ...chat } : chat };
    }
    case 'google':
      // The key goes into the address here, so the headers prepared above are not used.
      return {
        url: googleModelUrl(baseUrl, model, 'generateContent', { key: apiKey }),
        headers: { 'content-type': 'application/json' },
        body: {
          systemInstruction: { role: 'system', parts: [{ text: system }] },
          contents: [{ role: 'user', parts: [{ text: payload }] }],
          generationConfig: { responseMimeType: 'application/json' },
        },
      };
  }
}

/** The HTTP client says just "fetch failed"; what happened stands in the cause. */
export function describeFetchError(error: unknown): string {
  const text = failureMessage(error);
  const cause = error instanceof Error && isRecord(error.cause) ? error.cause : {};
  const code = textOf(cause['code']);
  const message = cause['message'] === text ? undefined : textOf(cause['message']);
  // With the text "fetch failed", code UND_ERR_SOCKET and message "other side closed", the result
  // is "fetch failed (UND_ERR_SOCKET: other side closed)". When the message already contains the
  // code, the code alone is given. The inner errors are consulted only if the cause has neither.
  const detail =
    code && message && !message.toLowerCase().includes(code.toLowerCase())
      ? `${code}: ${message}`
      : (code ?? message ?? firstInnerDetail(cause['errors']));
  return detail ? `${text} (${detail})` : text;
}

/** One error for each address that was tried. */
function firstInnerDetail(errors: unknown): string | undefined {
  if (!Array.isArray(errors)) return undefined;
  return errors
    .filter(isRecord)
    .map((inner) => textOf(inner['code']) ?? textOf(inner['message']))
    .find(Boolean);
}
