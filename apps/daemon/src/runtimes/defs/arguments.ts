import { type BuildArgsOptions, DEFAULT_MODEL_OPTION, type ModelOption } from '../types.ts';

/** The model flag, unless the agent is to use its own default. */
export function modelArguments(options: BuildArgsOptions | undefined): string[] {
  const model = chosen(options?.model);
  return model ? ['--model', model] : [];
}

/** A choice that was made and isn't "default". */
export function chosen(id: string | null | undefined): string | undefined {
  return id && id !== 'default' ? id : undefined;
}

export const nonEmpty = (folders: readonly string[] = []) => folders.filter(Boolean);

/** The flag before each value. */
export const eachWith = (flag: string, values: readonly string[]) =>
  values.flatMap((value) => [flag, value]);

/** The default option, then one a model; an id alone is its own label. */
export function modelOptions(...models: (string | [id: string, label: string])[]): ModelOption[] {
  const options = models.map((model) => {
    const [id, label] = typeof model === 'string' ? [model, model] : model;
    return { id, label };
  });
  return [DEFAULT_MODEL_OPTION, ...options];
}

/** A model list with one id a line; comments and repeats are dropped. */
export function parseLineSeparatedModels(stdout: string): ModelOption[] {
  const ids = stdout
    .split('\n')
    .map((line) => line.trim())
    .filter((line) => line && !line.startsWith('#') && line !== DEFAULT_MODEL_OPTION.id);
  return modelOptions(...new Set(ids));
}
