/*
 * Tests a provider's configuration by sending it one small chat request. The address is validated
 * and the call built before any traffic; a local OpenAI-style server is then asked for its model
 * list, and only if that raises no objection does the smoke request go out. Both requests share
 * one signal and one start time, so the limit and the latency cover the check as a whole.
 * judgeSmokeAnswer supplies the verdict, which is logged and returned with the model's name.
 */
import { isLoopbackApiHost, validateBaseUrl } from '@vantrel/contracts/base-url';
import { bodyText } from '@vantrel/platform/fetch-within';
import { recordOf, recordsOf, textOf } from '@vantrel/platform/records';
import { type Redaction, redactionOf } from '@vantrel/platform/secret-redaction';
import { appendVersionedApiPath } from '../addresses.ts';
import { keyHeaders } from '../headers.ts';
import { judgeSmokeAnswer, type SmokeVerdict } from './completion.ts';
import { networkErrorToKind, requestFailureMessage } from './failures.ts';
import { buildProviderCall, type ProviderCall, type ProviderTestInput } from './provider-call.ts';
import { type ConnectionTestResult, elapsedSince } from './result.ts';
import { isSmokeOkReply } from './smoke-reply.ts';
import { limitedSignal, providerTimeoutMs } from './time-limits.ts';

const LOGGED_BODY_CHARS = 200;

/** Sends a provider one small request, the way a run would, and tells what came of it. */
export async function testProviderConnection(
  input: ProviderTestInput,
): Promise<ConnectionTestResult> {
  const start = performance.now();
  const { protocol, model } = input;
  const clean = redactionOf(input.apiKey);
  // For failures before any answer, which is why it sets no status.
  const refuse = (kind: ConnectionTestResult['kind'], detail: string): ConnectionTestResult => ({
    ok: false,
    kind,
    latencyMs: elapsedSince(start),
    model,
    detail,
  });

  const { parsed, error, forbidden } = validateBaseUrl(input.baseUrl);
  if (!parsed) return refuse(forbidden ? 'forbidden' : 'invalid_base_url', error);
  let call: ProviderCall;
  try {
    // Built before the timer starts. An unsendable key is thus reported as 'unknown' without any
    // contact with the provider.
    call = buildProviderCall(input);
  } catch (failure) {
    return refuse('unknown', clean(requestFailureMessage(failure)));
  }

  const local = isLoopbackApiHost(parsed.hostname);
  const limit = limitedSignal(providerTimeoutMs(), input.signal);
  try {
    // Only local servers are asked for their list, and only for the OpenAI protocol, since the
    // check reads that protocol's `/models` format.
    const missing =
      local && protocol === 'openai'
        ? await validateLocalOpenAiModel(input, limit.signal, start)
        : undefined;
    if (missing) return missing;
    // Only a local server is held to the name it answers with. A hosted service may answer an
    // alias with the name of a dated version.
    const answer = await sendSmokeRequest(call, limit.signal, start, clean, (status, body) =>
      judgeSmokeAnswer(status, body, { protocol, model, enforceResponseModel: local }, clean),
    );
    logOutcome(`${protocol} ${parsed.host} model=${clean(model)}`, answer);
    // `answer` is spread last and brings kind, latency and, where known, status, detail and
    // sample.
    return { ok: answer.kind === 'success', model, ...answer };
  } finally {
    limit.clear();
  }
}

type SmokeOutcome = SmokeVerdict & { latencyMs: number; status?: number };

async function sendSmokeRequest(
  call: ProviderCall,
  signal: AbortSignal,
  start: number,
  clean: Redaction,
  judge: (status: number, body: string) => SmokeVerdict,
): Promise<SmokeOutcome> {
  // Covers the body as well as the fetch, so a limit that fires in mid-body also becomes a
  // 'timeout' result. In that case the latency is the whole time spent, not the time to the
  // headers.
  try {
    const response = await globalThis.fetch(call.url, {
      method: 'POST',
      headers: call.headers,
      body: JSON.stringify(call.body),
      redirect: 'error',
      signal,
    });
    const latencyMs = elapsedSince(start);
    const { ok, status } = response;
    // An error status says enough when its body can't be read.
    const body = ok ? await bodyText(response) : await bodyText(response).catch(() => '');
    const verdict = judge(status, body);
    // A 2xx that is no completion. Error statuses are left out, as their detail already carries
    // the text.
    if (ok && verdict.kind === 'unknown') {
      // Often the page of something else than a provider, which its beginning names.
      const beginning = clean(body).slice(0, LOGGED_BODY_CHARS);
      console.warn(`[test:provider] unexpected_sample: ${beginning}`);
    }
    return { latencyMs, status, ...verdict };
  } catch (error) {
    return {
      kind: networkErrorToKind(error),
      latencyMs: elapsedSince(start),
      detail: clean(requestFailureMessage(error)),
    };
  }
}

/**
 * Servers on this machine tend to answer for any model, so their list is asked first. Gives a
 * result only when the list is there and lacks the model.
 */
export async function validateLocalOpenAiModel(
  { baseUrl, apiKey, model }: ProviderTestInput,
  signal: AbortSignal,
  start: number,
): Promise<ConnectionTestResult | undefined> {
  // Each failure in here leaves the decision to the smoke request. If the shared limit ran out
  // meanwhile, that request fails at once with the aborted signal and reports the timeout.
  try {
    const response = await globalThis.fetch(appendVersionedApiPath(baseUrl, '/models'), {
      headers: keyHeaders('openai', apiKey),
      redirect: 'error',
      signal,
    });
    if (!response.ok) return undefined;
    const reply: unknown = JSON.parse((await bodyText(response)) || '{}');
    // Ids that give no text become an empty array, which flatMap drops.
    const ids = recordsOf(recordOf(reply)['data']).flatMap(({ id }) => textOf(id) ?? []);
    // An empty list proves nothing about the model, so it doesn't count against it.
    if (ids.length === 0 || ids.includes(model)) return undefined;
    return {
      ok: false,
      kind: 'not_found_model',
      latencyMs: elapsedSince(start),
      model,
      status: response.status,
      detail: `Model "${model}" is not reported by the local provider.`,
    };
  } catch {
    // Not every server has a list; the smoke request tells the rest.
    return undefined;
  }
}

function logOutcome(target: string, outcome: SmokeOutcome): void {
  const { kind, status, latencyMs, detail, sample = '' } = outcome;
  const line = `[test:provider] ${target} ${status ?? kind} ${latencyMs}ms`;
  // Without a status the kind already stands in its place, so it isn't repeated: "404 35ms
  // (invalid_base_url)", but "timeout 12000ms". A success whose sample isn't "ok" is logged as a
  // warning too, though the check passes.
  if (kind !== 'success') console.warn(`${line}${status ? ` (${kind})` : ''} ${detail ?? ''}`);
  else if (isSmokeOkReply(sample)) console.info(line);
  else console.warn(`${line} connected_unexpected_sample: ${sample}`);
}
