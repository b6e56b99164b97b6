/** The spec version that manifests and catalogues follow when they name none. */
export const VANTREL_PLUGIN_SPEC_VERSION = '1.0.0';

export const PLUGIN_KINDS = ['skill', 'scenario', 'atom', 'bundle'] as const;

export const TASK_KINDS = [
  'new-generation',
  'code-migration',
  'figma-migration',
  'tune-collab',
] as const;
export type TaskKind = (typeof TASK_KINDS)[number];

export const PLUGIN_SOURCE_KINDS = [
  'bundled',
  'user',
  'project',
  'marketplace',
  'github',
  'url',
  'local',
] as const;

/** Trust of an installed plugin. */
export const TRUST_TIERS = ['bundled', 'trusted', 'restricted'] as const;

/** Trust of the catalogue that a plugin came from. */
export const MARKETPLACE_TRUSTS = ['official', 'trusted', 'restricted'] as const;

/** How long an answer to a surface counts. */
export const SURFACE_PERSIST_TIERS = ['run', 'conversation', 'project'] as const;

export const SURFACE_TIMEOUT_ACTIONS = ['abort', 'default', 'skip'] as const;

/** Also the names under which a run's event stream carries these events. */
export const PLUGIN_AGENT_EVENT_KINDS = [
  'pipeline_stage_started',
  'pipeline_stage_completed',
  'genui_surface_request',
  'genui_surface_response',
  'genui_surface_timeout',
  'genui_state_synced',
] as const;
