/**
 * Replaces every match with the marker; a pattern's first group, where it has one, stays in front.
 * Texts may be megabytes of agent output: no pattern may scan the same stretch again and again.
 */
interface SecretPattern {
  name: string;
  pattern: RegExp | ((text: string, marker: string) => string);
}

const ESCAPE = String.raw`(?:\x1b|\\(?:u[\da-fA-F]{4}|x[\da-fA-F]{2}|0\d\d|[a-zA-Z])|%[\da-fA-F]{2})`;
/**
 * An escape or a terminal code, written out or real. Its last letter or digit touches the word after
 * it, which begins there all the same.
 */
const LETTERED_CODE = String.raw`${ESCAPE}(?:\[[\d;?]*[a-zA-Z]|\([AB\d])?`;

/** The pattern with its first word boundary, where a secret begins, also found behind such a code. */
const alsoBehindCodes = ({ source, flags }: RegExp): RegExp =>
  new RegExp(
    source.replace(String.raw`\b`, () => String.raw`(?<=^|\W|${LETTERED_CODE})`),
    flags,
  );

const OCTET = '(?:25[0-5]|2[0-4]\\d|[01]?\\d?\\d)';

/** In order of application: later patterns see the markers of earlier ones. */
export const PATTERNS: readonly SecretPattern[] = [
  { name: 'langfuse_key', pattern: alsoBehindCodes(/\b[ps]k-lf-[A-Za-z0-9-]{16,}\b/g) },
  { name: 'sk_key', pattern: alsoBehindCodes(/\bsk-[\w-]{20,}\b/g) },
  { name: 'github_token', pattern: alsoBehindCodes(/\bgh[opsur]_[A-Za-z0-9]{36,251}\b/g) },
  { name: 'aws_access_key', pattern: alsoBehindCodes(/\bAKIA[A-Z0-9]{16}\b/g) },
  { name: 'google_api_key', pattern: alsoBehindCodes(/\bAIza[\w-]{35}\b/g) },
  { name: 'slack_token', pattern: alsoBehindCodes(/\bxox[abprs]-[A-Za-z0-9-]{10,}\b/g) },
  { name: 'stripe_key', pattern: alsoBehindCodes(/\b[spr]k_(?:live|test)_[A-Za-z0-9]{16,}\b/g) },
  // Tried once for each run of token characters, at the first "eyJ" in it: the lookahead's choice
  // is final.
  {
    name: 'jwt',
    pattern: alsoBehindCodes(/(?<![\w-])(?=([\w-]*?)\beyJ)\1eyJ[\w-]*\.eyJ[\w-]*\.[\w-]+\b/g),
  },
  { name: 'bearer_token', pattern: alsoBehindCodes(/(\bBearer\s+)[\w.~+/-]{16,}={0,2}/g) },
  { name: 'email', pattern: redactEmails },
  { name: 'ipv4', pattern: alsoBehindCodes(new RegExp(`\\b(?:${OCTET}\\.){3}${OCTET}\\b`, 'g')) },
  {
    name: 'phone',
    pattern: /(?<!\d)(?:\+?\d{1,3}[\s.-]?)?(?:\(\d{3}\)|\d{3})[\s.-]?\d{3}[\s.-]?\d{4}(?!\d)/g,
  },
];

/** A header line, or a member in code or JSON; in JSON held inside a text, its quotes are escaped. */
const API_KEY_HEADER = new RegExp(
  String.raw`((?:^|[^?&\w-]|(?<=${LETTERED_CODE}))(?:x-api-key|api-key|x-goog-api-key)` +
    String.raw`\\{0,7}["']?\s*[:=]\s*)` +
    String.raw`(?:(\\{0,7}["']).*?\2|\\{0,7}["']?[^\s,;"'#}]+)`,
  'gis',
);
const API_KEY_QUERY = /((?:[?&]|&amp;|\\u0026)(?:key|api_key|api-key)=)[^&#\s,;"']+/gi;
const CARD_CANDIDATE = alsoBehindCodes(/\b(?:\d[ -]?){12,18}\d\b/g);

/** Replaces credentials and personal data by markers that name only the kind of thing removed. */
export function redactSecrets(text: string): string;
export function redactSecrets(text: string | null | undefined): string | null | undefined;
export function redactSecrets(text: string | null | undefined): string | null | undefined {
  if (!text) return text;
  let scrubbed = text;
  for (const { name, pattern } of PATTERNS) {
    const marker = `[REDACTED:${name}]`;
    scrubbed =
      typeof pattern === 'function'
        ? pattern(scrubbed, marker)
        : scrubbed.replace(pattern, (_match, kept: unknown) =>
            typeof kept === 'string' ? kept + marker : marker,
          );
  }
  return scrubbed
    .replace(API_KEY_HEADER, '$1$2[REDACTED:api_key_header]$2')
    .replace(API_KEY_QUERY, '$1[REDACTED:api_key_query]')
    .replace(CARD_CANDIDATE, (candidate) =>
      isLuhnValid(candidate.replace(/\D/g, '')) ? '[REDACTED:credit_card]' : candidate,
    );
}

/** Whether a text of digits is a card number by its check digit. */
export function isLuhnValid(digits: string): boolean {
  if (!/^\d{13,19}$/.test(digits)) return false;
  let sum = 0;
  for (let fromRight = 0; fromRight < digits.length; fromRight++) {
    const digit = Number(digits[digits.length - 1 - fromRight]);
    const doubled = digit * 2 > 9 ? digit * 2 - 9 : digit * 2;
    sum += fromRight % 2 === 0 ? digit : doubled;
  }
  return sum % 10 === 0;
}

/**
 * Same matches as \b[\w.+-]+@[\w-]+\.[\w.-]+\b, found from the "@" outwards: from the left, that
 * pattern takes quadratic time on a long run of name characters without an "@".
 */
function redactEmails(text: string, marker: string): string {
  let scrubbed = '';
  let done = 0;
  for (const domain of text.matchAll(/@[\w-]+\.[\w.-]+\b/g)) {
    const start = startOfMailbox(text, done, domain.index);
    if (start === domain.index) continue;
    scrubbed += text.slice(done, start) + marker;
    done = domain.index + domain[0].length;
  }
  return scrubbed + text.slice(done);
}

/** The leftmost word boundary from which name characters lead up to the "@". */
function startOfMailbox(text: string, from: number, at: number): number {
  let start = at;
  for (let index = at - 1; index >= from && /[\w.+-]/.test(text.charAt(index)); index--) {
    if (/\w/.test(text.charAt(index)) !== /\w/.test(text.charAt(index - 1))) start = index;
  }
  return start;
}
