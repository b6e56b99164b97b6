import { failureMessage } from '@vantrel/platform/failure-text';
import { isRecord, recordOf, textOf } from '@vantrel/platform/records';
import type { Redaction } from '@vantrel/platform/secret-redaction';
import type { ConnectionTestKind } from './result.ts';
import { isLikelyModelErrorText } from './smoke-reply.ts';

export const ERROR_DETAIL_CHARS = 240;

/** What a provider's error status means; `detail` tells a missing model from a wrong address. */
export function statusToKind(status: number, detail = ''): ConnectionTestKind {
  if (status === 401) return 'auth_failed';
  if (status === 403) return 'forbidden';
  if (status === 404)
    return isLikelyModelErrorText(detail) ? 'not_found_model' : 'invalid_base_url';
  if (status === 429) return 'rate_limited';
  return status >= 500 ? 'upstream_unavailable' : 'unknown';
}

const UNREACHABLE: readonly unknown[] = [
  'ENOTFOUND',
  'EAI_AGAIN',
  'ECONNREFUSED',
  'ECONNRESET',
  'ETIMEDOUT',
  'EHOSTUNREACH',
  'ENETUNREACH',
  'CERT_HAS_EXPIRED',
  'UNABLE_TO_VERIFY_LEAF_SIGNATURE',
  // The HTTP client's own: it gives up connecting before the system does, and a closed connection.
  'UND_ERR_CONNECT_TIMEOUT',
  'UND_ERR_SOCKET',
];

export function networkErrorToKind(error: unknown): ConnectionTestKind {
  if (!(error instanceof Error)) return 'unknown';
  if (error.name === 'AbortError' || error.name === 'TimeoutError') return 'timeout';
  const cause = isRecord(error.cause) ? error.cause : error;
  return 'code' in cause && UNREACHABLE.includes(cause.code) ? 'invalid_base_url' : 'unknown';
}

/** The HTTP client says just "fetch failed" and keeps the reason in the cause. */
export function requestFailureMessage(error: unknown): string {
  const message = failureMessage(error);
  const cause = error instanceof Error && isRecord(error.cause) ? error.cause : {};
  const reason = textOf(cause['message']) ?? textOf(cause['code']);
  return reason ? `${message}: ${reason}` : message;
}

/** What a provider's error reply says, without secrets. */
export function extractProviderErrorDetail(
  reply: unknown,
  rawText: string,
  clean: Redaction,
): string {
  const { error, message } = recordOf(reply);
  if (typeof error === 'string') return clean(error);
  const said = [recordOf(error)['message'], message].find(
    (text) => typeof text === 'string' && text.trim() !== '',
  );
  return said ? clean(said) : clean(rawText).trim().slice(0, ERROR_DETAIL_CHARS);
}
