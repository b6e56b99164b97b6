import { homedir } from 'node:os';
import { inTurn } from '@vantrel/platform/in-turn';
import { isRecord, parseJson, recordOf } from '@vantrel/platform/records';
import { type AgentLogin, resolveOpenAIOAuthCredential } from './agent-logins.ts';
import {
  configFile,
  readAliasMap,
  readProvider,
  readStored,
  type StoredProvider,
  writeStored,
} from './config-file.ts';
import { MEDIA_PROVIDERS } from './models.ts';

/** The variables searched for a provider's key, in this order. */
const ENV_KEYS: Readonly<Record<string, readonly string[]>> = {
  openai: ['VX_OPENAI_API_KEY', 'OPENAI_API_KEY', 'AZURE_API_KEY', 'AZURE_OPENAI_API_KEY'],
  volcengine: ['VX_VOLCENGINE_API_KEY', 'ARK_API_KEY', 'VOLCENGINE_API_KEY'],
  grok: ['VX_GROK_API_KEY', 'XAI_API_KEY'],
  nanobanana: ['VX_NANOBANANA_API_KEY', 'GOOGLE_API_KEY', 'GEMINI_API_KEY'],
  bfl: ['VX_BFL_API_KEY', 'BFL_API_KEY'],
  fal: ['VX_FAL_KEY', 'FAL_KEY'],
  replicate: ['VX_REPLICATE_API_TOKEN', 'REPLICATE_API_TOKEN'],
  google: ['VX_GOOGLE_API_KEY', 'GOOGLE_API_KEY', 'GEMINI_API_KEY'],
  kling: ['VX_KLING_API_KEY', 'KLING_API_KEY'],
  midjourney: ['VX_MIDJOURNEY_API_KEY'],
  minimax: ['VX_MINIMAX_API_KEY', 'MINIMAX_API_KEY'],
  suno: ['VX_SUNO_API_KEY'],
  udio: ['VX_UDIO_API_KEY'],
  elevenlabs: ['VX_ELEVENLABS_API_KEY', 'ELEVENLABS_API_KEY'],
  fishaudio: ['VX_FISHAUDIO_API_KEY', 'FISH_AUDIO_API_KEY'],
  senseaudio: ['VX_SENSEAUDIO_API_KEY', 'SENSEAUDIO_API_KEY'],
  tavily: ['VX_TAVILY_API_KEY', 'TAVILY_API_KEY'],
};

const PROVIDER_IDS = MEDIA_PROVIDERS.map(({ id }) => id);

export interface ProviderCredentials {
  /** Empty when there is none. */
  apiKey: string;
  /** Empty for the provider's own address. */
  baseUrl: string;
  model?: string;
}

export interface MaskedProvider {
  configured: boolean;
  source: 'env' | 'stored' | AgentLogin['source'] | 'unset';
  /** The end of the stored key, also where another one is used. */
  apiKeyTail: string;
  baseUrl: string;
  model?: string;
}

type AliasMap = Record<string, string>;

export interface MaskedMediaConfig {
  providers: Record<string, MaskedProvider>;
  aliases: { stored: AliasMap; env: AliasMap; effective: AliasMap };
}

/** What to reach a provider with right now. */
export async function resolveProviderConfig(
  projectRoot: string,
  providerId: string,
): Promise<ProviderCredentials> {
  const { providers } = await readStored(configFile(projectRoot));
  const stored = providers.get(providerId);
  const { baseUrl = '', model = '' } = stored ?? {};
  const { apiKey } = await findKey(providerId, stored?.apiKey);
  return { apiKey, baseUrl, ...(model && { model }) };
}

async function findKey(
  providerId: string,
  storedKey = '',
): Promise<{ apiKey: string; source: MaskedProvider['source'] }> {
  const envKey = readEnvKey(providerId);
  if (envKey) return { apiKey: envKey, source: 'env' };
  if (storedKey) return { apiKey: storedKey, source: 'stored' };
  const login = providerId === 'openai' ? await resolveOpenAIOAuthCredential(homedir()) : undefined;
  return login ?? { apiKey: '', source: 'unset' };
}

function readEnvKey(providerId: string): string | undefined {
  return ENV_KEYS[providerId]?.map((name) => process.env[name]?.trim()).find(Boolean);
}

/** The name that a provider knows a model of the catalogue by. */
export async function resolveModelAlias(projectRoot: string, modelId: string): Promise<string> {
  const { aliases } = await readStored(configFile(projectRoot));
  return envAliases().get(modelId) ?? aliases.get(modelId) ?? modelId;
}

const envAliases = () => readAliasMap(parseJson(process.env['VX_MEDIA_MODEL_ALIASES'] ?? ''));

/** The settings as clients may see them. */
export async function readMaskedConfig(projectRoot: string): Promise<MaskedMediaConfig> {
  const { providers, aliases } = await readStored(configFile(projectRoot));
  const masked = PROVIDER_IDS.map(async (id): Promise<[string, MaskedProvider]> => {
    const { apiKey = '', baseUrl = '', model = '' } = providers.get(id) ?? {};
    const { source } = await findKey(id, apiKey);
    const configured = source !== 'unset';
    const apiKeyTail = apiKey.slice(-4);
    return [id, { configured, source, apiKeyTail, baseUrl, ...(model && { model }) }];
  });
  const env = envAliases();
  return {
    providers: Object.fromEntries(await Promise.all(masked)),
    aliases: {
      stored: Object.fromEntries(aliases),
      env: Object.fromEntries(env),
      effective: Object.fromEntries([...aliases, ...env]),
    },
  };
}

export class ConfigWipeError extends Error {
  readonly status = 409;
}

/**
 * Replaces the settings of all providers by those in the body. A client that has never seen a key
 * keeps it with `preserveApiKey`. Removing everything at once takes `force`.
 */
export function writeConfig(projectRoot: string, body: unknown): Promise<MaskedMediaConfig> {
  const file = configFile(projectRoot);
  return inTurn(file, async () => {
    const { providers: given, force } = recordOf(body);
    const { providers: prior, aliases } = await readStored(file);
    const providers = providersToKeep(recordOf(given), prior);
    if (providers.size === 0) allowWipe(prior, force === true);
    await writeStored(file, { providers, aliases });
    return readMaskedConfig(projectRoot);
  });
}

function providersToKeep(
  given: Record<string, unknown>,
  prior: ReadonlyMap<string, StoredProvider>,
): Map<string, StoredProvider> {
  const kept = new Map<string, StoredProvider>();
  for (const id of PROVIDER_IDS) {
    const entry = given[id];
    if (!isRecord(entry)) continue;
    const provider = readProvider(entry);
    if (!provider.apiKey && entry['preserveApiKey'] === true) {
      provider.apiKey = prior.get(id)?.apiKey ?? '';
    }
    if (provider.apiKey || provider.baseUrl || provider.model) kept.set(id, provider);
  }
  return kept;
}

function allowWipe(prior: ReadonlyMap<string, StoredProvider>, force: boolean): void {
  const ids = [...prior].filter(([, { apiKey, baseUrl }]) => apiKey || baseUrl).map(([id]) => id);
  if (ids.length === 0) return;
  const lost = `${ids.length} configured provider(s)`;
  const list = ids.join(', ');
  if (!force) {
    throw new ConfigWipeError(`refusing to wipe ${lost} without force=true: ${list}`);
  }
  console.error(`[media-config] WARN: incoming PUT empty, would wipe ${lost}: ${list}`);
}
