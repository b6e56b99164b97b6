/*
 * Sends a prepared chat request to the provider and relays the outcome to the client's event
 * stream. The response status picks the path: relayReply for a success, relayRefusal for the rest,
 * while anything thrown on the way becomes an INTERNAL_ERROR event. The helpers only send events;
 * relayChat alone ends the stream.
 */
import { bodyText } from '@vantrel/platform/fetch-within';
import { redactSecrets2 } from '@vantrel/platform/secret-redaction';
import type { SseWriter } from '../../http/event-stream.ts';
import { createSseErrorPayload } from '../../http/responses.ts';
import { requestFailureMessage } from '../checks/failures.ts';
import { jsonRequestHeaders } from '../headers.ts';
import type { ProviderProtocol } from '../protocols.ts';
import { relayEvents } from './relay-events.ts';
import type { UpstreamRequest } from './upstream-request.ts';

/**
 * Passes a provider's streamed reply on as `delta` events, closed by one `end` or one `error`.
 * Never rejects.
 */
export async function relayChat(
  protocol: ProviderProtocol,
  apiKey: string,
  request: UpstreamRequest,
  stream: SseWriter,
): Promise<void> {
  try {
    // With redirect set to 'error', fetch rejects instead of carrying the prompt and key headers
    // on to an address that the route has not checked.
    const response = await globalThis.fetch(request.url, {
      method: 'POST',
      headers: jsonRequestHeaders(protocol, apiKey),
      body: JSON.stringify(request.payload),
      redirect: 'error',
    });
    if (response.ok) await relayReply(protocol, response, stream);
    else await relayRefusal(protocol, apiKey, response, stream);
  } catch (error) {
    // The message goes to both the log and the client, so the key is taken out before either use.
    const message = redactSecrets2(requestFailureMessage(error), [apiKey]);
    console.error(`[proxy:${protocol}] internal error: ${message}`);
    stream.send('error', createSseErrorPayload('INTERNAL_ERROR', message));
  } finally {
    stream.end();
  }
}

async function relayReply(
  protocol: ProviderProtocol,
  response: Response,
  stream: SseWriter,
): Promise<void> {
  for await (const event of relayEvents(protocol, response.body)) {
    if (event.type === 'delta') {
      stream.send('delta', { delta: event.delta });
      continue;
    }
    // Breaking out leads to the same end event as a body that simply runs out, which is how a
    // Gemini reply finishes.
    if (event.type === 'end') break;
    const { message, details } = event;
    stream.send('error', createSseErrorPayload('UPSTREAM_UNAVAILABLE', message, { details }));
    // Returning skips the end event below and closes the generator, so no more of the body is
    // read.
    return;
  }
  stream.send('end', {});
}

async function relayRefusal(
  protocol: ProviderProtocol,
  apiKey: string,
  response: Response,
  stream: SseWriter,
): Promise<void> {
  const { status } = response;
  const details = await bodyText(response);
  console.error(
    `[proxy:${protocol}] upstream error: ${status} ${redactSecrets2(details, [apiKey])}`,
  );
  // Code and retryable are set apart: 500 and 400 both give UPSTREAM_UNAVAILABLE, but only 500 is
  // retryable.
  stream.send(
    'error',
    createSseErrorPayload(proxyErrorCode(status), `Upstream error: ${status}`, {
      details,
      retryable: status === 429 || status >= 500,
    }),
  );
}

export function proxyErrorCode(status: number): string {
  switch (status) {
    case 401:
      return 'UNAUTHORIZED';
    case 403:
      return 'FORBIDDEN';
    case 404:
      return 'NOT_FOUND';
    case 429:
      return 'RATE_LIMITED';
    default:
      return 'UPSTREAM_UNAVAILABLE';
  }
}
