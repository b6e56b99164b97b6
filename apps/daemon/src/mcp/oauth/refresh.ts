import { type RefreshableToken, refreshAccessToken } from './token-request.ts';
import { changeToken, getToken, isTokenExpired, type McpTokenRecord } from './token-store.ts';

const underWay = new Map<string, Promise<McpTokenRecord | undefined>>();

/**
 * Gives a server's token, renewed when it has expired; nothing when it can't be. Callers at the
 * same time share one request: many servers take a refresh token only once.
 */
export function refreshAndPersistToken(
  dataDir: string,
  serverId: string,
): Promise<McpTokenRecord | undefined> {
  const key = JSON.stringify([dataDir, serverId]);
  const running = underWay.get(key) ?? renew(dataDir, serverId).finally(() => underWay.delete(key));
  underWay.set(key, running);
  return running;
}

async function renew(dataDir: string, serverId: string): Promise<McpTokenRecord | undefined> {
  // An earlier refresh may have ended since the caller looked.
  const record = await getToken(dataDir, serverId);
  if (!record || !isTokenExpired(record)) return record;
  if (!isRefreshable(record)) return undefined;
  const renewed = await refreshAccessToken(dataDir, record);
  // The user may have disconnected the server or signed in anew meanwhile.
  return changeToken(dataDir, serverId, (stored) =>
    stored?.refreshToken === record.refreshToken ? renewed : stored,
  );
}

const isRefreshable = (record: McpTokenRecord): record is RefreshableToken =>
  Boolean(record.refreshToken && record.tokenEndpoint && record.clientId);
