/*
 * Fetches a provider's model list and reports it in the same result form as a connection test.
 * Protocol and address are checked first, so a refusal there costs no request and starts no timer.
 * After that, one time limit covers both the fetch and the reading of the body, and readModelList
 * turns the answer into an outcome. Expected failures come back as results with a kind, not as
 * exceptions.
 */
import { isLoopbackApiHost, validateBaseUrl } from '@vantrel/contracts/base-url';
import { bodyText } from '@vantrel/platform/fetch-within';
import { type Redaction, redactionOf } from '@vantrel/platform/secret-redaction';
import type { ProviderProtocol } from '../protocols.ts';
import {
  extractProviderErrorDetail,
  networkErrorToKind,
  requestFailureMessage,
  statusToKind,
} from './failures.ts';
import { extractModels, providerModelsHeaders, providerModelsUrl } from './model-list.ts';
import { parseReply } from './parsed-reply.ts';
import { type ConnectionTestResult, elapsedSince } from './result.ts';
import { limitedSignal } from './time-limits.ts';

const PROVIDER_MODELS_TIMEOUT_MS = 12_000;

export interface ModelListingInput {
  protocol: ProviderProtocol;
  baseUrl: string;
  apiKey: string;
  signal?: AbortSignal;
}

/**
 * Leaves out the two members that `result` fills in itself, so `ok` can't disagree with `kind`.
 */
type Outcome = Omit<ConnectionTestResult, 'ok' | 'latencyMs'>;

/** Asks a provider which models its user can choose from. */
export async function listProviderModels(input: ModelListingInput): Promise<ConnectionTestResult> {
  const start = performance.now();
  const { protocol, baseUrl, apiKey } = input;
  const clean = redactionOf(apiKey);
  // The default latency is measured when `result` is called; an answered request passes in its own
  // earlier reading.
  const result = (outcome: Outcome, latencyMs = elapsedSince(start)): ConnectionTestResult => ({
    ok: outcome.kind === 'success',
    latencyMs,
    ...outcome,
  });

  if (protocol === 'azure') {
    return result({
      kind: 'unsupported_protocol',
      detail: 'Azure OpenAI deployment discovery is not supported from the inference endpoint.',
    });
  }
  const { parsed, error, forbidden } = validateBaseUrl(baseUrl);
  if (!parsed) return result({ kind: forbidden ? 'forbidden' : 'invalid_base_url', detail: error });
  let url: string;
  try {
    // For Google this address contains the key, so the log lines below name only the host.
    url = providerModelsUrl(protocol, baseUrl, apiKey);
  } catch (failure) {
    return result({ kind: 'unsupported_protocol', detail: requestFailureMessage(failure) });
  }

  const limit = limitedSignal(PROVIDER_MODELS_TIMEOUT_MS, input.signal);
  try {
    // A redirect makes the fetch fail, so the key is not carried on to another address. The
    // headers are built inside the try block because keyHeaders raises for a key that can't be
    // sent.
    const response = await globalThis.fetch(url, {
      headers: providerModelsHeaders(protocol, apiKey),
      redirect: 'error',
      signal: limit.signal,
    });
    // Read before the body, so that a long list doesn't count as latency.
    const latencyMs = elapsedSince(start);
    const outcome = readModelList(protocol, response.status, await bodyText(response), clean);
    const count = outcome.models?.length ?? 0;
    console.info(
      `[provider:models] ${protocol} ${parsed.host} ${outcome.kind} ${count} models ${latencyMs}ms`,
    );
    return result(outcome, latencyMs);
  } catch (failure) {
    const kind = networkErrorToKind(failure);
    const detail = clean(requestFailureMessage(failure));
    const place = isLoopbackApiHost(parsed.hostname) ? 'local' : 'remote';
    console.warn(
      `[provider:models] ${protocol} ${place} ${parsed.host} ${kind} ${elapsedSince(start)}ms ${detail}`,
    );
    return result({ kind, detail });
  } finally {
    // Only now is the body read or given up; clearing sooner would leave a stalled body without a
    // limit.
    limit.clear();
  }
}

function readModelList(
  protocol: ProviderProtocol,
  status: number,
  body: string,
  clean: Redaction,
): Outcome {
  // Parsed before the status is looked at, because error replies often carry their reason as JSON.
  // If they don't, the detail is the cleaned text, and for a body of mere blanks the parser's
  // message.
  const { reply, failure } = parseReply(body, clean);
  if (status < 200 || status > 299) {
    const detail = extractProviderErrorDetail(reply, body, clean) || failure || '';
    // No detail is passed to statusToKind, so a 404 here means 'invalid_base_url': this request
    // asks for no particular model.
    return { kind: statusToKind(status), status, detail };
  }
  if (failure !== undefined) return { kind: 'unknown', status, detail: failure };
  const models = extractModels(protocol, reply);
  if (models.length > 0) return { kind: 'success', status, models };
  const detail = 'Provider returned no usable text-generation models.';
  return { kind: 'no_models', status, detail };
}
