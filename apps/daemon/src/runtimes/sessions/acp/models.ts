/*
 * Reads the models out of an ACP session's reply, which may give them through a selector among its
 * config options or as a plain list. Both forms end in the same list builder, so order, labels and
 * the mark on the current model come out alike. The input is unchecked and nothing is kept between
 * calls; entries of the wrong shape are passed over.
 */
import { isRecord, listOf, recordOf, recordsOf, trimmed } from '@vantrel/platform/records';
import type { ModelOption } from '../../types.ts';

/**
 * Compared with what token returns, so an entry needs to be in lower case, without spaces, hyphens
 * or underscores, or it can never match.
 */
const MODEL_CONFIG_OPTION_IDS = new Set(['model', 'models', 'modelid', 'modelids']);

/** The option of an ACP session through which its model is chosen. */
export interface ModelConfigOption {
  configId: string;
  currentValue: string | null;
  values: unknown[];
}

/**
 * Makes spellings comparable: "Model_ID", "model-id" and "model id" all become "modelid".
 */
const token = (value: unknown) =>
  trimmed(value)
    .toLowerCase()
    .replace(/[\s_-]+/g, '');

export function isModelConfigOption(option: Record<string, unknown>): boolean {
  const category = token(option['category']);
  // A category settles the matter both ways; id and name count only when there is none.
  if (category) return category === 'model';
  return MODEL_CONFIG_OPTION_IDS.has(token(option['id'])) || token(option['name']) === 'model';
}

/**
 * The first fitting option wins. A missing type passes, while a type other than select rules an
 * option out.
 */
export function findModelConfigOption(configOptions: unknown): ModelConfigOption | null {
  if (!Array.isArray(configOptions)) return null;
  for (const option of configOptions) {
    if (!isRecord(option)) continue;
    const configId = trimmed(option['id']);
    const type = trimmed(option['type']);
    if (!configId || (type && type !== 'select') || !isModelConfigOption(option)) continue;
    return {
      configId,
      currentValue: trimmed(option['currentValue']) || null,
      values: listOf(option['options']),
    };
  }
  return null;
}

export function normalizeModelConfigOptions(
  configOptions: unknown,
  defaultOption: ModelOption,
): ModelOption[] | null {
  const selector = findModelConfigOption(configOptions);
  if (!selector) return null;
  // A choice is identified by its value, or by its id when the value is blank.
  const entries = ungrouped(selector.values).map((entry) => ({
    id: trimmed(entry['value']) || trimmed(entry['id']),
    name: trimmed(entry['name']),
  }));
  return optionList(entries, selector.currentValue, defaultOption);
}

/** What the agent offers: the model selector's values, else its list of available models. */
export function normalizeModels(
  models: unknown,
  defaultOption: ModelOption,
  configOptions: unknown,
): ModelOption[] {
  const selectable = normalizeModelConfigOptions(configOptions, defaultOption);
  // The list includes the default option even when the selector adds nothing, so a length of 1
  // means no further choice was found and the plain list is tried.
  if (selectable && selectable.length > 1) return selectable;
  const { availableModels, currentModelId } = recordOf(models);
  const entries = recordsOf(availableModels).map((entry) => ({
    id: trimmed(entry['modelId']),
    name: trimmed(entry['name']),
  }));
  return optionList(entries, trimmed(currentModelId) || null, defaultOption);
}

/** The model that a session reports to be using. */
export function currentModelFromSessionResult(result: Record<string, unknown>): string | null {
  // A selector without a current value does not end the search; the models record may still name
  // one.
  const selected = findModelConfigOption(result['configOptions'])?.currentValue;
  if (selected) return selected;
  const { models } = result;
  return (isRecord(models) && trimmed(models['currentModelId'])) || null;
}

/** The protocol lets an agent group its choices under headings. */
function ungrouped(values: unknown[]): Record<string, unknown>[] {
  return values
    .filter(isRecord)
    .flatMap((value) =>
      Array.isArray(value['options']) ? value['options'].filter(isRecord) : [value],
    );
}

function optionList(
  entries: { id: string; name: string }[],
  current: string | null,
  defaultOption: ModelOption,
): ModelOption[] {
  // The default goes in first and a Map keeps insertion order, so it leads the list. An agent's
  // entry with the same id is skipped below, which also means that the default is not marked as
  // current.
  const options = new Map([[defaultOption.id, defaultOption]]);
  for (const { id, name } of entries) {
    if (!id || options.has(id)) continue;
    // Name "Fast" with id "fast" gives "Fast (fast)"; an empty name, or one equal to the id, gives
    // the id alone.
    const label = name && name !== id ? `${name} (${id})` : id;
    options.set(id, { id, label: id === current ? `${label} \u2022 current` : label });
  }
  return [...options.values()];
}
