/*
 * Turns a finished run into one batch of trace events and hands it to the relay or to Langfuse.
 * Consent comes first and the sink second, so no payload is built without both. The serialized
 * batch is then measured before anything is sent.
 */
import { failureText } from '@vantrel/platform/failure-text';
import { hasTraceConsent } from '../consent.ts';
import { buildTracePayload, type IngestionEvent } from './payload.ts';
import { postLangfuseBatch, postRelayBatch, warn } from './posting.ts';
import { readTelemetrySinkConfig } from './sink.ts';
import type { RunTraceContext } from './trace-context.ts';

export const HARD_BATCH_MAX_BYTES = 1024 * 1024;

/**
 * Kept for the life of the module, so later runs without a sink return silently.
 */
let warnedOfMissingSink = false;

/** Sends the trace of a finished run if the user agreed; what goes wrong is one warning. */
export async function reportRunCompleted(
  context: RunTraceContext,
  env: NodeJS.ProcessEnv = process.env,
): Promise<void> {
  if (!hasTraceConsent({ telemetry: context.prefs })) return;
  const sink = readTelemetrySinkConfig(env);
  if (!sink) {
    if (warnedOfMissingSink) return;
    warnedOfMissingSink = true;
    return warn(
      'Telemetry metrics are enabled but no relay or Langfuse credentials are configured',
    );
  }
  let batch: IngestionEvent[];
  try {
    batch = buildTracePayload(context);
  } catch (error) {
    return warn(`Payload build error: ${failureText(error)}`);
  }
  const body = JSON.stringify({ batch });
  const size = Buffer.byteLength(body);
  // The limit counts UTF-8 bytes, not characters: "é" weighs two. Exactly 1048576 bytes still
  // pass.
  if (size > HARD_BATCH_MAX_BYTES) {
    return warn(
      `Batch too large (${size}B > ${HARD_BATCH_MAX_BYTES}B), dropping trace ${context.run.runId}`,
    );
  }
  if (sink.kind === 'relay') await postRelayBatch(sink, body);
  else await postLangfuseBatch(sink, batch);
}
