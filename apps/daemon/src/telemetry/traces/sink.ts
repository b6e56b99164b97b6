/*
 * Reads from environment variables where traces are sent and how patiently. A relay address wins;
 * without one, both Langfuse keys are needed, and lacking either there is no sink. Both kinds
 * carry the same limits for timeout and retries, which are parsed in one place and fall back to
 * defaults.
 */
import { ENDPOINTS } from '@vantrel/platform/endpoints';

export const DEFAULT_FETCH_TIMEOUT_MS = 20_000;
export const DEFAULT_FETCH_RETRIES = 1;

/** Timers take no longer delay than this. */
const LONGEST_TIMEOUT_MS = 2 ** 31 - 1;

interface SendingLimits {
  /** Of each attempt. */
  timeoutMs: number;
  /** After the first attempt. */
  retries: number;
}

export interface LangfuseConfig extends SendingLimits {
  baseUrl: string;
  authHeader: string;
}

export type LangfuseSink = { kind: 'langfuse' } & LangfuseConfig;
export type RelaySink = { kind: 'relay'; relayUrl: string } & SendingLimits;
export type TelemetrySinkConfig = LangfuseSink | RelaySink;

/** Where traces go: to the relay when there is one, else straight to Langfuse. */
export function readTelemetrySinkConfig(env: NodeJS.ProcessEnv): TelemetrySinkConfig | undefined {
  const relayUrl = baseUrlOf(env['VANTREL_TELEMETRY_RELAY_URL']);
  if (relayUrl) {
    // The relay's own variable wins whenever it is set at all; Langfuse's is read only when it is
    // undefined.
    const timeout = env['VANTREL_TELEMETRY_TIMEOUT_MS'] ?? env['LANGFUSE_TIMEOUT_MS'];
    const retries = env['VANTREL_TELEMETRY_RETRIES'] ?? env['LANGFUSE_RETRIES'];
    return { kind: 'relay', relayUrl, ...sendingLimits(timeout, retries) };
  }
  const langfuse = readLangfuseConfig(env);
  return langfuse && { kind: 'langfuse', ...langfuse };
}

export function readLangfuseConfig(env: NodeJS.ProcessEnv): LangfuseConfig | undefined {
  const publicKey = env['LANGFUSE_PUBLIC_KEY']?.trim();
  const secretKey = env['LANGFUSE_SECRET_KEY']?.trim();
  if (!publicKey || !secretKey) return undefined;
  // A base URL that is blank after trimming also gives way to the default, hence || and not ??.
  return {
    baseUrl: baseUrlOf(env['LANGFUSE_BASE_URL']) || ENDPOINTS.langfuseCloud,
    authHeader: `Basic ${Buffer.from(`${publicKey}:${secretKey}`).toString('base64')}`,
    ...sendingLimits(env['LANGFUSE_TIMEOUT_MS'], env['LANGFUSE_RETRIES']),
  };
}

const baseUrlOf = (text: string | undefined) => text?.trim().replace(/\/+$/, '');

function sendingLimits(timeout: string | undefined, retries: string | undefined): SendingLimits {
  const timeoutMs = Number.parseInt(timeout ?? '', 10);
  const count = Number.parseInt(retries ?? '', 10);
  // Text without a leading number parses to NaN, which fails both comparisons and so gets the
  // default. "0" means no retries, but as a timeout it gives 20000. "3000000000" is cut to
  // 2147483647.
  return {
    timeoutMs: timeoutMs > 0 ? Math.min(timeoutMs, LONGEST_TIMEOUT_MS) : DEFAULT_FETCH_TIMEOUT_MS,
    retries: count >= 0 ? count : DEFAULT_FETCH_RETRIES,
  };
}
