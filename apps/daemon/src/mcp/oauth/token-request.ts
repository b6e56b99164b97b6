/*
 * Asks a token endpoint for tokens, either with a sign-in's code or with a refresh token. Both
 * ways hand their form fields to requestToken, which posts them, throws on a refusal and has
 * issuedToken turn a good answer into a record. The record takes over the client and endpoint from
 * the input, so that a later refresh finds them there. Saving it is left to the caller.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { type FetchedResponse, fetchWithin } from '@vantrel/platform/fetch-within';
import { isRecord, textOf } from '@vantrel/platform/records';
import { forgetClient, refusalText } from './clients.ts';
import { REQUEST_LIMITS } from './metadata.ts';
import type { McpPendingAuth } from './pending-auth.ts';
import type { McpTokenRecord, TokenBinding } from './token-store.ts';

/** Turns the code that the browser brought back into the server's token. */
export function exchangeCodeForToken(
  dataDir: string,
  pending: McpPendingAuth,
  code: string,
): Promise<McpTokenRecord> {
  return requestToken(dataDir, pending, {
    grant_type: 'authorization_code',
    code,
    redirect_uri: pending.redirectUri,
    client_id: pending.clientId,
    code_verifier: pending.codeVerifier,
    resource: pending.resourceUrl,
  });
}

/**
 * The three fields that a refresh can't do without; isRefreshable checks them before a record is
 * passed as this type.
 */
export type RefreshableToken = McpTokenRecord & {
  refreshToken: string;
  tokenEndpoint: string;
  clientId: string;
};

/** A server that names no new refresh token or scope goes on with the old one. */
export async function refreshAccessToken(
  dataDir: string,
  record: RefreshableToken,
): Promise<McpTokenRecord> {
  const renewed = await requestToken(dataDir, record, {
    grant_type: 'refresh_token',
    refresh_token: record.refreshToken,
    client_id: record.clientId,
    scope: record.scope,
    resource: record.resourceUrl,
  });
  // An answer without a refresh token has undefined in that field, and storing it so would make
  // this the last refresh possible.
  return { ...renewed, refreshToken: renewed.refreshToken ?? record.refreshToken };
}

async function requestToken(
  dataDir: string,
  client: TokenBinding & { tokenEndpoint: string; clientId: string },
  fields: Record<string, string | undefined>,
): Promise<McpTokenRecord> {
  // URLSearchParams would send a missing scope as the text "undefined", so fields without a value
  // go first.
  const form = Object.entries(fields).filter((field): field is [string, string] => !!field[1]);
  // A client without a secret sends no authorization header and is named by the client_id in the
  // form alone; this string then goes unused.
  const credentials = Buffer.from(`${client.clientId}:${client.clientSecret}`).toString('base64');
  const answer = await fetchWithin(
    client.tokenEndpoint,
    {
      method: 'POST',
      headers: {
        'content-type': 'application/x-www-form-urlencoded',
        accept: 'application/json',
        ...(client.clientSecret && { authorization: `Basic ${credentials}` }),
      },
      body: new URLSearchParams(form).toString(),
    },
    REQUEST_LIMITS,
  );
  if (!answer.ok) {
    // Only invalid_client speaks against the registration itself. Other refusals, such as
    // invalid_grant for a spent code, leave the stored client alone.
    if (errorCodeOf(answer) === 'invalid_client') await forget(dataDir, client);
    throw new Error(refusalText('token endpoint rejected request', answer));
  }
  return issuedToken(answer.json(), client);
}

function issuedToken(answer: unknown, binding: TokenBinding): McpTokenRecord {
  // False for an answer that is no record, so the one check below covers both a wrong shape and a
  // missing token.
  const accessToken = isRecord(answer) && textOf(answer['access_token']);
  if (!accessToken) throw new Error('token endpoint response missing access_token');
  const now = Date.now();
  // Seconds from now, stored as a point in time: 3600 gives now + 3,600,000 ms. Anything but a
  // number leaves expiresAt undefined, which isTokenExpired takes as never expiring.
  const lifetime = answer['expires_in'];
  const { tokenEndpoint, clientId, clientSecret, authServerIssuer } = binding;
  return {
    accessToken,
    refreshToken: textOf(answer['refresh_token']),
    tokenType: textOf(answer['token_type']) ?? 'Bearer',
    scope: textOf(answer['scope']) ?? binding.scope,
    expiresAt: typeof lifetime === 'number' ? now + lifetime * 1000 : undefined,
    savedAt: now,
    tokenEndpoint,
    clientId,
    clientSecret,
    authServerIssuer,
    redirectUri: binding.redirectUri,
    resourceUrl: binding.resourceUrl,
    serverUrl: binding.serverUrl,
  };
}

/**
 * Must not throw: a refusal may have a body that is no JSON, and a parse error here would hide the
 * refusal that requestToken is about to report.
 */
function errorCodeOf(answer: FetchedResponse): unknown {
  try {
    const body = answer.json();
    return isRecord(body) ? body['error'] : undefined;
  } catch {
    return undefined;
  }
}

/** The refusal is what the caller has to hear of, whatever becomes of the cache. */
async function forget(dataDir: string, client: TokenBinding): Promise<void> {
  await forgetClient(dataDir, client).catch((error: unknown) =>
    console.warn('[mcp-oauth] could not drop the refused client:', failureMessage(error)),
  );
}
