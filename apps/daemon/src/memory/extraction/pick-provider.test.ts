/*
 * Runs pickProvider over a table of situations and compares kind, model and source of the key with
 * one expected text. Each row names only the facts that matter to it, and the rest come from
 * defaults under which just the media settings hold a key.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type ProviderFacts, pickProvider } from './pick-provider.ts';

/**
 * Has no address, so a provider built from it takes the default one.
 */
const media = { apiKey: 'media-key', baseUrl: '' };
const own = (provider: 'anthropic' | 'azure' | 'openai', more = {}) => ({
  provider,
  apiKey: 'own',
  baseUrl: '',
  apiVersion: '',
  model: '',
  ...more,
});

test('the model comes from the first source that has a key for it', async () => {
  // Undefined means that no provider may be chosen. The first row shows this: a Claude user's
  // turns don't go to OpenAI, although a key for it is there.
  const cases: [
    given: Partial<ProviderFacts> & { env?: NodeJS.ProcessEnv },
    expected: string | undefined,
  ][] = [
    [{ chatAgentId: 'claude', env: { OPENAI_API_KEY: 'k' } }, undefined],
    [{ chatAgentId: 'claude', env: { ANTHROPIC_API_KEY: 'k' } }, 'anthropic claude-haiku-4-5 env'],
    [{ chatAgentId: 'codex' }, 'openai gpt-4o-mini media-config'],
    [{ chatAgentId: 'codex', env: { VX_MEMORY_MODEL: 'm' } }, 'openai m media-config'],
    [{ chatAgentId: 'gemini', env: { GEMINI_API_KEY: 'k' } }, 'google gemini-2.0-flash env'],
    [
      {
        setting: { provider: 'anthropic', apiKey: 'own' },
        chatAgentId: 'codex',
        env: { VX_MEMORY_MODEL: 'm' },
      },
      'anthropic claude-haiku-4-5 memory-config',
    ],
    [{ setting: { provider: 'azure', apiKey: 'own' } }, undefined],
    [{ setting: { provider: 'ollama' }, env: { OPENAI_API_KEY: 'k' } }, undefined],
    [{ setting: { provider: 'openai', model: 'm' } }, 'openai m media-config'],
    [{ chatProvider: own('openai', { model: 'm' }) }, 'openai m chat-byok'],
    [
      { chatProvider: own('azure'), env: { ANTHROPIC_API_KEY: 'k', OPENAI_API_KEY: 'k' } },
      'anthropic claude-haiku-4-5 env',
    ],
    [{}, 'openai gpt-4o-mini media-config'],
    [{ mediaCredentials: async () => ({ apiKey: '', baseUrl: '' }) }, undefined],
  ];
  for (const [given, expected] of cases) {
    const picked = await pickProvider({
      setting: null,
      chatAgentId: undefined,
      chatProvider: undefined,
      env: {},
      // Stands before the spread, so a row can replace it, as the last one does to leave no key
      // anywhere.
      mediaCredentials: async () => media,
      ...given,
    });
    const { kind, model, credentialSource } = picked ?? {};
    // Without a provider the left side stays undefined and is compared as such, not as a text.
    assert.equal(picked && `${kind} ${model} ${credentialSource}`, expected);
  }
});
