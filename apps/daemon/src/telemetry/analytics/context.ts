import type { IncomingHttpHeaders } from 'node:http';
import {
  ANALYTICS_HEADER_ANONYMOUS_ID,
  ANALYTICS_HEADER_CLIENT_TYPE,
  ANALYTICS_HEADER_LOCALE,
  ANALYTICS_HEADER_REQUEST_ID,
  ANALYTICS_HEADER_SESSION_ID,
} from '@vantrel/contracts/analytics';

/** Who caused an event, as the user interface tells it with each request. */
export interface AnalyticsContext {
  anonymousId: string;
  sessionId: string;
  clientType: 'web' | 'desktop';
  locale: string;
  requestId?: string;
}

/** None for a request whose client takes no part in analytics. */
export function readAnalyticsContext({
  headers,
}: {
  headers: IncomingHttpHeaders;
}): AnalyticsContext | undefined {
  const header = (name: string) => [headers[name]].flat()[0]?.trim() || undefined;
  const anonymousId = header(ANALYTICS_HEADER_ANONYMOUS_ID);
  if (!anonymousId) return undefined;
  const requestId = header(ANALYTICS_HEADER_REQUEST_ID);
  return {
    anonymousId,
    sessionId: header(ANALYTICS_HEADER_SESSION_ID) ?? anonymousId,
    clientType: header(ANALYTICS_HEADER_CLIENT_TYPE) === 'desktop' ? 'desktop' : 'web',
    locale: header(ANALYTICS_HEADER_LOCALE) ?? 'en',
    ...(requestId ? { requestId } : {}),
  };
}
