import { join } from 'node:path';
import { inTurn } from '@vantrel/platform/in-turn';
import { readPrivateJsonOrNothing, writePrivateJson } from '@vantrel/platform/private-json';
import { isRecord, recordOf, trimmed } from '@vantrel/platform/records';
import { sameOrigin } from '../../http/origins.ts';

/** What a token belongs to; a refresh goes to the same client of the same server. */
export interface TokenBinding {
  tokenEndpoint?: string | undefined;
  clientId?: string | undefined;
  clientSecret?: string | undefined;
  authServerIssuer?: string | undefined;
  redirectUri?: string | undefined;
  resourceUrl?: string | undefined;
  /** The MCP server's configured URL when the user signed in. */
  serverUrl?: string | undefined;
  /** Scopes with blanks between. */
  scope?: string | undefined;
}

export interface McpTokenRecord extends TokenBinding {
  accessToken: string;
  tokenType: string;
  refreshToken?: string | undefined;
  /** Epoch milliseconds; a token without never expires. */
  expiresAt?: number | undefined;
  savedAt: number;
}

const EXPIRY_MARGIN_MS = 30_000;

export function isTokenExpired({ expiresAt }: McpTokenRecord, now = Date.now()): boolean {
  return expiresAt !== undefined && expiresAt - EXPIRY_MARGIN_MS <= now;
}

/** An id may be given to another server later, which must not get this one's token. */
export function isIssuedFor({ serverUrl }: McpTokenRecord, url: string): boolean {
  return serverUrl === undefined || sameOrigin(serverUrl, url);
}

const tokensFile = (dataDir: string) => join(dataDir, 'mcp-tokens.json');

/** Server id to token. */
export async function readAllTokens(dataDir: string): Promise<Map<string, McpTokenRecord>> {
  const stored = await readPrivateJsonOrNothing(tokensFile(dataDir), 'mcp-tokens');
  const servers = recordOf(recordOf(stored)['servers']);
  const tokens = new Map<string, McpTokenRecord>();
  for (const [id, value] of Object.entries(servers)) {
    const record = tokenRecordOf(value);
    if (record) tokens.set(id, record);
  }
  return tokens;
}

export async function getToken(
  dataDir: string,
  serverId: string,
): Promise<McpTokenRecord | undefined> {
  return (await readAllTokens(dataDir)).get(serverId);
}

export const setToken = (dataDir: string, serverId: string, record: McpTokenRecord) =>
  changeToken(dataDir, serverId, () => record);

export const clearToken = (dataDir: string, serverId: string) =>
  changeToken(dataDir, serverId, () => undefined);

/**
 * Puts what `change` makes of a server's token in its place, or removes the token; gives what is
 * stored then. Changes of one data folder take effect one after another.
 */
export function changeToken(
  dataDir: string,
  serverId: string,
  change: (stored: McpTokenRecord | undefined) => McpTokenRecord | undefined,
): Promise<McpTokenRecord | undefined> {
  const file = tokensFile(dataDir);
  return inTurn(file, async () => {
    const tokens = await readAllTokens(dataDir);
    const stored = tokens.get(serverId);
    const next = change(stored);
    if (next === stored) return stored;
    if (next) tokens.set(serverId, next);
    else tokens.delete(serverId);
    await writePrivateJson(file, { servers: Object.fromEntries(tokens) });
    return next;
  });
}

function tokenRecordOf(value: unknown): McpTokenRecord | undefined {
  if (!isRecord(value)) return undefined;
  const text = (name: keyof McpTokenRecord) => trimmed(value[name]) || undefined;
  const time = (name: keyof McpTokenRecord) => {
    const stored = value[name];
    return typeof stored === 'number' && Number.isFinite(stored) ? stored : undefined;
  };
  const accessToken = text('accessToken');
  if (!accessToken) return undefined;
  return {
    accessToken,
    tokenType: text('tokenType') ?? 'Bearer',
    refreshToken: text('refreshToken'),
    scope: text('scope'),
    expiresAt: time('expiresAt'),
    savedAt: time('savedAt') ?? Date.now(),
    tokenEndpoint: text('tokenEndpoint'),
    clientId: text('clientId'),
    clientSecret: text('clientSecret'),
    authServerIssuer: text('authServerIssuer'),
    redirectUri: text('redirectUri'),
    resourceUrl: text('resourceUrl'),
    serverUrl: text('serverUrl'),
  };
}
