import { mkdir, readFile } from 'node:fs/promises';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { isMissing, writeJsonAtomically } from '@vantrel/platform/files';
import { expandHomePrefix } from '@vantrel/platform/home';
import { isRecord } from '@vantrel/platform/records';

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
  const stored = await readJson(file);
  const { providers, aliases } = isRecord(stored) ? stored : {};
  return {
    providers: new Map(
      Object.entries(isRecord(providers) ? providers : {}).flatMap(([id, entry]) =>
        isRecord(entry) ? [[id, readProvider(entry)]] : [],
      ),
    ),
    aliases: readAliasMap(aliases),
  };
}

async function readJson(file: string): Promise<unknown> {
  let text: string;
  try {
    text = await readFile(file, 'utf8');
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
  try {
    return JSON.parse(text);
  } catch {
    // The parser's own message quotes the text around the fault, which may be a key.
    throw new Error(`${file} is not valid JSON`);
  }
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
    Object.entries(isRecord(value) ? value : {})
      .map(([id, name]): [string, string] => [id.trim(), trimmed(name)])
      .filter(([id, name]) => id && name),
  );
}

const trimmed = (value: unknown) => (typeof value === 'string' ? value.trim() : '');

export async function writeStored(file: string, config: StoredMediaConfig): Promise<void> {
  const { providers, aliases } = config;
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  const content = {
    providers: Object.fromEntries(
      [...providers].map(([id, { model, ...entry }]) => [id, model ? { ...entry, model } : entry]),
    ),
    ...(aliases.size > 0 && { aliases: Object.fromEntries(aliases) }),
  };
  await writeJsonAtomically(file, content, { mode: 0o600 });
}
