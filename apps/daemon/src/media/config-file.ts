import { homedir } from 'node:os';
import { join, resolve } from 'node:path';
import { expandHomePrefix } from '@vantrel/platform/home';
import { readPrivateJson, writePrivateJson } from '@vantrel/platform/private-json';
import { isRecord, recordOf, trimmed } from '@vantrel/platform/records';

export interface StoredProvider {
  apiKey: string;
  baseUrl: string;
  /** Empty when the provider's own default serves. */
  model: string;
}

export interface StoredMediaConfig {
  providers: ReadonlyMap<string, StoredProvider>;
  /** Catalogue id → the name that the provider knows the model by. Edited by hand only. */
  aliases: ReadonlyMap<string, string>;
}

export function configFile(projectRoot: string, env = process.env, home = homedir()): string {
  const folder =
    env['VX_MEDIA_CONFIG_DIR']?.trim() || env['VX_DATA_DIR']?.trim() || join(projectRoot, '.vx');
  return join(resolve(projectRoot, expandHomePrefix(folder, home)), 'media-config.json');
}

export async function readStored(file: string): Promise<StoredMediaConfig> {
  const stored = await readPrivateJson(file).catch((error: unknown) => {
    throw error instanceof SyntaxError ? new Error(`${file} is not valid JSON`) : error;
  });
  const { providers, aliases } = recordOf(stored);
  return {
    providers: new Map(
      Object.entries(recordOf(providers)).flatMap(([id, entry]) =>
        isRecord(entry) ? [[id, readProvider(entry)]] : [],
      ),
    ),
    aliases: readAliasMap(aliases),
  };
}

/** A provider's entry, as stored or as a client sends it. */
export function readProvider(entry: Record<string, unknown>): StoredProvider {
  return {
    apiKey: trimmed(entry['apiKey']),
    baseUrl: trimmed(entry['baseUrl']),
    model: trimmed(entry['model']),
  };
}

export function readAliasMap(value: unknown): Map<string, string> {
  return new Map(
    Object.entries(recordOf(value))
      .map(([id, name]): [string, string] => [id.trim(), trimmed(name)])
      .filter(([id, name]) => id && name),
  );
}

export async function writeStored(file: string, config: StoredMediaConfig): Promise<void> {
  const { providers, aliases } = config;
  const content = {
    providers: Object.fromEntries(
      [...providers].map(([id, { model, ...entry }]) => [id, model ? { ...entry, model } : entry]),
    ),
    ...(aliases.size > 0 && { aliases: Object.fromEntries(aliases) }),
  };
  await writePrivateJson(file, content);
}
