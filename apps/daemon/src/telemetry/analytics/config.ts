/*
 * Decides whether analytics is on and with which key and host. The environment is read first, and
 * without a key the settings are not even opened; with one, the consent stored in the settings has
 * the last word.
 */
import { ENDPOINTS } from '@vantrel/platform/endpoints';
import { textOf } from '@vantrel/platform/records';
import { readAppConfig } from '../../settings/app-config.ts';
import { hasMetricsConsent } from '../consent.ts';

export interface PosthogConfig {
  key: string;
  host: string;
}

export type AnalyticsPublicConfig =
  | { enabled: false; key: null; host: null }
  | { enabled: true; key: string; host: string; installationId: string | null };

const DISABLED = { enabled: false, key: null, host: null } as const;

export function readPosthogConfig(env: NodeJS.ProcessEnv): PosthogConfig | undefined {
  const key = env['POSTHOG_KEY']?.trim();
  if (!key) return undefined;
  // Trimming comes first, since a trailing space would keep the pattern from reaching the slashes
  // at the end.
  const host = env['POSTHOG_HOST']?.trim().replace(/\/+$/, '');
  // A host of blanks or slashes alone is an empty string by now, not undefined, so it takes ||
  // rather than ?? to fall back to the default.
  return { key, host: host || ENDPOINTS.posthogCloud };
}

/** What the environment allows; the user's consent comes on top. */
export function readPublicConfigResponse(env: NodeJS.ProcessEnv) {
  const config = readPosthogConfig(env);
  return config ? ({ enabled: true, ...config } as const) : DISABLED;
}

export async function readAnalyticsConfig(
  dataDir: string,
  env: NodeJS.ProcessEnv = process.env,
): Promise<AnalyticsPublicConfig> {
  const config = readPublicConfigResponse(env);
  if (!config.enabled) return DISABLED;
  try {
    const settings = await readAppConfig(dataDir);
    if (!hasMetricsConsent(settings)) return DISABLED;
    return { ...config, installationId: textOf(settings.installationId) ?? null };
  } catch {
    // Settings that can't be read hold no consent.
    return DISABLED;
  }
}
