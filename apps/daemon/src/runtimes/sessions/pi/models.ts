import { DEFAULT_MODEL_OPTION, type ModelOption } from '../../types.ts';

/** Reads the table of providers and models that pi prints; null when it lists none. */
export function parsePiModels(text: string): ModelOption[] | null {
  const [, ...rows] = text
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#'));
  const options = new Map([[DEFAULT_MODEL_OPTION.id, DEFAULT_MODEL_OPTION]]);
  for (const row of rows) {
    const [provider, model] = row.split(/\s+/);
    if (!provider || !model) continue;
    const id = `${provider}/${model}`;
    options.set(id, { id, label: id });
  }
  return options.size > 1 ? [...options.values()] : null;
}
