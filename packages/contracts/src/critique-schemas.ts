/*
 * Checks critique configurations at run time, where the `CritiqueConfig` type can't enforce
 * ranges. Fields have limits of their own, and a final refinement relates the threshold to the
 * scale.
 */
import { z } from 'zod';
import { type CritiqueConfig, FALLBACK_POLICIES, PANELIST_ROLES } from './critique.ts';

const Weight = z.number().min(0).max(1);

export const RoleWeights = z.object({
  designer: Weight,
  critic: Weight,
  brand: Weight,
  a11y: Weight,
  copy: Weight,
});

/** Keeps thresholds that arithmetic has pushed just past the scale. */
const THRESHOLD_TOLERANCE = 1e-9;

/**
 * The annotation ties the schema to the type: leaving out a required field here fails to compile.
 * Unlisted keys are dropped from the parsed result.
 */
export const CritiqueConfigSchema: z.ZodType<CritiqueConfig> = z
  .object({
    enabled: z.boolean(),
    cast: z.array(z.enum(PANELIST_ROLES)).min(1),
    maxRounds: z.int().min(1).max(10),
    scoreScale: z.int().min(1).max(100),
    scoreThreshold: z.number().min(0).max(100),
    weights: RoleWeights,
    perRoundTimeoutMs: z.int().min(1000),
    totalTimeoutMs: z.int().min(1000),
    parserMaxBlockBytes: z.int().min(1024),
    fallbackPolicy: z.enum(FALLBACK_POLICIES),
    protocolVersion: z.int().min(1),
    maxConcurrentRuns: z.int().min(1),
  })
  .refine((config) => config.scoreThreshold <= config.scoreScale + THRESHOLD_TOLERANCE, {
    message: 'scoreThreshold must be <= scoreScale',
    path: ['scoreThreshold'],
  });
