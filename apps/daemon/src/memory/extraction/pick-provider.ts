/*
 * Decides which provider, model and key an extraction uses. There are three routes, tried in
 * order: the stored setting, the provider behind the chat agent, and, when neither applies, the
 * chat's own credentials followed by the environment and the media settings. The first two are
 * final: if they find no key, the result is undefined and no other provider is tried. All routes
 * end in one function that fills in defaults, so an empty model or address can be passed along
 * freely.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import type { ProviderCredentials } from '../../media/credentials.ts';
import type { ProviderProtocol } from '../../providers/protocols.ts';
import type { ExtractionSetting } from '../config.ts';
import type { CredentialSource } from './extraction-log.ts';
import { chatProtocolFromAgentId, envKeyFor, PROVIDER_DEFAULTS } from './provider-tables.ts';

export interface ExtractionProvider {
  kind: ProviderProtocol;
  /** Goes into the request, nowhere else. */
  apiKey: string;
  /** For Azure the deployment's name. */
  model: string;
  /**
   * Filled in every provider that pickProvider gives; a choice without an address is dropped.
   */
  baseUrl: string;
  /** The address comes from a client's settings, not from the daemon's environment. */
  fromClient: boolean;
  /** Azure only; empty for the default. */
  apiVersion: string;
  credentialSource: CredentialSource;
}

/** A client's own credentials; empty texts where it has none. */
export interface ChatProviderSetting {
  provider: ProviderProtocol;
  apiKey: string;
  baseUrl: string;
  apiVersion: string;
  model: string;
}

export interface ProviderFacts {
  setting: ExtractionSetting | null;
  chatAgentId: string | undefined;
  chatProvider: ChatProviderSetting | undefined;
  env: NodeJS.ProcessEnv;
  /** The key that image generation uses for OpenAI. */
  mediaCredentials: () => Promise<ProviderCredentials>;
}

/**
 * Chooses the model that looks for new facts. The user's own choice comes first, then the provider
 * behind the chat agent: its turns go to no other one.
 */
export async function pickProvider(facts: ProviderFacts): Promise<ExtractionProvider | undefined> {
  const { setting, chatAgentId, chatProvider, env } = facts;
  // Returns even when it finds nothing: a setting for Ollama without a key gives undefined,
  // although OPENAI_API_KEY may be set.
  if (setting) return fromSetting(setting, facts);

  // Read after the setting, so it never overrides a model chosen there. Unset or blank becomes an
  // empty text, which leaves the choice to the later defaults.
  const model = env['VX_MEMORY_MODEL']?.trim() ?? '';
  const protocol = chatProtocolFromAgentId(chatAgentId);
  if (protocol) {
    return (
      fromEnvironment(protocol, model, env) ??
      (protocol === 'openai'
        ? await fromMedia(model, facts, 'media-config lookup failed (chat-constrained)')
        : undefined)
    );
  }
  // A source without a key gives undefined, which passes control to the next. The media settings
  // come last and are read only if the others gave nothing.
  return (
    (chatProvider && fromChatProvider(chatProvider, model)) ??
    fromEnvironment('anthropic', model, env) ??
    fromEnvironment('openai', model, env) ??
    (await fromMedia(model, facts, 'failed to read media-config for fallback'))
  );
}

async function fromSetting(
  { provider, apiKey, ...choices }: ExtractionSetting,
  facts: ProviderFacts,
): Promise<ExtractionProvider | undefined> {
  // A key in the setting wins; otherwise one is looked up for the same provider, and its source is
  // recorded accordingly.
  const key: Key | undefined = apiKey
    ? { apiKey, credentialSource: 'memory-config' }
    : await foundKey(provider, facts);
  return key && providerOf(provider, { ...choices, ...key, fromClient: true });
}

async function foundKey(
  provider: ProviderProtocol,
  { env, mediaCredentials }: ProviderFacts,
): Promise<Key | undefined> {
  const apiKey = envKeyFor(provider, env);
  if (apiKey) return { apiKey, credentialSource: 'env' };
  if (provider !== 'openai' && provider !== 'azure') return undefined;
  // Without those settings there is just one key less to find.
  const media = await mediaCredentials().catch(() => undefined);
  return media?.apiKey ? { apiKey: media.apiKey, credentialSource: 'media-config' } : undefined;
}

function fromChatProvider(
  given: ChatProviderSetting,
  preferredModel: string,
): ExtractionProvider | undefined {
  const apiKey = given.apiKey.trim();
  // Blank credentials are the normal case for a client without its own key, so the search goes on
  // in the environment.
  if (!apiKey) return undefined;
  return providerOf(given.provider, {
    apiKey,
    credentialSource: 'chat-byok',
    model: preferredModel || given.model.trim(),
    baseUrl: given.baseUrl.trim(),
    apiVersion: given.apiVersion.trim(),
    fromClient: true,
  });
}

function fromEnvironment(
  kind: ProviderProtocol,
  model: string,
  env: NodeJS.ProcessEnv,
): ExtractionProvider | undefined {
  const apiKey = envKeyFor(kind, env);
  if (!apiKey) return undefined;
  // Only these two kinds have a variable for the address, such as OPENAI_BASE_URL; the others use
  // their default.
  const baseUrl =
    kind === 'anthropic' || kind === 'openai'
      ? env[`${kind.toUpperCase()}_BASE_URL`]?.trim()
      : undefined;
  // Leaves out fromClient, which then defaults to false: key and address are both the daemon's
  // own.
  return providerOf(kind, { apiKey, credentialSource: 'env', model, baseUrl });
}

async function fromMedia(
  model: string,
  { mediaCredentials }: ProviderFacts,
  failed: string,
): Promise<ExtractionProvider | undefined> {
  try {
    const media = await mediaCredentials();
    // No key is an ordinary outcome and stays silent; only a failed read is warned about, with a
    // text that tells which route asked.
    if (!media.apiKey) return undefined;
    // The spread brings the key and the address; the model is set after it, so that
    // VX_MEMORY_MODEL wins over the one in the media settings.
    return providerOf('openai', {
      ...media,
      credentialSource: 'media-config',
      model: model || media.model,
    });
  } catch (error) {
    console.warn(`[memory-llm] ${failed}`, failureMessage(error));
    return undefined;
  }
}

type Key = Pick<ExtractionProvider, 'apiKey' | 'credentialSource'>;

interface Choices extends Key {
  model?: string | undefined;
  baseUrl?: string | undefined;
  apiVersion?: string | undefined;
  fromClient?: boolean;
}

/** Fills in the defaults; nothing without an address. */
function providerOf(kind: ProviderProtocol, choices: Choices): ExtractionProvider | undefined {
  const { apiKey, credentialSource, apiVersion = '', fromClient = false } = choices;
  const defaults = PROVIDER_DEFAULTS[kind];
  // "||" instead of "??", because callers pass empty texts for what wasn't given, and those must
  // lead to the default as well.
  const model = choices.model || defaults.model;
  const baseUrl = choices.baseUrl || defaults.baseUrl;
  // To the callers this looks like a missing key: the chat's credentials are passed over and the
  // next source is tried.
  if (!baseUrl) return undefined;
  return { kind, apiKey, credentialSource, model, baseUrl, apiVersion, fromClient };
}
