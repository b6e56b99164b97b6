/*
 * Turns untyped request data into the inputs of the store and the configuration. Values of the
 * wrong type become empty strings or are left out rather than throwing here; refusing them is left
 * to the functions that take the result.
 */
import { isRecord, recordOf } from '@vantrel/platform/records';
import type { Request } from 'express';
import { isProviderProtocol } from '../providers/protocols.ts';
import type { MemoryConfig, MemoryConfigPatch } from './config.ts';
import type { ChatProviderSetting } from './extraction/pick-provider.ts';
import type { MemoryEntryInput } from './store.ts';

type Body = Record<string, unknown>;

/** What is no JSON object counts as an empty one. */
export const bodyOf = ({ body }: Request): Body => recordOf(body);
export const idOf = ({ params }: Request) => String(params['id']);
export const given = (value: unknown): string => (typeof value === 'string' ? value : '');

export function entryInput({ id, name, description, type, body }: Body): MemoryEntryInput {
  return {
    id: given(id),
    name: textForm(name),
    description: textForm(description),
    type: given(type),
    body: textForm(body),
  };
}

/**
 * A title sent as the JSON number 2024 is kept as '2024' instead of being lost.
 */
const textForm = (value: unknown) => (typeof value === 'number' ? String(value) : given(value));

/** Clients never see the stored key: one that leaves `apiKey` out keeps it. */
export function configPatch(
  { enabled, extraction }: Body,
  current: MemoryConfig,
): MemoryConfigPatch {
  const patch: MemoryConfigPatch = typeof enabled === 'boolean' ? { enabled } : {};
  // `null` is passed on as a value, while a missing or malformed setting leaves the field out of
  // the patch.
  if (extraction === null) return { ...patch, extraction };
  if (!isRecord(extraction)) return patch;
  const { provider, model, baseUrl, apiKey, apiVersion } = extraction;
  const stored = current.extraction;
  // Only the same provider keeps the key. With openai stored, `{provider: 'openai'}` keeps it,
  // `{provider: 'anthropic'}` doesn't, and an explicit `apiKey: ''` replaces it with nothing.
  const keepsKey = !('apiKey' in extraction) && stored?.provider === provider;
  return {
    ...patch,
    extraction: {
      provider,
      model,
      baseUrl,
      apiKey: keepsKey ? stored?.apiKey : apiKey,
      apiVersion: typeof apiVersion === 'string' ? apiVersion : stored?.apiVersion,
    },
  };
}

/**
 * An unknown provider makes the whole setting undefined; other missing fields become ''.
 */
export function readChatProvider(value: unknown): ChatProviderSetting | undefined {
  if (!isRecord(value) || !isProviderProtocol(value['provider'])) return undefined;
  return {
    provider: value['provider'],
    apiKey: given(value['apiKey']),
    baseUrl: given(value['baseUrl']),
    apiVersion: given(value['apiVersion']),
    model: given(value['model']),
  };
}
