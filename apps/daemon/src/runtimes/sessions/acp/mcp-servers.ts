import type { AgentDef } from '../../types.ts';

/** An MCP server that an ACP agent starts for its session. */
export interface AcpMcpServer {
  /** "stdio" when absent. */
  type?: string;
  name?: string;
  command?: string;
  args?: readonly string[];
  env?: readonly { name: string; value: string }[];
}

export function buildAcpSessionNewParams(
  cwd: string,
  mcpServers: readonly AcpMcpServer[] = [],
): Record<string, unknown> {
  return {
    cwd,
    mcpServers: mcpServers.map(
      ({ type = 'stdio', name = '', command = '', args = [], env = [] }) => ({
        type,
        name,
        command,
        args,
        env,
      }),
    ),
  };
}

export interface LiveArtifactsMcpOptions {
  enabled?: boolean;
  command?: string;
  argsPrefix?: readonly string[];
}

/** The daemon's own MCP server, for the agents whose support of it is mature. */
export function buildLiveArtifactsMcpServersForAgent(
  def: Pick<AgentDef, 'mcpDiscovery'>,
  { enabled = true, command = 'vx', argsPrefix = [] }: LiveArtifactsMcpOptions = {},
): AcpMcpServer[] {
  if (!enabled || def.mcpDiscovery !== 'mature-acp') return [];
  return [
    {
      name: 'vantrel-live-artifacts',
      command,
      args: [...argsPrefix, 'mcp', 'live-artifacts'],
      env: [],
    },
  ];
}
