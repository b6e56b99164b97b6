/*
 * Holds the fixed tables behind the choice of a provider: default models and addresses,
 * environment variables for keys, and the protocol for each chat agent. Two small lookups read the
 * latter tables and cope with blanks in their input.
 */
import { ENDPOINTS } from '@vantrel/platform/endpoints';
import type { ProviderProtocol } from '../../providers/protocols.ts';

/** Used where the user gives none. */
export const PROVIDER_DEFAULTS: Record<ProviderProtocol, { model: string; baseUrl: string }> = {
  anthropic: { model: 'claude-haiku-4-5', baseUrl: ENDPOINTS.anthropicApi },
  openai: { model: 'gpt-4o-mini', baseUrl: ENDPOINTS.openaiApi },
  // Each user has an address of their own.
  azure: { model: 'gpt-4o-mini', baseUrl: '' },
  google: { model: 'gemini-2.0-flash', baseUrl: ENDPOINTS.geminiApi },
  ollama: { model: 'gemma3:4b', baseUrl: ENDPOINTS.ollamaCloud },
};

/**
 * The order within a list counts: the first variable with a value is used.
 */
const ENV_KEYS: Record<ProviderProtocol, readonly string[]> = {
  anthropic: ['ANTHROPIC_API_KEY'],
  openai: ['OPENAI_API_KEY'],
  azure: ['AZURE_OPENAI_API_KEY', 'AZURE_API_KEY'],
  google: ['GOOGLE_API_KEY', 'GEMINI_API_KEY'],
  ollama: ['OLLAMA_API_KEY'],
};

/**
 * An agent that isn't listed gives undefined, and the choice is then not tied to one provider.
 */
const PROTOCOL_OF_AGENT: ReadonlyMap<string, ProviderProtocol> = new Map([
  ['claude', 'anthropic'],
  ['gemini', 'google'],
  ...[
    'codex',
    'opencode',
    'qwen',
    'deepseek',
    'kimi',
    'copilot',
    'pi',
    'kiro',
    'kilo',
    'vibe',
    'devin',
    'hermes',
    'cursor-agent',
    'qoder',
  ].map((id): [string, ProviderProtocol] => [id, 'openai']),
]);

/** The provider that a chat agent's user most likely has an account with. */
export function chatProtocolFromAgentId(agentId = ''): ProviderProtocol | undefined {
  // Case and outer blanks don't matter: " Claude " finds 'anthropic'.
  return PROTOCOL_OF_AGENT.get(agentId.trim().toLowerCase());
}

export function envKeyFor(provider: ProviderProtocol, env: NodeJS.ProcessEnv): string {
  // A blank variable counts as unset: with GOOGLE_API_KEY blank and GEMINI_API_KEY "k" the result
  // is "k". With none set it is an empty text.
  return ENV_KEYS[provider].map((name) => env[name]?.trim()).find(Boolean) ?? '';
}
