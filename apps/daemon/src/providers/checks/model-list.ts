/*
 * Builds the request for a provider's model list and reads the answer into options. The address
 * and headers depend on the protocol; the reply is untyped, so each reader picks the fields of its
 * format and uniqueModels does the trimming, removal of duplicates and sorting for all of them. A
 * malformed entry is dropped without failing the list.
 */
import { recordOf, recordsOf, trimmed } from '@vantrel/platform/records';
import type { ModelOption } from '../../runtimes/types.ts';
import { appendVersionedApiPath, googleUrl } from '../addresses.ts';
import { keyHeaders } from '../headers.ts';
import type { ProviderProtocol } from '../protocols.ts';

/** Most models that Anthropic gives in one answer. */
const ANTHROPIC_PAGE_SIZE = '1000';

export function providerModelsUrl(
  protocol: ProviderProtocol,
  baseUrl: string,
  apiKey: string,
): string {
  switch (protocol) {
    case 'openai':
      return appendVersionedApiPath(baseUrl, '/models');
    case 'anthropic': {
      const url = new URL(appendVersionedApiPath(baseUrl, '/models'));
      url.searchParams.set('limit', ANTHROPIC_PAGE_SIZE);
      return url.href;
    }
    case 'google':
      return googleUrl(baseUrl, '/v1beta/models', { key: apiKey });
    // Azure and Ollama end here. listProviderModels turns away Azure beforehand and reports this
    // error as 'unsupported_protocol'.
    default:
      throw new Error(`Unsupported protocol: ${protocol}`);
  }
}

/** Google's list takes its key in the address. */
export const providerModelsHeaders = (protocol: ProviderProtocol, apiKey: string) =>
  protocol === 'google' ? {} : keyHeaders(protocol, apiKey);

/** The text-generation models in a provider's list, by id. */
export function extractModels(protocol: ProviderProtocol, reply: unknown): ModelOption[] {
  // Google lists its models under `models`, the others under `data`.
  const { data, models } = recordOf(reply);
  switch (protocol) {
    case 'anthropic':
      return uniqueModels(recordsOf(data).map(anthropicModel));
    case 'google':
      return uniqueModels(
        recordsOf(models)
          .filter(supportsGoogleGenerateContent)
          .map((entry) => ({
            id: googleModelId(entry['name'], entry['baseModelId']),
            label: entry['displayName'],
          })),
      );
    default:
      return uniqueModels(recordsOf(data).map(({ id }) => ({ id })));
  }
}

/**
 * Takes the first spelling that holds a string; with neither, uniqueModels shows the id.
 */
const anthropicModel = (entry: Record<string, unknown>) => ({
  id: entry['id'],
  label: [entry['display_name'], entry['displayName']].find((name) => typeof name === 'string'),
});

export function googleModelId(name: unknown, baseModelId: unknown): string {
  // A base model id that isn't blank wins; otherwise "models/g2" becomes "g2".
  return trimmed(baseModelId) || trimmed(name).replace(/^models\//, '');
}

export function supportsGoogleGenerateContent(entry: Record<string, unknown>): boolean {
  // The second field is read only when the first is null or absent; an empty first list already
  // means that the model generates no text.
  const methods = entry['supportedGenerationMethods'] ?? entry['supported_actions'];
  return Array.isArray(methods) && methods.includes('generateContent');
}

/** Each id once, sorted; a model without a label is shown by its id. */
function uniqueModels(entries: readonly { id: unknown; label?: unknown }[]): ModelOption[] {
  const models = new Map<string, ModelOption>();
  for (const entry of entries) {
    const id = trimmed(entry.id);
    // The first entry with an id wins, label included. Google entries that share a base model
    // therefore become one option.
    if (id && !models.has(id)) models.set(id, { id, label: trimmed(entry.label) || id });
  }
  return [...models.values()].sort((left, right) => left.id.localeCompare(right.id));
}
