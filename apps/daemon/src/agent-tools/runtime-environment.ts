import type { ToolTokenGrant } from './tokens.ts';

type Environment = Record<string, string | undefined>;

/** The base environment with what an agent needs to call the daemon. */
export function createAgentRuntimeEnv(
  base: Environment,
  daemonUrl: string,
  grant?: Pick<ToolTokenGrant, 'token'>,
  nodeBin: string = process.execPath,
): Environment {
  // A token in the daemon's own environment belongs to another run.
  const { VX_TOOL_TOKEN: _inherited, ...env } = base;
  return {
    ...env,
    VX_DAEMON_URL: daemonUrl,
    VX_NODE_BIN: nodeBin,
    ...(grant?.token && { VX_TOOL_TOKEN: grant.token }),
  };
}

/** The section of the prompt that tells an agent how to call the daemon. */
export function createAgentRuntimeToolPrompt(
  daemonUrl: string,
  grant?: Pick<ToolTokenGrant, 'token'>,
): string {
  return [
    '## Runtime tool environment',
    '',
    `- The daemon listens on \`${daemonUrl}\`, also available as \`VX_DAEMON_URL\`.`,
    '- `VX_NODE_BIN` is the absolute path of the Node runtime that started the daemon. Packaged desktop installs provide it even when the user has no `node` on PATH.',
    '- `VX_BIN` is the absolute path of the Vantrel command-line script. On POSIX shells run the wrappers as `"$VX_NODE_BIN" "$VX_BIN" tools ...`. Do not call the bare command name `vx`: on Unix-like systems it may resolve to an unrelated system command.',
    '- In PowerShell use `& $env:VX_NODE_BIN $env:VX_BIN tools ...`; in cmd.exe use `"%VX_NODE_BIN%" "%VX_BIN%" tools ...`.',
    grant?.token
      ? '- `VX_TOOL_TOKEN` is available in the environment for this run. Use it only through the project wrapper commands; never print, persist or override it.'
      : '- `VX_TOOL_TOKEN` is not available for this run, so the `/api/tools/*` wrapper commands may be unavailable.',
    '- Prefer the project wrapper commands through `VX_NODE_BIN` and `VX_BIN` over raw HTTP; they read these environment values by themselves.',
  ].join('\n');
}
