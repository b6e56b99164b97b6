/**
 * The prompt of the smoke test and the helpers that shorten its reply, compare it with the
 * expected "ok" and recognise a complaint about the model.
 */
export const SMOKE_PROMPT = 'Reply with only: ok';

const SAMPLE_MAX_CHARS = 120;

/** The beginning of a reply on one line. Secrets must be gone by then. */
export function truncateSample(text: unknown): string {
  if (typeof text !== 'string') return '';
  const line = text.replace(/\s+/g, ' ').trim();
  // The ellipsis counts towards the limit: 121 characters become 119 and the ellipsis, 120 in all.
  return line.length > SAMPLE_MAX_CHARS ? `${line.slice(0, SAMPLE_MAX_CHARS - 1)}…` : line;
}

/**
 * "OK" with blanks around it passes, "ok." doesn't.
 */
export const isSmokeOkReply = (text: string) => text.trim().toLowerCase() === 'ok';

const MODEL_TROUBLE =
  /not found|not exist|unknown|invalid|unsupported|not supported|not have access|no access|issue with the selected model/i;

export function isLikelyModelErrorText(text: string): boolean {
  // Both patterns must match: "Unknown model" does, "invalid key" doesn't.
  return /model/i.test(text) && MODEL_TROUBLE.test(text);
}

export function smokeFailureDetail(sample: string): string {
  return sample
    ? `Expected smoke test reply "ok"; got "${sample}"`
    : 'Provider returned a 2xx response without assistant text';
}
