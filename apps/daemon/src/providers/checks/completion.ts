/*
 * Turns a provider's answer to the smoke request into a verdict on the configuration. An error
 * status is judged by its code and text alone; a 2xx body is parsed, inspected for the shape its
 * protocol gives a completion, and then read for assistant text. Shape and text are separate
 * evidence: either is enough for success, unless the reply names the wrong model or its text reads
 * like a model error. Text from the provider passes through the redaction before it is cut or put
 * into a verdict.
 */
import { isRecord, listOf, recordOf, textOf } from '@vantrel/platform/records';
import type { Redaction } from '@vantrel/platform/secret-redaction';
import type { ProviderProtocol } from '../protocols.ts';
import { replyText } from '../reply-text.ts';
import { ERROR_DETAIL_CHARS, extractProviderErrorDetail, statusToKind } from './failures.ts';
import { parseReply } from './parsed-reply.ts';
import type { ConnectionTestKind } from './result.ts';
import { isLikelyModelErrorText, smokeFailureDetail, truncateSample } from './smoke-reply.ts';

/**
 * `kind` is set only in the second form, so testing it narrows the type to the wrong-model case,
 * which has a detail.
 */
export type CompletionInspection =
  | { valid: boolean; sample?: string; kind?: undefined }
  | { valid: false; kind: 'not_found_model'; detail: string };

/** Whether a reply has the form of a completion: a model may spend all its tokens without text. */
export function inspectProviderCompletion(
  protocol: ProviderProtocol,
  reply: unknown,
  requestedModel: string,
  enforceResponseModel: boolean,
): CompletionInspection {
  if (!isRecord(reply)) return { valid: false };
  switch (protocol) {
    case 'anthropic':
      return completion(
        Array.isArray(reply['content']) || typeof reply['stop_reason'] === 'string',
      );
    case 'google':
      return completion(Array.isArray(reply['candidates']));
    case 'ollama': {
      const { content } = recordOf(reply['message']);
      // Empty content still counts as a completion here; the sample is then empty too.
      if (typeof content === 'string') return { valid: true, sample: truncateSample(content) };
      return { valid: Array.isArray(reply['messages']) };
    }
    default: {
      const model = textOf(reply['model']);
      // A missing or empty name on either side is no mismatch. The comparison is exact, so "m"
      // answered by "m-1" is one.
      const mismatch = model && requestedModel && model !== requestedModel;
      if (protocol === 'openai' && enforceResponseModel && mismatch) {
        return {
          valid: false,
          kind: 'not_found_model',
          detail: `Provider responded with model "${model}" instead of requested "${requestedModel}".`,
        };
      }
      const choices = listOf(reply['choices']);
      // The first choice's finish reason goes into the sample: "length" gives "valid completion
      // (length)".
      return completion(choices.length > 0, textOf(recordOf(choices[0])['finish_reason']));
    }
  }
}

function completion(valid: boolean, reason?: string): CompletionInspection {
  if (!valid) return { valid };
  return { valid, sample: reason ? `valid completion (${reason})` : 'valid completion' };
}

export interface SmokeExpectation {
  protocol: ProviderProtocol;
  model: string;
  /** Local servers answer any model's name with the model they have loaded. */
  enforceResponseModel: boolean;
}

export interface SmokeVerdict {
  kind: ConnectionTestKind;
  detail?: string;
  sample?: string;
}

/** What a provider's answer to the smoke request says about its configuration. */
export function judgeSmokeAnswer(
  status: number,
  body: string,
  { protocol, model, enforceResponseModel }: SmokeExpectation,
  clean: Redaction,
): SmokeVerdict {
  // Cleaned before judgeRefusal cuts it, because a key cut in half would no longer be recognised.
  if (status < 200 || status > 299) return judgeRefusal(status, clean(body));
  const { reply, failure } = parseReply(body, clean);
  if (failure !== undefined) return { kind: 'unknown', detail: failure };

  const inspected = inspectProviderCompletion(protocol, reply, model, enforceResponseModel);
  // A plain `valid: false` does not end the judgement, since the reply may still hold usable text.
  // The detail quotes a name sent by the provider, so it is cleaned as well.
  if (inspected.kind) return { kind: inspected.kind, detail: clean(inspected.detail) };
  const sample = truncateSample(clean(replyText(protocol, reply)));
  // Some servers report a bad model as ordinary assistant text with status 200. This comes before
  // the success case, so a well-formed completion saying "model x does not exist" still fails.
  if (isLikelyModelErrorText(sample)) {
    return { kind: 'not_found_model', detail: smokeFailureDetail(sample) };
  }
  if (!sample && !inspected.valid) {
    const detail = extractProviderErrorDetail(reply, body, clean) || smokeFailureDetail('');
    return { kind: 'unknown', detail };
  }
  // A model that spent its tokens without text passes with the inspection's sample in place of its
  // words.
  return { kind: 'success', sample: sample || truncateSample(inspected.sample) };
}

function judgeRefusal(status: number, text: string): SmokeVerdict {
  const said = text.slice(0, ERROR_DETAIL_CHARS);
  // Shown only when the body was empty. Such a 404 also gets the kind 'invalid_base_url', as there
  // is no text that speaks of a model.
  const hint = status === 404 ? 'HTTP 404 from provider; check the Base URL path.' : '';
  return { kind: statusToKind(status, said), detail: said || hint };
}
