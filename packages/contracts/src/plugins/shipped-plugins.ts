/*
 * Maps project kinds, task kinds and share actions to the ids of plugins. Both lookup functions go
 * through pluginIdFor, which answers null for a key that its table doesn't have.
 */
import type { TaskKind } from './vocabulary.ts';

/**
 * The lookups below don't return this id for an unknown kind; falling back is left to their
 * callers.
 */
export const DEFAULT_UNSELECTED_SCENARIO_PLUGIN_ID = 'vx-default';

/** The plugin of a new project or run that names none, by project kind. */
export const DEFAULT_SCENARIO_PLUGIN_BY_KIND = {
  prototype: 'example-web-prototype',
  deck: 'example-simple-deck',
  template: 'vx-new-generation',
  image: 'vx-media-generation',
  video: 'vx-media-generation',
  audio: 'vx-media-generation',
  other: 'vx-new-generation',
} as const;

/**
 * `satisfies` makes a new task kind fail to compile until it has a plugin here, while `as const`
 * keeps the ids as literal types.
 */
export const DEFAULT_SCENARIO_PLUGIN_BY_TASK_KIND = {
  'new-generation': 'vx-new-generation',
  'figma-migration': 'vx-figma-migration',
  'code-migration': 'vx-code-migration',
  'tune-collab': 'vx-tune-collab',
} as const satisfies Record<TaskKind, string>;

export function defaultScenarioPluginIdForKind(kind: string | null | undefined): string | null {
  return pluginIdFor(DEFAULT_SCENARIO_PLUGIN_BY_KIND, kind);
}

export function defaultScenarioPluginIdForTaskKind(
  taskKind: string | null | undefined,
): string | null {
  return pluginIdFor(DEFAULT_SCENARIO_PLUGIN_BY_TASK_KIND, taskKind);
}

/**
 * The type is derived from this list, so a new action also needs its plugin in the table below.
 */
export const PLUGIN_SHARE_ACTIONS = ['publish-github', 'contribute-vantrel'] as const;
export type PluginShareAction = (typeof PLUGIN_SHARE_ACTIONS)[number];

/** The shipped plugins that carry the share actions out. */
export const PLUGIN_SHARE_ACTION_PLUGIN_IDS = {
  'publish-github': 'vx-plugin-publish-github',
  'contribute-vantrel': 'vx-plugin-contribute-vantrel',
} as const satisfies Record<PluginShareAction, string>;

function pluginIdFor(
  pluginIds: Readonly<Record<string, string>>,
  key: string | null | undefined,
): string | null {
  // Undefined, null and the empty string stop at `key`. `Object.hasOwn` then keeps out inherited
  // names such as "toString".
  return key && Object.hasOwn(pluginIds, key) ? (pluginIds[key] ?? null) : null;
}
