/*
 * Gives a starting agent the user's enabled MCP servers in the form it takes. For Claude in a
 * managed project it gathers OAuth tokens, renewing expired ones, and writes them with the servers
 * into .mcp.json; agents that speak ACP get a list for their session instead. A failed read,
 * refresh or write turns into a warning and a smaller or empty result, so that the run can go on.
 */
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import type { ConnectedMcpServer } from '@vantrel/contracts/prompts/external-mcp';
import { failureMessage } from '@vantrel/platform/failure-text';
import { writeJsonAtomically } from '@vantrel/platform/files';
import type { AcpMcpServer } from '../runtimes/sessions/acp/mcp-servers.ts';
import type { AgentDef } from '../runtimes/types.ts';
import type { DaemonPaths } from '../startup/folders.ts';
import { buildAcpMcpServers, buildClaudeMcpJson, isManagedProjectCwd } from './agent-forms.ts';
import { refreshAndPersistToken } from './oauth/refresh.ts';
import {
  isIssuedFor,
  isTokenExpired,
  type McpTokenRecord,
  readAllTokens,
} from './oauth/token-store.ts';
import type { McpServerEntry, RemoteMcpServer } from './server-entry.ts';
import { readMcpConfig } from './server-list.ts';

export interface HandedServers {
  /** Go to the agent with its session. */
  sessionServers: AcpMcpServer[];
  /** Remote servers that the agent can call without signing in. */
  connected: ConnectedMcpServer[];
}

/**
 * Hands the user's servers to an agent that is about to start: Claude Code finds them in its
 * project's `.mcp.json`. What fails is logged only.
 */
export async function handOverMcpServers(
  { RUNTIME_DATA_DIR, PROJECTS_DIR }: Pick<DaemonPaths, 'RUNTIME_DATA_DIR' | 'PROJECTS_DIR'>,
  def: Pick<AgentDef, 'id' | 'streamFormat'>,
  cwd: string | undefined,
): Promise<HandedServers> {
  const servers = await enabledServers(RUNTIME_DATA_DIR);
  const handed: HandedServers = { sessionServers: [], connected: [] };
  // Only a managed project gets the file, as it is replaced or removed without a look at what it
  // held. An agent that fits neither branch gets two empty lists.
  if (def.id === 'claude' && cwd && isManagedProjectCwd(cwd, PROJECTS_DIR)) {
    handed.connected = await handToClaude(RUNTIME_DATA_DIR, cwd, servers);
  } else if (def.streamFormat === 'acp-json-rpc') {
    handed.sessionServers = buildAcpMcpServers(servers);
  }
  return handed;
}

/**
 * A failed read counts as an empty list, which for Claude leads to the removal of .mcp.json.
 */
async function enabledServers(dataDir: string): Promise<McpServerEntry[]> {
  try {
    return (await readMcpConfig(dataDir)).servers.filter((server) => server.enabled);
  } catch (error) {
    console.warn('[mcp-config] read failed:', failureMessage(error));
    return [];
  }
}

/** Gives the servers that the agent got a token for. */
async function handToClaude(
  dataDir: string,
  cwd: string,
  servers: readonly McpServerEntry[],
): Promise<ConnectedMcpServer[]> {
  const file = join(cwd, '.mcp.json');
  // The file of an earlier run would go on offering servers that are now disabled or deleted. With
  // force, an absent file is no error.
  if (servers.length === 0) {
    await rm(file, { force: true }).catch((error: unknown) =>
      console.warn('[mcp-config] failed to remove stale .mcp.json:', failureMessage(error)),
    );
    return [];
  }
  const remote = servers.filter((server) => server.transport !== 'stdio');
  // Has to be finished before the write, since the tokens go into the file.
  const tokens = await oauthTokensForSpawn(dataDir, remote);
  try {
    // It holds keys and tokens.
    const options = { mode: 0o600, finalNewline: false };
    await writeJsonAtomically(file, buildClaudeMcpJson(servers, tokens), options);
  } catch (error) {
    console.warn('[mcp-config] failed to write project .mcp.json:', failureMessage(error));
    // Without the new file the agent can't be relied on to have these servers, so none is reported
    // as connected.
    return [];
  }
  // A remote server without a live token still stands in the file, but isn't named as connected.
  return remote.filter(({ id }) => tokens.has(id)).map(({ id, label }) => ({ id, label }));
}

/** Server id to access token. Expired tokens are renewed all at once: the run waits for them. */
async function oauthTokensForSpawn(
  dataDir: string,
  servers: readonly RemoteMcpServer[],
): Promise<Map<string, string>> {
  const tokens = new Map<string, string>();
  try {
    const records = await readAllTokens(dataDir);
    const take = async (server: RemoteMcpServer) => {
      const record = records.get(server.id);
      const token = record && (await liveToken(dataDir, server, record));
      if (token) tokens.set(server.id, token);
    };
    // liveToken catches a failed refresh itself, so one server can't make the whole wait reject.
    // Three renewals of 1, 2 and 4 seconds take about 4, not 7.
    await Promise.all(servers.map(take));
  } catch (error) {
    console.warn('[mcp-tokens] read failed:', failureMessage(error));
  }
  return tokens;
}

async function liveToken(
  dataDir: string,
  { id, url }: RemoteMcpServer,
  record: McpTokenRecord,
): Promise<string | undefined> {
  // Comes before the expiry check, so a token issued for another origin is neither handed out nor
  // refreshed.
  if (isIssuedFor(record, url)) {
    if (!isTokenExpired(record)) return record.accessToken;
    // The catch yields undefined, so a failed request ends the same way as a token that can't be
    // renewed.
    const renewed = await refreshAndPersistToken(dataDir, id).catch((error: unknown) => {
      console.warn('[mcp-oauth] refresh failed for', id, failureMessage(error));
    });
    // Checked again because the refresh reads the store afresh and may return a token that another
    // sign-in has put there meanwhile.
    if (renewed && isIssuedFor(renewed, url)) return renewed.accessToken;
  }
  // Also reached by a token for another origin, whether it has expired or not.
  console.warn('[mcp-oauth] skipping expired token for', id, '— reconnect required');
  return undefined;
}
