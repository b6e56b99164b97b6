/*
 * Registers the connection tests and one streaming chat route for each protocol. A chat is
 * checked, translated into the provider's request and then handed to relayChat, which writes the
 * reply to the client. Every refusal with an HTTP status has to happen before the event stream is
 * opened.
 */
import { validateBaseUrl } from '@vantrel/contracts/base-url';
import { ENDPOINTS } from '@vantrel/platform/endpoints';
import type { Request, Response, Router } from 'express';
import type { RouteContext } from '../context.ts';
import type { ProviderProtocol } from './protocols.ts';
import { readProxyChat, rejectProxyPluginContext } from './proxy/chat-request.ts';
import { relayChat } from './proxy/relay.ts';
import { upstreamRequest } from './proxy/upstream-request.ts';
import { registerConnectionTestRoutes } from './test-routes.ts';

type ChatContext = Pick<RouteContext, 'agents' | 'http'>;

/** What reaches a model provider without a coding agent: its tests, its models, a plain chat. */
export function registerChatRoutes(app: Router, context: ChatContext): void {
  registerConnectionTestRoutes(app, context);
  const relay = (protocol: ProviderProtocol, defaultBaseUrl?: string) =>
    app.post(`/api/proxy/${protocol}/stream`, (request, response) =>
      proxyChat(context, protocol, defaultBaseUrl, request, response),
    );
  relay('anthropic');
  relay('openai');
  relay('azure');
  relay('google', ENDPOINTS.geminiApi);
  relay('ollama', ENDPOINTS.ollamaCloud);
}

async function proxyChat(
  { http }: ChatContext,
  protocol: ProviderProtocol,
  defaultBaseUrl: string | undefined,
  { body, method }: Request,
  response: Response,
): Promise<void> {
  // Comes first, so that a plugin run gets this answer even when its other fields are missing.
  if (rejectProxyPluginContext(body)) {
    http.sendApiError(
      response,
      409,
      'PLUGIN_REQUIRES_DAEMON',
      'Plugin runs must go through POST /api/runs so the daemon can resolve and pin the applied plugin snapshot.',
    );
    return;
  }
  const badRequest = (message: string) =>
    void http.sendApiError(response, 400, 'BAD_REQUEST', message);
  const chat = readProxyChat(body, defaultBaseUrl);
  if (!chat) {
    // Only google and ollama have a default address, so only the other routes ask for a baseUrl.
    const members = defaultBaseUrl ? 'apiKey and model' : 'baseUrl, apiKey, and model';
    return badRequest(`${members} are required`);
  }
  // Checks chat.baseUrl, the same value that upstreamRequest builds the URL from.
  const { parsed, error, forbidden } = validateBaseUrl(chat.baseUrl);
  if (forbidden) return void http.sendApiError(response, 403, 'FORBIDDEN', error);
  if (!parsed) return badRequest(error);

  const upstream = upstreamRequest(protocol, chat);
  // Logs the host name and the note only, which keeps the key and the messages out of the log.
  console.info(`[proxy:${protocol}] ${method} ${parsed.hostname} ${upstream.note}`);
  // From here on a failure can only be told as an error event, no longer by a status.
  const stream = http.createSseResponse(response);
  stream.send('start', { model: chat.model });
  await relayChat(protocol, chat.apiKey, upstream, stream);
}
