import { homedir } from 'node:os';
import { join } from 'node:path';
import { isRecord } from '@vantrel/platform/records';
import type { ProcessEnv } from '../types.ts';

/** A leading "~" stands for the user's home folder. */
export function expandHomePath(value: string): string {
  if (value === '~') return homedir();
  return /^~[/\\]/.test(value) ? join(homedir(), value.slice(2)) : value;
}

export function expandConfiguredEnv(configuredEnv: unknown): Record<string, string> {
  if (!isRecord(configuredEnv)) return {};
  const expanded: Record<string, string> = {};
  for (const [key, value] of Object.entries(configuredEnv)) {
    if (typeof value === 'string') expanded[key] = expandHomePath(value);
  }
  return expanded;
}

/** The base environment under the agent's settings. */
export function spawnEnvForAgent(
  agentId: string,
  baseEnv: ProcessEnv,
  configuredEnv?: unknown,
): ProcessEnv {
  const configured = expandConfiguredEnv(configuredEnv);
  const env = { ...baseEnv, ...configured };
  // Codex takes a key from this variable alone. One that is merely around must not replace a login.
  const codexKey = agentId === 'codex' && configured['OPENAI_API_KEY'];
  if (codexKey) return { ...env, CODEX_API_KEY: codexKey };
  if (agentId !== 'claude' || namesAnthropicEndpoint(env)) return env;
  // Without an endpoint of its own, a key would take the place of the user's Claude login.
  return Object.fromEntries(
    Object.entries(env).filter(([key]) => key.toUpperCase() !== 'ANTHROPIC_API_KEY'),
  );
}

const namesAnthropicEndpoint = (env: ProcessEnv) =>
  Object.entries(env).some(
    ([key, value]) => key.toUpperCase() === 'ANTHROPIC_BASE_URL' && Boolean(value?.trim()),
  );

/** Agents may print the keys they were given. Short values are rather switches than keys. */
export const apiKeysOf = (env: ProcessEnv = {}): string[] =>
  Object.entries(env).flatMap(([name, value]) =>
    value && value.length >= 8 && name.toUpperCase().endsWith('_API_KEY') ? [value] : [],
  );
