import { chmod, mkdir, readFile, rename } from 'node:fs/promises';
import { join } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { isMissing, writeJsonAtomically } from '@vantrel/platform/files';
import { inTurn } from '@vantrel/platform/in-turn';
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
    await mkdir(dataDir, { recursive: true });
    if (stored.kind === 'corrupt') await setAside(file);
    // Owner only: the file may hold provider keys.
    await writeJsonAtomically(file, config, { mode: 0o600, finalNewline: false });
    return config;
  });
}

function configFile(dataDir: string): string {
  return join(dataDir, 'app-config.json');
}

type StoredConfig =
  { kind: 'settings'; value: Record<string, unknown> } | { kind: 'missing' } | { kind: 'corrupt' };

async function readStored(file: string): Promise<StoredConfig> {
  let text: string;
  try {
    text = await readFile(file, 'utf8');
  } catch (error) {
    if (isMissing(error)) return { kind: 'missing' };
    throw error;
  }
  try {
    const value: unknown = JSON.parse(text);
    if (isRecord(value)) return { kind: 'settings', value };
    console.warn('[app-config] Invalid shape in config file, returning empty');
  } catch (error) {
    // Some of the parser's messages go on to quote the text around the fault, which may be a key.
    const [fault] = failureMessage(error).split(/, (?:\.\.\.)?"/);
    console.error('[app-config] Corrupted JSON, returning empty:', fault);
  }
  return { kind: 'corrupt' };
}

/** Keeps a file that a hand edit broke, with all the settings in it, from being overwritten. */
async function setAside(file: string): Promise<void> {
  const kept = `${file}.corrupt-${Date.now()}`;
  // Where the file system keeps no modes, the settings are still worth keeping.
  await chmod(file, 0o600).catch(() => {});
  await rename(file, kept);
  console.warn(`[app-config] Kept the unreadable settings as ${kept}`);
}
