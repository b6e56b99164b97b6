/*
 * Prepares an OAuth authorization-code sign-in with PKCE. It finds the authorization server, gets
 * a client for the redirect URI, then draws fresh random values and returns the address to open
 * along with the record that exchangeCodeForToken later needs. The code verifier goes only into
 * that record; the address carries just its hash.
 */
import { createHash, randomBytes } from 'node:crypto';
import { sameOrigin, webUrl } from '../../http/origins.ts';
import { getOrRegisterClient } from './clients.ts';
import { discoverAuthServer, discoverProtectedResource } from './metadata.ts';
import type { McpPendingAuth } from './pending-auth.ts';

export interface SignInRequest {
  serverId: string;
  serverUrl: string;
  redirectUri: string;
}

export interface SignIn {
  /** Where the user signs in. */
  authorizeUrl: string;
  /** Comes back with the browser. */
  state: string;
  pending: McpPendingAuth;
}

/** Finds out who authorises the use of an MCP server, and prepares the user's sign-in there. */
export async function beginAuth(
  dataDir: string,
  { serverId, serverUrl, redirectUri }: SignInRequest,
): Promise<SignIn> {
  const protection = await discoverProtectedResource(serverUrl);
  // With no authorization server named by the resource, the MCP server's own origin is tried,
  // without its path.
  const issuer = protection?.authServer ?? webUrl(serverUrl)?.origin ?? serverUrl;
  const authServer = await discoverAuthServer(issuer);
  if (!authServer) throw new Error(`could not discover OAuth metadata for ${issuer}`);
  const client = await getOrRegisterClient(dataDir, authServer, redirectUri);

  // 64 random bytes make 86 base64url characters, within the 43 to 128 that PKCE allows.
  const codeVerifier = randomBytes(64).toString('base64url');
  const state = randomBytes(32).toString('base64url');
  // The resource's scopes win over the authorization server's; when neither names any, withQuery
  // leaves the parameter out.
  const scope = protection?.scope ?? authServer.scope;
  const { resource } = protection ?? {};
  // A server that names another service would be handed the token for that one.
  const resourceUrl = resource && sameOrigin(resource, serverUrl) ? resource : serverUrl;
  return {
    authorizeUrl: withQuery(authServer.authorizationEndpoint, {
      response_type: 'code',
      client_id: client.clientId,
      redirect_uri: redirectUri,
      state,
      code_challenge: createHash('sha256').update(codeVerifier).digest('base64url'),
      code_challenge_method: 'S256',
      scope,
      resource: resourceUrl,
    }),
    state,
    pending: {
      serverId,
      serverUrl,
      authServerIssuer: authServer.issuer,
      tokenEndpoint: authServer.tokenEndpoint,
      clientId: client.clientId,
      clientSecret: client.clientSecret,
      redirectUri,
      codeVerifier,
      resourceUrl,
      scope,
      createdAt: Date.now(),
    },
  };
}

/**
 * Keeps a query that the endpoint already has, but replaces a parameter of the same name.
 * Undefined and empty values are skipped: ?a=1 with state x and no scope becomes ?a=1&state=x.
 */
function withQuery(endpoint: string, parameters: Record<string, string | undefined>): string {
  const url = new URL(endpoint);
  for (const [name, value] of Object.entries(parameters)) {
    if (value) url.searchParams.set(name, value);
  }
  return url.href;
}
