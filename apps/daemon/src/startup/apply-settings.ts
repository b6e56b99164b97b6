import { detectAgents } from '../runtimes/detection/detect-agents.ts';
import { type AppConfig, readAppConfig } from '../settings/app-config.ts';
import type { DaemonServices } from './services.ts';

/** Also asks the agent programs ahead of the first client that wants to know them. */
export async function applySettings({ orbitService, paths }: DaemonServices): Promise<void> {
  const config = await readAppConfig(paths.RUNTIME_DATA_DIR).catch((): AppConfig => ({}));
  orbitService.configure(config.orbit);
  // Clients ask again, and are told what is wrong.
  await detectAgents(config.agentCliEnv).catch(() => {});
}
