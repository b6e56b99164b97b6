import { createAgentRuntimeEnv } from '../../../agent-tools/runtime-environment.ts';
import type { ToolTokenGrant } from '../../../agent-tools/tokens.ts';
import { type AgentLaunch, applyAgentLaunchEnv } from '../../../runtimes/launch/agent-launch.ts';
import { spawnEnvForAgent } from '../../../runtimes/launch/environment.ts';
import type { AgentDef, ProcessEnv } from '../../../runtimes/types.ts';

export interface AgentEnvironmentParts {
  /** The daemon's own environment. */
  base: ProcessEnv;
  daemonUrl: string;
  nodeBin: string;
  cliPath: string;
  grant: ToolTokenGrant | undefined;
  def: AgentDef;
  /** The user's variables for this agent. */
  configured: Readonly<Record<string, string>>;
  launch: AgentLaunch;
  projectId: string | undefined;
  cwd: string | undefined;
}

/** Later layers win: the user may change what the agent gets, but not how it finds the daemon. */
export function agentEnvironment(parts: AgentEnvironmentParts): ProcessEnv {
  const { daemonUrl, nodeBin, cliPath, def, projectId, cwd } = parts;
  const hasFolder = Boolean(projectId && cwd);
  const runtime = createAgentRuntimeEnv(parts.base, daemonUrl, parts.grant, nodeBin);
  const env: ProcessEnv = {
    ...spawnEnvForAgent(def.id, { ...runtime, ...def.env }, parts.configured),
    VX_BIN: cliPath,
    VX_NODE_BIN: nodeBin,
    VX_DAEMON_URL: daemonUrl,
    // Undefined hides what a daemon that was itself started by an agent has inherited.
    VX_PROJECT_ID: hasFolder ? projectId : undefined,
    VX_PROJECT_DIR: hasFolder ? cwd : undefined,
  };
  return applyAgentLaunchEnv(env, parts.launch);
}
