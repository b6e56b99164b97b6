import { setTimeout as delay } from 'node:timers/promises';
import { type AppConfig, readAppConfig } from '../settings/app-config.ts';
import type { DaemonServices } from './services.ts';

const DETECTION_DELAY_MS = 1000;

/** Also asks the agent programs ahead of the first client that wants to know them. */
export async function applySettings({ orbitService, paths }: DaemonServices): Promise<void> {
  const config = await readAppConfig(paths.RUNTIME_DATA_DIR).catch((): AppConfig => ({}));
  orbitService.configure(config.orbit);
  // The first requests come now, and sixteen programs that start would hold them up.
  await delay(DETECTION_DELAY_MS, undefined, { ref: false });
  // Clients ask again, and are told what is wrong.
  await lookForAgents(config).catch(() => {});
}

async function lookForAgents({ agentCliEnv }: AppConfig): Promise<void> {
  const { detectAgents } = await import('../runtimes/detection/detect-agents.ts');
  await detectAgents(agentCliEnv);
}
