import type { ModelOption } from '../../runtimes/types.ts';

export type ConnectionTestKind =
  | 'success'
  | 'auth_failed'
  | 'forbidden'
  | 'not_found_model'
  | 'invalid_base_url'
  | 'rate_limited'
  | 'upstream_unavailable'
  | 'timeout'
  | 'unknown'
  | 'agent_not_installed'
  | 'agent_spawn_failed'
  | 'agent_auth_required'
  | 'invalid_model_id'
  | 'unsupported_protocol'
  | 'no_models';

/** What every check of a provider or an agent ends with, passed or not. */
export interface ConnectionTestResult {
  ok: boolean;
  kind: ConnectionTestKind;
  /** Until the outcome was known; for an answered request, until its headers arrived. */
  latencyMs: number;
  model?: string;
  /** HTTP status, when the provider answered. */
  status?: number;
  detail?: string;
  /** The beginning of the reply, when the check passed. */
  sample?: string;
  agentName?: string;
  configuredExecutablePath?: string;
  detectedExecutablePath?: string;
  usedExecutablePath?: string;
  usedExecutableSource?: 'configured' | 'fallback_invalid' | 'fallback_failed';
  models?: ModelOption[];
}

/** Milliseconds since a reading of `performance.now()`. */
export const elapsedSince = (start: number) => Math.round(performance.now() - start);
