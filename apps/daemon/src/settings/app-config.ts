import { join } from 'node:path';
import { inTurn } from '@vantrel/platform/in-turn';
import { readPrivateJson, setAside, writePrivateJson } from '@vantrel/platform/private-json';
import { isRecord } from '@vantrel/platform/records';
import { type AppConfig, withUpdate } from './app-config-rules.ts';

export { agentCliEnvForAgent, validateAgentCliEnv } from './agent-cli-env.ts';
export type { AppConfig } from './app-config-rules.ts';

/**
 * The valid settings of `app-config.json`. A missing or unreadable text gives none; any other read
 * failure is thrown.
 */
export async function readAppConfig(dataDir: string): Promise<AppConfig> {
  const stored = await readStored(configFile(dataDir));
  return stored.kind === 'settings' ? withUpdate({}, stored.value) : {};
}

/**
 * Lays an update over the stored settings and gives the result. Null removes a record or clears a
 * text; keys left out keep their values. Updates of one folder take effect one after another.
 */
export function writeAppConfig(
  dataDir: string,
  update: Record<string, unknown>,
): Promise<AppConfig> {
  const file = configFile(dataDir);
  return inTurn(file, async () => {
    const stored = await readStored(file);
    const current = stored.kind === 'settings' ? withUpdate({}, stored.value) : {};
    const config = withUpdate(current, update);
    if (stored.kind === 'corrupt') await setAside(file);
    await writePrivateJson(file, config);
    return config;
  });
}

function configFile(dataDir: string): string {
  return join(dataDir, 'app-config.json');
}

type StoredConfig =
  { kind: 'settings'; value: Record<string, unknown> } | { kind: 'missing' } | { kind: 'corrupt' };

async function readStored(file: string): Promise<StoredConfig> {
  try {
    const value = await readPrivateJson(file);
    if (value === undefined) return { kind: 'missing' };
    if (isRecord(value)) return { kind: 'settings', value };
    console.warn('[app-config] Invalid shape in config file, returning empty');
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    console.error('[app-config] Corrupted JSON, returning empty:', error.message);
  }
  return { kind: 'corrupt' };
}
