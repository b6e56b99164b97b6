import { handOverMcpServers } from '../../mcp/run-servers.ts';
import { agentCliEnvForAgent, readAppConfig } from '../../settings/app-config.ts';
import { type LaunchPlan, planLaunch, type Turn } from './agent/launch-plan.ts';
import type { Refused } from './failure.ts';
import { composePrompt } from './prompt.ts';
import type { ChatRunServices } from './services.ts';
import { uploadedImages } from './workspace.ts';

/** Gathers what the agent is to know, puts it into words and settles how the agent is started. */
export async function planTurn(
  services: ChatRunServices,
  turn: Turn,
): Promise<LaunchPlan | Refused> {
  const { daemon, paths } = services;
  const { def, request, workspace } = turn;
  const images = uploadedImages(request.imagePaths, paths.UPLOAD_DIR);
  const configured = await configuredEnv(paths.RUNTIME_DATA_DIR, def.id);
  const mcp = await handOverMcpServers(paths, def, workspace.cwd);
  const facts = { ...turn, images, configured };
  return planLaunch({
    ...facts,
    ...(await composePrompt(services, { ...facts, connectedMcp: mcp.connected })),
    mcpServers: mcp.sessionServers,
    daemonUrl: daemon.daemonUrl,
    paths,
  });
}

async function configuredEnv(dataDir: string, agentId: string): Promise<Record<string, string>> {
  // Unreadable settings leave the agent with its own configuration.
  const { agentCliEnv } = await readAppConfig(dataDir).catch(() => ({ agentCliEnv: undefined }));
  return agentCliEnvForAgent(agentCliEnv, agentId);
}
