import { existsSync } from 'node:fs';

/** How an outside MCP client starts this daemon's own MCP server. */
export interface McpInstallPayload {
  command: string;
  args: string[];
  env: Record<string, string>;
  daemonUrl: string;
  platform: NodeJS.Platform;
  cliExists: boolean;
  nodeExists: boolean;
  /** What to do when one of the two files is missing. */
  buildHint: string | null;
}

export interface InstallFacts {
  nodeBin: string;
  cliPath: string;
  dataDir: string;
  port: number;
  env?: NodeJS.ProcessEnv;
  platform?: NodeJS.Platform;
}

/** Set by the desktop shell when its own program runs a script. */
const RUN_AS_NODE = 'ELECTRON_RUN_AS_NODE';

export function buildInstallPayload({
  nodeBin,
  cliPath,
  dataDir,
  port,
  env = process.env,
  platform = process.platform,
}: InstallFacts): McpInstallPayload {
  const daemonUrl = `http://127.0.0.1:${port}`;
  const ipcPath = env['VX_SIDECAR_IPC_PATH'];
  const cliExists = existsSync(cliPath);
  const nodeExists = existsSync(nodeBin);
  const hints = [
    !cliExists &&
      `Vantrel CLI entry is missing at ${cliPath}. Rebuild the daemon or packaged app and refresh.`,
    !nodeExists &&
      `The script runtime at ${nodeBin} no longer exists. Reinstall Vantrel or Node.js, then restart the daemon.`,
  ].filter((hint) => hint !== false);
  return {
    command: nodeBin,
    // Through the IPC endpoint a client finds the daemon also after a restart on another port.
    args: [cliPath, 'mcp', ...(ipcPath ? [] : ['--daemon-url', daemonUrl])],
    env: {
      VX_DATA_DIR: dataDir,
      ...(ipcPath && { VX_SIDECAR_IPC_PATH: ipcPath }),
      ...(env[RUN_AS_NODE] === '1' && { [RUN_AS_NODE]: '1' }),
    },
    daemonUrl,
    platform,
    cliExists,
    nodeExists,
    buildHint: hints.join(' ') || null,
  };
}
