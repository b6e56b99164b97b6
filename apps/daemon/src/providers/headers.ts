import type { ProviderProtocol } from './protocols.ts';

const ANTHROPIC_VERSION = '2023-06-01';

/**
 * What a request must carry beside its content type. Raises for a key that no header can hold:
 * the HTTP client's own message would repeat it.
 */
export function keyHeaders(protocol: ProviderProtocol, apiKey: string): Record<string, string> {
  if (!/^[\t\x20-\x7e\x80-\xff]*$/.test(apiKey.trim())) {
    throw new Error('The API key contains characters that cannot be sent.');
  }
  switch (protocol) {
    case 'anthropic':
      return { 'x-api-key': apiKey, 'anthropic-version': ANTHROPIC_VERSION };
    case 'azure':
      return { 'api-key': apiKey };
    case 'google':
      return { 'x-goog-api-key': apiKey };
    default:
      return { authorization: `Bearer ${apiKey}` };
  }
}

/** Headers of a POST with a JSON body. */
export function jsonRequestHeaders(
  protocol: ProviderProtocol,
  apiKey: string,
): Record<string, string> {
  return { 'content-type': 'application/json', ...keyHeaders(protocol, apiKey) };
}
