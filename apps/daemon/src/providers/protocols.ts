/** The wire protocols of the model providers. "ollama" is also that of Ollama's cloud service. */
export const PROVIDER_PROTOCOLS = ['anthropic', 'openai', 'azure', 'google', 'ollama'] as const;
export type ProviderProtocol = (typeof PROVIDER_PROTOCOLS)[number];

export function isProviderProtocol(value: unknown): value is ProviderProtocol {
  return PROVIDER_PROTOCOLS.some((protocol) => protocol === value);
}
