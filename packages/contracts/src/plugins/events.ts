import { z } from 'zod';
import { SURFACE_PERSIST_TIERS, SURFACE_TIMEOUT_ACTIONS } from './vocabulary.ts';

// Times are milliseconds since the epoch.

const Stage = {
  runId: z.string(),
  snapshotId: z.string(),
  stageId: z.string(),
  /** Counted from 0. */
  iteration: z.int().min(0),
};

export const PluginPipelineStageEventSchema = z.discriminatedUnion('kind', [
  z.object({ kind: z.literal('pipeline_stage_started'), ...Stage, startedAt: z.number() }),
  z.object({
    kind: z.literal('pipeline_stage_completed'),
    ...Stage,
    completedAt: z.number(),
    /** The stage is done and doesn't repeat. */
    converged: z.boolean().optional(),
    diffSummary: z.string().optional(),
  }),
]);

const Surface = { surfaceId: z.string(), runId: z.string() };

export const GenUISurfaceEventSchema = z.discriminatedUnion('kind', [
  z.object({
    kind: z.literal('genui_surface_request'),
    ...Surface,
    payload: z.unknown(),
    requestedAt: z.number(),
  }),
  z.object({
    kind: z.literal('genui_surface_response'),
    ...Surface,
    value: z.unknown(),
    respondedAt: z.number(),
    /** "auto": a prefilled answer. "cache": an earlier answer of the conversation or project. */
    respondedBy: z.enum(['user', 'agent', 'auto', 'cache']),
  }),
  z.object({
    kind: z.literal('genui_surface_timeout'),
    ...Surface,
    resolution: z.enum(SURFACE_TIMEOUT_ACTIONS),
  }),
  z.object({
    kind: z.literal('genui_state_synced'),
    ...Surface,
    persistTier: z.enum(SURFACE_PERSIST_TIERS),
  }),
]);

/** What a plugin's pipeline and surfaces add to the event stream of a run. */
export const PluginAgentEventSchema = z.discriminatedUnion('kind', [
  PluginPipelineStageEventSchema,
  GenUISurfaceEventSchema,
]);
