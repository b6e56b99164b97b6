/*
 * Turns the untyped body of a finalize request into checked values, or into a refusal whose
 * status, code and message can be sent as they are. The checks run in a fixed order and the first
 * one that fails decides the answer.
 */
import type { validateBaseUrl } from '@vantrel/contracts/base-url';

export interface FinalizeRequest {
  apiKey: string;
  model: string;
  baseUrl: string | undefined;
  maxTokens: number | undefined;
}

export interface FinalizeRefusal {
  status: number;
  code: 'BAD_REQUEST' | 'FORBIDDEN';
  message: string;
}

export function finalizeRequestFrom(
  { apiKey, model, baseUrl, maxTokens }: Record<string, unknown>,
  checkBaseUrl: typeof validateBaseUrl,
): FinalizeRequest | { refusal: FinalizeRefusal } {
  if (!isFilled(apiKey)) return refuse('apiKey is required');
  if (!isFilled(model)) return refuse('model is required');
  // Only undefined means "not given"; null or a blank string is refused rather than replaced by
  // the default address.
  if (baseUrl !== undefined) {
    if (!isFilled(baseUrl)) return refuse('baseUrl must be a non-empty string when provided');
    const { error, forbidden } = checkBaseUrl(baseUrl);
    if (error !== undefined && forbidden) {
      return { refusal: { status: 403, code: 'FORBIDDEN', message: error } };
    }
    if (error !== undefined) return refuse(error);
  }
  // Zero, negative numbers and NaN all fail the comparison, and a numeric string fails the type
  // check.
  if (maxTokens !== undefined && !(typeof maxTokens === 'number' && maxTokens > 0)) {
    return refuse('maxTokens must be a positive number when provided');
  }
  // Headers lose outer blanks on their way, so a reply would repeat the key without them.
  return { apiKey: apiKey.trim(), model, baseUrl, maxTokens };
}

const isFilled = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '';

const refuse = (message: string): { refusal: FinalizeRefusal } => ({
  refusal: { status: 400, code: 'BAD_REQUEST', message },
});
