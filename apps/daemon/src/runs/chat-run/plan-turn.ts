import { createAgentRuntimeToolPrompt } from '../../agent-tools/runtime-environment.ts';
import { handOverMcpServers } from '../../mcp/run-servers.ts';
import { composeMemoryBody } from '../../memory/prompt-block.ts';
import { agentCliEnvForAgent, readAppConfig } from '../../settings/app-config.ts';
import { type LaunchPlan, planLaunch, type Turn } from './agent/launch-plan.ts';
import type { Refused } from './failure.ts';
import { composePrompt } from './prompt.ts';
import type { ChatRunServices } from './services.ts';
import { projectAttachments, uploadedImages } from './workspace.ts';

/** Gathers what the agent is to know, puts it into words and settles how the agent is started. */
export async function planTurn(
  { daemon, paths }: ChatRunServices,
  turn: Turn,
): Promise<LaunchPlan | Refused> {
  const { def, request, workspace, grant } = turn;
  const images = uploadedImages(request.imagePaths, paths.UPLOAD_DIR);
  const mcp = await handOverMcpServers(paths, def, workspace.cwd);
  const prompt = composePrompt({
    runtimeTools: createAgentRuntimeToolPrompt(daemon.daemonUrl, grant),
    memory: await composeMemoryBody(paths.RUNTIME_DATA_DIR),
    connectedMcp: mcp.connected,
    clientInstructions: request.systemPrompt,
    message: request.message,
    attachments: projectAttachments(request.attachments, workspace.cwd),
    images,
    ...workspace,
  });
  return planLaunch({
    ...turn,
    prompt,
    images,
    mcpServers: mcp.sessionServers,
    configured: await configuredEnv(paths.RUNTIME_DATA_DIR, def.id),
    daemonUrl: daemon.daemonUrl,
    paths,
  });
}

async function configuredEnv(dataDir: string, agentId: string): Promise<Record<string, string>> {
  // Unreadable settings leave the agent with its own configuration.
  const { agentCliEnv } = await readAppConfig(dataDir).catch(() => ({ agentCliEnv: undefined }));
  return agentCliEnvForAgent(agentCliEnv, agentId);
}
