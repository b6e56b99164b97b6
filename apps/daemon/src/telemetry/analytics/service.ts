import { EVENT_SCHEMA_VERSION } from '@vantrel/contracts/analytics';
import type { PostHog } from 'posthog-node';
import { readAppConfig } from '../../settings/app-config.ts';
import { hasMetricsConsent } from '../consent.ts';
import { type PosthogConfig, readPosthogConfig } from './config.ts';
import type { AnalyticsContext } from './context.ts';

export interface AnalyticsEvent {
  name: string;
  context: AnalyticsContext;
  appVersion: string;
  properties: Record<string, unknown>;
  /** The same event sent with the same id by the user interface counts once. */
  insertId: string;
}

export interface AnalyticsService {
  /** Sends the event in the background, if the user agreed. */
  capture(event: AnalyticsEvent): void;
  /** Completes when the events still held were handed over, or after a few seconds. */
  shutdown(): Promise<void>;
}

const FLUSH_INTERVAL_MS = 1000;
/** An unreachable service must not keep the daemon from ending. */
const SHUTDOWN_TIMEOUT_MS = 3000;

export const NOOP_SERVICE: AnalyticsService = { capture() {}, async shutdown() {} };

export function createAnalyticsService(
  dataDir: string,
  env: NodeJS.ProcessEnv = process.env,
): AnalyticsService {
  const config = readPosthogConfig(env);
  if (!config) return NOOP_SERVICE;
  const consented = async () => hasMetricsConsent(await readAppConfig(dataDir));
  const underway = new Set<Promise<void>>();
  let client: Promise<PostHog> | undefined;

  const send = async (event: AnalyticsEvent): Promise<void> => {
    if (!(await consented())) return;
    client ??= connect(config, consented);
    (await client).capture({
      distinctId: event.context.anonymousId,
      event: event.name,
      properties: eventProperties(event),
    });
  };

  return {
    capture(event) {
      // Statistics are never worth a word to the user: what fails is dropped.
      const sending = send(event).catch(() => {});
      underway.add(sending);
      void sending.then(() => underway.delete(sending));
    },
    async shutdown() {
      await Promise.all(underway);
      await client?.then((posthog) => posthog.shutdown(SHUTDOWN_TIMEOUT_MS)).catch(() => {});
    },
  };
}

async function connect(
  { key, host }: PosthogConfig,
  consented: () => Promise<boolean>,
): Promise<PostHog> {
  const { PostHog } = await import('posthog-node');
  const posthog = new PostHog(key, {
    host,
    flushAt: 1,
    flushInterval: FLUSH_INTERVAL_MS,
    // One small event a request.
    disableCompression: true,
    // The client keeps what it could not send and tries again, maybe after the user's consent ended.
    fetch: async (url, options) =>
      (await consented()) ? globalThis.fetch(url, options) : new Response(null, { status: 403 }),
  });
  // With a listener, the client prints no warnings.
  posthog.on('error', () => {});
  return posthog;
}

function eventProperties({ context, appVersion, properties, insertId }: AnalyticsEvent) {
  return {
    ...properties,
    event_id: insertId,
    event_schema_version: EVENT_SCHEMA_VERSION,
    ui_version: appVersion,
    app_version: appVersion,
    session_id: context.sessionId,
    anonymous_id: context.anonymousId,
    client_type: context.clientType,
    locale: context.locale,
    ...(context.requestId ? { request_id: context.requestId } : {}),
    $insert_id: insertId,
  };
}
