/** Stamped on every event as `event_schema_version`. */
export const EVENT_SCHEMA_VERSION = 1;

export const ANALYTICS_HEADER_ANONYMOUS_ID = 'x-vx-analytics-anonymous-id';
export const ANALYTICS_HEADER_SESSION_ID = 'x-vx-analytics-session-id';
export const ANALYTICS_HEADER_CLIENT_TYPE = 'x-vx-analytics-client-type';
export const ANALYTICS_HEADER_LOCALE = 'x-vx-analytics-locale';
export const ANALYTICS_HEADER_REQUEST_ID = 'x-vx-analytics-request-id';

/**
 * `template` stays `template` here but becomes `from_template` in `CREATE_TABS`, so the two tables
 * can't be merged.
 */
const PROJECT_KINDS = {
  prototype: 'prototype',
  deck: 'slide_deck',
  template: 'template',
  other: 'live_artifact',
  image: 'image',
  video: 'video',
  audio: 'audio',
} as const;

/**
 * `live-artifact` and `other` share one word, so events can't tell these two tabs apart.
 */
const CREATE_TABS = {
  prototype: 'prototype',
  deck: 'slide_deck',
  template: 'from_template',
  'live-artifact': 'live_artifact',
  other: 'live_artifact',
  image: 'image',
  video: 'video',
  audio: 'audio',
} as const;

/**
 * `templates` and `examples` are counted together as `examples`.
 */
const TOP_TABS = {
  designs: 'designs',
  templates: 'examples',
  examples: 'examples',
  'design-systems': 'design_systems',
  'image-templates': 'image_templates',
  'video-templates': 'video_templates',
} as const;

/**
 * Keys must match exactly: `mcpClient` is found, while `mcp-client` falls through to
 * `execution_model`.
 */
const SETTINGS_SECTIONS = {
  execution: 'execution_model',
  media: 'media_providers',
  language: 'language',
  appearance: 'appearance',
  pet: 'pets',
  about: 'about',
  composio: 'integrations',
  integrations: 'integrations',
  mcpClient: 'mcp_client',
  orbit: 'orbit',
  routines: 'routines',
  skills: 'skills',
  designSystems: 'design_systems',
  memory: 'memory',
  privacy: 'privacy',
  notifications: 'notifications',
} as const;

const AGENT_IDS = {
  claude: 'claude_code',
  codex: 'codex_cli',
  devin: 'devin_terminal',
  gemini: 'gemini_cli',
  opencode: 'opencode',
  hermes: 'hermes',
  kimi: 'kimi_cli',
  'cursor-agent': 'cursor_agent',
  qwen: 'qwen_code',
  copilot: 'github_copilot_cli',
  pi: 'pi',
} as const;

const FIDELITIES = { wireframe: 'wireframe', 'high-fidelity': 'high_fidelity' } as const;

/**
 * A renderer missing here isn't an error: `artifactKindToTracking` then goes on to the kind of the
 * file.
 */
const RENDERERS = {
  html: 'html',
  'deck-html': 'html',
  'react-component': 'html',
  markdown: 'markdown',
  svg: 'image',
} as const;

/**
 * Coarser than the kinds themselves: a sketch counts as an image, and four kinds of document as
 * `doc`.
 */
const FILE_KINDS = {
  image: 'image',
  sketch: 'image',
  video: 'video',
  audio: 'audio',
  pdf: 'doc',
  document: 'doc',
  presentation: 'doc',
  spreadsheet: 'doc',
} as const;

// Events carry these fixed words, so that renaming a tab or an agent never splits a statistic.

export const projectKindToTracking = (kind: unknown) => lookUp(PROJECT_KINDS, kind) ?? null;

/**
 * The fallback is itself a real word of the table, so an unknown tab can't be told from
 * `prototype` in the statistics. The same goes for `designs` and `execution_model` below.
 */
export const createTabToTracking = (tab: unknown) => lookUp(CREATE_TABS, tab) ?? 'prototype';

export const topTabToTracking = (tab: unknown) => lookUp(TOP_TABS, tab) ?? 'designs';

export const settingsSectionToTracking = (section: unknown) =>
  lookUp(SETTINGS_SECTIONS, section) ?? 'execution_model';

/**
 * A missing id and an unlisted agent both end up as `other`.
 */
export const agentIdToTracking = (agentId: unknown) => lookUp(AGENT_IDS, agentId) ?? 'other';

export const fidelityToTracking = (fidelity: unknown) =>
  lookUp(FIDELITIES, fidelity) ?? 'not_applicable';

/**
 * Only the exact text `daemon` means the local one; anything else, undefined included, counts as
 * `byok`.
 */
export const executionModeToTracking = (mode: unknown) =>
  mode === 'daemon' ? 'local_cli' : 'byok';

/** The renderer decides where it is known, else the kind of the file. */
export const artifactKindToTracking = (artifact: { rendererId?: unknown; fileKind?: unknown }) =>
  lookUp(RENDERERS, artifact.rendererId) ?? lookUp(FILE_KINDS, artifact.fileKind) ?? 'unknown';

/**
 * Returns undefined instead of choosing a fallback, which each caller adds with `??`. `Word` is
 * inferred from the table, so results keep their literal types rather than widening to string.
 */
function lookUp<Word extends string>(
  words: Readonly<Record<string, Word>>,
  name: unknown,
): Word | undefined {
  // The own-key test keeps inherited names such as `constructor` from returning a function, which
  // `??` would let through.
  return typeof name === 'string' && Object.hasOwn(words, name) ? words[name] : undefined;
}
