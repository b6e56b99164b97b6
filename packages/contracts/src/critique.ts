/** The designer drafts and doesn't score; the others each score what they are named after. */
export const PANELIST_ROLES = ['designer', 'critic', 'brand', 'a11y', 'copy'] as const;
export type PanelistRole = (typeof PANELIST_ROLES)[number];

/** What ships when a run ends without a valid ship block. */
export const FALLBACK_POLICIES = ['ship_best', 'ship_last', 'fail'] as const;
export type FallbackPolicy = (typeof FALLBACK_POLICIES)[number];

export const ROUND_DECISIONS = ['continue', 'ship'] as const;
export type RoundDecision = (typeof ROUND_DECISIONS)[number];

export const SHIP_STATUSES = ['shipped', 'below_threshold', 'timed_out', 'interrupted'] as const;
export type ShipStatus = (typeof SHIP_STATUSES)[number];

export const DEGRADED_REASONS = [
  'malformed_block',
  'oversize_block',
  'adapter_unsupported',
  'protocol_version_mismatch',
  'missing_artifact',
] as const;
export type DegradedReason = (typeof DEGRADED_REASONS)[number];

export const FAILED_CAUSES = [
  'cli_exit_nonzero',
  'per_round_timeout',
  'total_timeout',
  'orchestrator_internal',
] as const;
export type FailedCause = (typeof FAILED_CAUSES)[number];

export const PARSER_WARNING_KINDS = [
  'weak_debate',
  'unknown_role',
  'score_clamped',
  'composite_mismatch',
  'duplicate_ship',
] as const;
export type ParserWarningKind = (typeof PARSER_WARNING_KINDS)[number];

/** How a stored critique run can have ended; while it lasts its status is "running". */
export const CRITIQUE_RUN_STATUSES = [...SHIP_STATUSES, 'degraded', 'failed', 'legacy'] as const;

export const CRITIQUE_PROTOCOL_VERSION = 1;

/** Weight of each role's score in a round's composite, from 0 to 1; the sum is free. */
export type RoleWeights = Record<PanelistRole, number>;

export type CritiqueConfig = {
  enabled: boolean;
  cast: PanelistRole[];
  maxRounds: number;
  /** Scores run from 0 to this. */
  scoreScale: number;
  /** The composite that a round needs to ship. */
  scoreThreshold: number;
  weights: RoleWeights;
  perRoundTimeoutMs: number;
  totalTimeoutMs: number;
  /** UTF-8 bytes of one protocol block. */
  parserMaxBlockBytes: number;
  fallbackPolicy: FallbackPolicy;
  protocolVersion: number;
  maxConcurrentRuns: number;
};

/** A fresh record each time, which the caller may change. */
export function defaultCritiqueConfig(): CritiqueConfig {
  return {
    enabled: false,
    cast: [...PANELIST_ROLES],
    maxRounds: 3,
    scoreScale: 10,
    scoreThreshold: 8,
    weights: { designer: 0, critic: 0.4, brand: 0.2, a11y: 0.2, copy: 0.2 },
    perRoundTimeoutMs: 90_000,
    totalTimeoutMs: 240_000,
    parserMaxBlockBytes: 256 * 1024,
    fallbackPolicy: 'ship_best',
    protocolVersion: CRITIQUE_PROTOCOL_VERSION,
    maxConcurrentRuns: 4,
  };
}
