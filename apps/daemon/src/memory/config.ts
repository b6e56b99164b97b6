/*
 * Keeps the memory switch and the choice of extraction model in a JSON file in the memory folder.
 * Reading and patching share one normalizer, so a stored setting obeys the same rules as a new
 * one. Updates read, patch and write within a single changeMemory call, and then announce a
 * changed switch.
 */
import { join } from 'node:path';
import { readPrivateJsonOrNothing, writePrivateJson } from '@vantrel/platform/private-json';
import { isRecord, recordOf, trimmed } from '@vantrel/platform/records';
import { isProviderProtocol, type ProviderProtocol } from '../providers/protocols.ts';
import { emitChange } from './events.ts';
import { changeMemory, memoryDir } from './folder.ts';

const CONFIG_FILE = '.config.json';

/** The language model that looks for new facts. */
export interface ExtractionSetting {
  provider: ProviderProtocol;
  model?: string;
  baseUrl?: string;
  apiKey?: string;
  /** Azure only. */
  apiVersion?: string;
}

export interface MemoryConfig {
  enabled: boolean;
  extraction: ExtractionSetting | null;
}

/**
 * A member that is left out keeps its stored value.
 */
export interface MemoryConfigPatch {
  enabled?: boolean | undefined;
  /** Replaces the setting whole; what is no valid setting clears it. */
  extraction?: unknown;
}

/** Never fails: without a readable configuration memory is on and no model is chosen. */
export async function readMemoryConfig(dataDir: string): Promise<MemoryConfig> {
  return readConfigFile(memoryDir(dataDir)).catch(() => memoryConfigOf(undefined));
}

export function writeMemoryConfig(
  dataDir: string,
  patch: MemoryConfigPatch,
): Promise<MemoryConfig> {
  return updateMemoryConfig(dataDir, () => patch);
}

/** For a patch that depends on what is stored. */
export function updateMemoryConfig(
  dataDir: string,
  patchOf: (current: MemoryConfig) => MemoryConfigPatch,
): Promise<MemoryConfig> {
  return changeMemory(dataDir, async (folder) => {
    // Reads without the fallback of readMemoryConfig: if reading fails, the update fails too,
    // instead of writing defaults over the stored settings.
    const current = await readConfigFile(folder);
    const patch = patchOf(current);
    // An explicit false survives the ??. For the extraction, undefined keeps the setting while
    // null clears it.
    const config: MemoryConfig = {
      enabled: patch.enabled ?? current.enabled,
      extraction:
        patch.extraction === undefined
          ? current.extraction
          : normalizeExtractionPatch(patch.extraction),
    };
    await writePrivateJson(join(folder, CONFIG_FILE), config);
    // Comes after the write, so listeners hear of a saved state. A change of the model alone is
    // not announced.
    if (config.enabled !== current.enabled) {
      emitChange({ kind: 'config', enabled: config.enabled });
    }
    return config;
  });
}

async function readConfigFile(folder: string): Promise<MemoryConfig> {
  return memoryConfigOf(await readPrivateJsonOrNothing(join(folder, CONFIG_FILE), 'memory-config'));
}

function memoryConfigOf(stored: unknown): MemoryConfig {
  const { enabled, extraction } = recordOf(stored);
  // Only a literal false turns memory off; a missing or odd value leaves it on.
  return { enabled: enabled !== false, extraction: normalizeExtractionPatch(extraction) };
}

export function normalizeExtractionPatch(value: unknown): ExtractionSetting | null {
  if (!isRecord(value) || !isProviderProtocol(value['provider'])) return null;
  const setting: ExtractionSetting = { provider: value['provider'] };
  for (const member of ['model', 'baseUrl', 'apiKey', 'apiVersion'] as const) {
    const text = trimmed(value[member]);
    // Blank members are left out, so absent is the one form of "not set".
    if (text) setting[member] = text;
  }
  return setting;
}

/** What clients may see: of the key just its end. */
export function maskMemoryExtractionConfig(setting: ExtractionSetting | null) {
  if (!setting) return null;
  // Unset members become empty strings, which gives clients the same shape for any setting.
  const { provider, model = '', baseUrl = '', apiVersion = '', apiKey = '' } = setting;
  return {
    provider,
    model,
    baseUrl,
    apiVersion,
    apiKeyTail: apiKey.slice(-4),
    apiKeyConfigured: apiKey !== '',
  };
}
