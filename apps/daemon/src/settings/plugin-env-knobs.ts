export type PluginEnvKnobs = {
  /** The repeat cap of one pipeline stage. */
  maxDevloopIterations: number;
  /** After how many days a snapshot that no run references expires; 0: never. */
  snapshotUnreferencedTtlDays: number;
  /** The age limit of the periodic snapshot sweep; null or 0: none. */
  snapshotRetentionDays: number | null;
  /** 0 turns the sweep off. */
  snapshotGcIntervalMs: number;
};

/** Read anew at every call, so that a change of the environment counts at once. */
export function readPluginEnvKnobs(env: NodeJS.ProcessEnv = process.env): PluginEnvKnobs {
  return {
    maxDevloopIterations: wholeNumber(env['VX_MAX_DEVLOOP_ITERATIONS']) ?? 10,
    snapshotUnreferencedTtlDays: wholeNumber(env['VX_SNAPSHOT_UNREFERENCED_TTL_DAYS']) ?? 30,
    snapshotRetentionDays: wholeNumber(env['VX_SNAPSHOT_RETENTION_DAYS']) ?? null,
    snapshotGcIntervalMs: wholeNumber(env['VX_SNAPSHOT_GC_INTERVAL_MS']) ?? 6 * 60 * 60 * 1000,
  };
}

function wholeNumber(text: string | undefined): number | undefined {
  const value = text?.trim() ? Number(text) : Number.NaN;
  return Number.isFinite(value) && value >= 0 ? Math.floor(value) : undefined;
}
