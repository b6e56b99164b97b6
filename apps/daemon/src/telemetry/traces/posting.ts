import { setTimeout as delay } from 'node:timers/promises';
import { failureText } from '@vantrel/platform/failure-text';
import { listOf, parseJson, recordOf } from '@vantrel/platform/records';
import type { IngestionEvent } from './payload.ts';
import type { LangfuseSink, RelaySink } from './sink.ts';

/** The words of one sink's warnings. */
interface Labels {
  failed: string;
  unreachable: string;
  eventErrors: string;
}

export function postLangfuseBatch(sink: LangfuseSink, batch: IngestionEvent[]): Promise<void> {
  return postWithRetries(
    `${sink.baseUrl}/api/public/ingestion`,
    { Authorization: sink.authHeader },
    JSON.stringify({ batch }),
    sink,
    { failed: 'Ingestion failed', unreachable: 'Fetch error', eventErrors: 'Per-event errors' },
  );
}

export function postRelayBatch(sink: RelaySink, body: string): Promise<void> {
  return postWithRetries(
    sink.relayUrl,
    { 'X-Vantrel-Telemetry': 'langfuse-ingestion-v1' },
    body,
    sink,
    {
      failed: 'Relay failed',
      unreachable: 'Relay fetch error',
      eventErrors: 'Relay per-event errors',
    },
  );
}

async function postWithRetries(
  url: string,
  headers: Record<string, string>,
  body: string,
  { timeoutMs, retries }: { timeoutMs: number; retries: number },
  labels: Labels,
): Promise<void> {
  for (let attempt = 1; ; attempt++) {
    const isLast = attempt > retries;
    try {
      const response = await globalThis.fetch(url, {
        method: 'POST',
        headers: { ...headers, 'Content-Type': 'application/json' },
        body,
        signal: AbortSignal.timeout(timeoutMs),
      });
      // The status says enough when the body is lost.
      const answer = await response.text().catch(() => '');
      if (response.ok) return warnPerEventErrors(answer, labels.eventErrors);
      if (isLast || !(response.status === 429 || response.status >= 500)) {
        return warn(`${labels.failed} ${response.status}: ${answer.slice(0, 200)}`);
      }
    } catch (error) {
      if (isLast) return warn(`${labels.unreachable}: ${failureText(error)}`);
    }
    await delay(Math.min(250 * attempt, 1000));
  }
}

/** Ingestion may accept a batch and still refuse some of its events. */
export function warnPerEventErrors(body: string, label: string): void {
  // A relay may answer anything.
  const errors = listOf(recordOf(parseJson(body))['errors']);
  if (errors.length === 0) return;
  warn(`${label} (${errors.length}): ${JSON.stringify(errors).slice(0, 500)}`);
}

export function warn(text: string): void {
  console.warn(`[langfuse-trace] ${text}`);
}
