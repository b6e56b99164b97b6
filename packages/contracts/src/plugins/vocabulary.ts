/** The spec version that manifests and catalogues follow when they name none. */
export const VANTREL_PLUGIN_SPEC_VERSION = '1.0.0';

export const PLUGIN_KINDS = ['skill', 'scenario', 'atom', 'bundle'] as const;
export type PluginKind = (typeof PLUGIN_KINDS)[number];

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
export type PluginSourceKind = (typeof PLUGIN_SOURCE_KINDS)[number];

/** Trust of an installed plugin. */
export const TRUST_TIERS = ['bundled', 'trusted', 'restricted'] as const;
export type TrustTier = (typeof TRUST_TIERS)[number];

/** Trust of the catalogue that a plugin came from. */
export const MARKETPLACE_TRUSTS = ['official', 'trusted', 'restricted'] as const;
export type MarketplaceTrust = (typeof MARKETPLACE_TRUSTS)[number];

/** How long an answer to a surface counts. */
export const SURFACE_PERSIST_TIERS = ['run', 'conversation', 'project'] as const;
export type SurfacePersistTier = (typeof SURFACE_PERSIST_TIERS)[number];

export const SURFACE_TIMEOUT_ACTIONS = ['abort', 'default', 'skip'] as const;
export type SurfaceTimeoutAction = (typeof SURFACE_TIMEOUT_ACTIONS)[number];

/** Also the names under which a run's event stream carries these events. */
export const PLUGIN_AGENT_EVENT_KINDS = [
  'pipeline_stage_started',
  'pipeline_stage_completed',
  'genui_surface_request',
  'genui_surface_response',
  'genui_surface_timeout',
  'genui_state_synced',
] as const;
export type PluginAgentEventKind = (typeof PLUGIN_AGENT_EVENT_KINDS)[number];
