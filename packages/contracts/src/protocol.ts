/** Spelled "cancelled" here, while chat runs end as "canceled". */
export const TASK_STATES = [
  'queued',
  'starting',
  'running',
  'succeeded',
  'failed',
  'cancelled',
] as const;

export const CHAT_SSE_PROTOCOL_VERSION = 1;
export const PROXY_SSE_PROTOCOL_VERSION = 1;
export const FINALIZE_SCHEMA_VERSION = 1;

/** In the order in which prompts group them. */
export const MEMORY_TYPES = ['user', 'feedback', 'project', 'reference'] as const;
export type MemoryType = (typeof MEMORY_TYPES)[number];

/** Most sources of a web research request, by depth, when the request sets no limit. */
export const RESEARCH_DEFAULT_MAX_SOURCES = { shallow: 5, medium: 12, deep: 30 } as const;

/** Limits of JSON that live artifacts and connector tools take; a value at a limit passes. */
export const LIVE_ARTIFACT_BOUNDED_JSON_CONSTRAINTS = {
  /** The root container is at depth 1. */
  maxDepth: 8,
  maxObjectKeys: 100,
  maxArrayLength: 500,
  /** UTF-16 code units of one text. */
  maxStringLength: 16 * 1024,
  /** UTF-8 bytes of the whole value as compact JSON. */
  maxSerializedBytes: 256 * 1024,
} as const;
