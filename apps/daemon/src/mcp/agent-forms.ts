import { sep } from 'node:path';
import type { AcpMcpServer } from '../runtimes/sessions/acp/mcp-servers.ts';
import type { McpServerEntry } from './server-entry.ts';

export interface ClaudeMcpJson {
  mcpServers: Record<string, object>;
}

/** The servers as Claude Code's `.mcp.json` holds them. `tokens`: server id to access token. */
export function buildClaudeMcpJson(
  servers: readonly McpServerEntry[],
  tokens: ReadonlyMap<string, string> = new Map(),
): ClaudeMcpJson {
  const entries = servers.map((server) => {
    if (server.transport === 'stdio') {
      const { id, command, args, env } = server;
      return [id, { command, ...(args && { args }), ...(env && { env }) }] as const;
    }
    const { id, transport: type, url } = server;
    const headers = mergeAuthHeader(server.headers, tokens.get(id));
    return [id, { type, url, ...(headers && { headers }) }] as const;
  });
  return { mcpServers: Object.fromEntries(entries) };
}

/** The user's own authorisation wins over the token. */
export function mergeAuthHeader(
  headers: Readonly<Record<string, string>> = {},
  token?: string,
): Record<string, string> | undefined {
  const isAuthorization = (name: string) => name.toLowerCase() === 'authorization';
  const kept = Object.entries(headers).filter(
    ([name, value]) => !isAuthorization(name) || value.trim() !== '',
  );
  if (token && !kept.some(([name]) => isAuthorization(name))) {
    kept.push(['Authorization', `Bearer ${token}`]);
  }
  return kept.length > 0 ? Object.fromEntries(kept) : undefined;
}

/** The servers that an ACP agent can start itself; it takes no others. */
export function buildAcpMcpServers(servers: readonly McpServerEntry[]): AcpMcpServer[] {
  return servers
    .filter((server) => server.transport === 'stdio')
    .map(({ id, command, args = [], env = {} }) => ({
      type: 'stdio',
      name: id,
      command,
      args,
      env: Object.entries(env).map(([name, value]) => ({ name, value })),
    }));
}

/** Whether a run works in a folder that is the daemon's own, not one that the user linked. */
export function isManagedProjectCwd(cwd: string, projectsDir: string): boolean {
  return cwd.startsWith(projectsDir + sep);
}
