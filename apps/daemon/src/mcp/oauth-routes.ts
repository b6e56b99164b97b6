/*
 * Signs the user in to remote MCP servers through the browser. The start route looks the server
 * up, begins the sign-in and parks the pending half of it in `mcp.pendingAuth` under its `state`
 * value. The callback takes that half out again by the same value, trades the code for a token and
 * stores the token under the server's id. Status and disconnect then read or clear what is stored
 * there. The callback answers with an HTML page, because the user's browser lands on it.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { textOf, trimmed } from '@vantrel/platform/records';
import type { Request, RequestHandler, Response, Router } from 'express';
import type { RouteContext } from '../context.ts';
import { sendTextError } from '../http/responses.ts';
import { type OAuthResult, renderOAuthResultPage } from './oauth/result-page.ts';
import { beginAuth } from './oauth/sign-in.ts';
import { exchangeCodeForToken } from './oauth/token-request.ts';
import { clearToken, getToken, isIssuedFor, setToken } from './oauth/token-store.ts';
import { readMcpConfig } from './server-list.ts';

export type McpContext = Pick<RouteContext, 'http' | 'paths' | 'mcp'>;

/** `ownPages` stands before all but the callback: that one comes from the authorisation server. */
export function registerOAuthRoutes(
  app: Router,
  { paths, mcp }: McpContext,
  ownPages: RequestHandler,
): void {
  const dataDir = paths.RUNTIME_DATA_DIR;

  app.post('/api/mcp/oauth/start', ownPages, async (request, response) => {
    const serverId = trimmed(request.body?.serverId);
    if (!serverId) return sendTextError(response, 400, 'serverId is required');
    try {
      const entry = await serverOf(dataDir, serverId);
      if (!entry) return sendTextError(response, 404, `unknown serverId ${serverId}`);
      if (entry.transport === 'stdio') {
        return sendTextError(response, 400, 'OAuth flow only applies to http/sse transports');
      }
      // The client cache in `clients.ts` matches on this exact string, so reaching the daemon by
      // another host or port counts as a different client.
      const redirectUri = `${publicBaseUrl(request)}/api/mcp/oauth/callback`;
      // Hosted servers often have a key in the path or the query.
      const { origin } = new URL(entry.url);
      console.info(`[mcp-oauth] start serverId=${serverId} url=${origin} redirect=${redirectUri}`);
      const signIn = await beginAuth(dataDir, { serverId, serverUrl: entry.url, redirectUri });
      const { authorizeUrl, state, pending } = signIn;
      // This comes before the answer, so that the callback finds the entry however quickly the
      // browser gets there.
      mcp.pendingAuth.put(state, pending);
      console.info(
        `[mcp-oauth] start ok serverId=${serverId} authServer=${pending.authServerIssuer} clientId=${pending.clientId}`,
      );
      response.json({ authorizeUrl, state, redirectUri });
    } catch (error) {
      const message = failureMessage(error);
      console.warn(`[mcp-oauth] start failed serverId=${serverId}:`, message);
      sendTextError(response, 502, message);
    }
  });

  app.get('/api/mcp/oauth/callback', async ({ query }, response) => {
    // A refusal usually brings no code, so it is looked at first; otherwise the user would read of
    // a missing code instead of the provider's reason.
    const refused = textOf(query['error']);
    if (refused) return sendFailure(response, 400, `Auth provider returned error: ${refused}`);
    const code = textOf(query['code']);
    const state = textOf(query['state']);
    if (!code || !state) {
      return sendFailure(
        response,
        400,
        'Missing code or state — open Settings → External MCP servers and click Connect again.',
      );
    }
    // Taking the entry out makes a `state` good for one callback. It is gone even if the exchange
    // below fails, so the user then has to click Connect again.
    const pending = mcp.pendingAuth.consume(state);
    if (!pending) {
      return sendFailure(response, 400, 'Auth state expired or already used. Click Connect again.');
    }
    try {
      const { serverId } = pending;
      // The server id comes from the pending entry, not from the query. A failed exchange throws
      // before `setToken` runs, so nothing is stored.
      await setToken(dataDir, serverId, await exchangeCodeForToken(dataDir, pending, code));
      sendPage(response, 200, { ok: true, serverId });
    } catch (error) {
      const message = failureMessage(error);
      console.warn('[mcp-oauth] callback failed:', message);
      sendFailure(response, 502, message);
    }
  });

  app.get('/api/mcp/oauth/status', ownPages, async ({ query }, response) => {
    const serverId = trimmed(query['serverId']);
    if (!serverId) return sendTextError(response, 400, 'serverId is required');
    try {
      const token = await getToken(dataDir, serverId);
      const entry = await serverOf(dataDir, serverId);
      // The same id may meanwhile point to another URL, and a token issued for the old one doesn't
      // count. If the id has left the list, this comparison is skipped and the stored token
      // decides.
      const isOfOther = token && entry && 'url' in entry && !isIssuedFor(token, entry.url);
      if (!token || isOfOther) return void response.json({ connected: false });
      const { expiresAt = null, scope = null, savedAt } = token;
      response.json({ connected: true, expiresAt, scope, savedAt });
    } catch (error) {
      sendTextError(response, 500, failureMessage(error));
    }
  });

  app.post('/api/mcp/oauth/disconnect', ownPages, async (request, response) => {
    const serverId = trimmed(request.body?.serverId);
    if (!serverId) return sendTextError(response, 400, 'serverId is required');
    try {
      await clearToken(dataDir, serverId);
      response.json({ ok: true });
    } catch (error) {
      sendTextError(response, 500, failureMessage(error));
    }
  });
}

const serverOf = async (dataDir: string, serverId: string) =>
  (await readMcpConfig(dataDir)).servers.find(({ id }) => id === serverId);

/** Where the user's browser reaches this daemon. */
function publicBaseUrl(request: Request, env = process.env): string {
  // Trailing slashes go, because the callback path brings its own. A value that is unset or has no
  // http or https scheme is passed over for the protocol and Host header of the request.
  const configured = env['VX_PUBLIC_BASE_URL'] ?? '';
  return /^https?:\/\//i.test(configured)
    ? configured.replace(/\/+$/, '')
    : `${request.protocol}://${request.headers.host}`;
}

const sendPage = (response: Response, status: number, result: OAuthResult) =>
  void response.status(status).type('html').send(renderOAuthResultPage(result));

const sendFailure = (response: Response, status: number, message: string) =>
  sendPage(response, status, { ok: false, message });
