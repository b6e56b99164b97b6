import type { ToolTokenGrant } from '../../../agent-tools/tokens.ts';
import { type AgentLaunch, resolveAgentLaunch } from '../../../runtimes/launch/agent-launch.ts';
import {
  checkPromptArgvBudget,
  checkWindowsCmdShimCommandLineBudget,
  checkWindowsDirectExeCommandLineBudget,
  type PromptBudgetError,
  withSystemPromptBudget,
} from '../../../runtimes/launch/budgets.ts';
import { chooseModel, chooseReasoning } from '../../../runtimes/model-cache.ts';
import type { AcpMcpServer } from '../../../runtimes/sessions/acp/mcp-servers.ts';
import type { AgentDef, ProcessEnv } from '../../../runtimes/types.ts';
import type { DaemonPaths } from '../../../startup/folders.ts';
import type { ChatRequest } from '../chat-request.ts';
import { type Refused, refuse } from '../failure.ts';
import type { Workspace } from '../workspace.ts';
import { agentEnvironment } from './environment.ts';

export interface LaunchPlan {
  def: AgentDef;
  prompt: string;
  /** What the user knows the agent's program by. */
  bin: string;
  /** What is started. */
  launchPath: string;
  args: readonly string[];
  env: ProcessEnv;
  /** The project's folder, else the daemon's. */
  cwd: string;
  projectFolder: string | undefined;
  projectId: string | undefined;
  model: string | null;
  reasoning: string | null;
  images: readonly string[];
  /** For an agent that takes its MCP servers with its session. */
  mcpServers: readonly AcpMcpServer[];
}

export interface Turn {
  def: AgentDef;
  request: ChatRequest;
  workspace: Workspace;
  grant: ToolTokenGrant | undefined;
}

export interface LaunchFacts extends Turn {
  prompt: string;
  images: readonly string[];
  /** Outside the agent's own folder. */
  readableFolders: readonly string[];
  mcpServers: readonly AcpMcpServer[];
  /** The user's variables for this agent. */
  configured: Readonly<Record<string, string>>;
  daemonUrl: string;
  paths: DaemonPaths;
}

/** Settles what will be started, or why nothing can be. */
export function planLaunch(facts: LaunchFacts): LaunchPlan | Refused {
  const { def, request, workspace, prompt, images, configured, paths } = facts;
  const budget = checkPromptArgvBudget(withSystemPromptBudget(def), prompt);
  if (budget) return tooLarge(budget);

  const launch = resolveAgentLaunch(def, configured);
  const cwd = workspace.cwd ?? paths.PROJECT_ROOT;
  const model = chooseModel(def, request.model);
  const reasoning = chooseReasoning(def, request.reasoning);
  const args = def.buildArgs(
    prompt,
    images,
    facts.readableFolders,
    { model, reasoning },
    { cwd, configured },
  );
  const lineBudget =
    checkWindowsCmdShimCommandLineBudget(def, launch.launchPath, args) ??
    checkWindowsDirectExeCommandLineBudget(def, launch.launchPath, args);
  if (lineBudget) return tooLarge(lineBudget);

  const { selectedPath: bin, launchPath } = launch;
  if (!bin || !launchPath) return notInstalled(def);
  return {
    def,
    prompt,
    bin,
    launchPath,
    args,
    env: environmentFor(facts, launch),
    cwd,
    projectFolder: workspace.cwd,
    projectId: request.projectId,
    model,
    reasoning,
    images,
    mcpServers: facts.mcpServers,
  };
}

function environmentFor(facts: LaunchFacts, launch: AgentLaunch): ProcessEnv {
  const { def, grant, configured, daemonUrl, paths, request, workspace } = facts;
  return agentEnvironment({
    base: process.env,
    daemonUrl,
    nodeBin: paths.VX_NODE_BIN,
    cliPath: paths.VX_BIN,
    grant,
    def,
    configured,
    launch,
    projectId: request.projectId,
    cwd: workspace.cwd,
  });
}

const tooLarge = ({ code, message }: PromptBudgetError) => refuse(code, message, false);

const notInstalled = ({ name, bin }: AgentDef) =>
  refuse(
    'AGENT_UNAVAILABLE',
    `Agent "${name}" (\`${bin}\`) is not installed or not on PATH. Install it and refresh the agent list (GET /api/agents) before retrying.`,
    true,
  );
