/*
 * Checks both redactors against tables that pair a text with the exact text that must come out.
 * The first table covers redactSecrets, whose markers name the kind of thing removed. The second
 * covers redactSecrets2, which also takes a list of exact secrets and leaves one plain marker. The
 * last test runs both over long repetitive texts to keep their run time linear.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { redactSecrets } from './redaction.ts';
import { redactSecrets2 } from './secret-redaction.ts';

/**
 * Twenty characters, the least that the sk- pattern accepts after its prefix.
 */
const KEY = 'abcdefghij0123456789';

test('traces lose secrets and personal data, and keep what only looks like them', () => {
  // Several rows sit on either side of a limit: a bearer token of 16 characters goes and one of 15
  // stays, and a card number ending in 4242 passes the check digit while 4243 does not. In the
  // AIza row 20 and 15 characters make the 35 that pattern needs, yet the query marker is
  // expected, because the later query rule replaces the earlier marker.
  const cases: [text: string, scrubbed: string][] = [
    ['', ''],
    [`sk-lf-${KEY}`, '[REDACTED:langfuse_key]'],
    [`(sk-proj-${KEY})`, '([REDACTED:sk_key])'],
    [`sk_live_${KEY}`, '[REDACTED:stripe_key]'],
    ['Authorization: Bearer eyJh.eyJz.sig-_x', 'Authorization: Bearer [REDACTED:jwt]'],
    ['a-eyJh.eyJz.sig. eyJh.x.sig', 'a-[REDACTED:jwt]. eyJh.x.sig'],
    ['Bearer 1a2b3c4d5e6f7g8h==', 'Bearer [REDACTED:bearer_token]'],
    ['Bearer 1a2b3c4d5e6f7g8', 'Bearer 1a2b3c4d5e6f7g8'],
    ['bearer 1a2b3c4d5e6f7g8h', 'bearer 1a2b3c4d5e6f7g8h'],
    ['to: +ann.b+c@d-e.org. b@c', 'to: +[REDACTED:email]. b@c'],
    ['1.2.3.4 and 1.2.3.256', '[REDACTED:ipv4] and 1.2.3.256'],
    ['(555) 123-4567, 555.123.4567', '[REDACTED:phone], [REDACTED:phone]'],
    [`X-Api-Key: sk-${KEY}`, 'X-Api-Key: [REDACTED:api_key_header]'],
    ['{"api-key": "a b", "n": 1}', '{"api-key": "[REDACTED:api_key_header]", "n": 1}'],
    ["{ 'x-api-key': 'abc' }", "{ 'x-api-key': '[REDACTED:api_key_header]' }"],
    [String.raw`{\"api-key\": \"abc\"}`, String.raw`{\"api-key\": \"[REDACTED:api_key_header]\"}`],
    ['x-api-key: "cut o', 'x-api-key: [REDACTED:api_key_header] o'],
    [String.raw`key:\nsk-${KEY}`, String.raw`key:\n[REDACTED:sk_key]`],
    [String.raw`DOMAIN\sk-${KEY}`, String.raw`DOMAIN\[REDACTED:sk_key]`],
    ['\x1b[1;32m10.0.0.1\x1b[0m', '\x1b[1;32m[REDACTED:ipv4]\x1b[0m'],
    [`?q=%20sk-${KEY}`, '?q=%20[REDACTED:sk_key]'],
    [`/v1?key=AIza${KEY}abcdefghijklmno&x=1`, '/v1?key=[REDACTED:api_key_query]&x=1'],
    ['4242 4242 4242 4242', '[REDACTED:credit_card]'],
    ['4242-4242-4242-4243', '4242-4242-4242-4243'],
  ];
  for (const [text, scrubbed] of cases) assert.equal(redactSecrets(text), scrubbed);
  assert.equal(redactSecrets(undefined), undefined);
});

test('provider texts lose keys in headers and queries, and exact secrets whole', () => {
  // In the s3cret row the longer secret has to go first, or "-long" would remain. In the ab~c:d
  // row the bearer rule alone would stop at the tilde, so exact secrets are taken out before it
  // runs.
  const cases: [text: unknown, secrets: unknown[], cleaned: string][] = [
    [`bearer ${KEY}, X-API-Key=abc; a`, [], 'Bearer [REDACTED], X-API-Key: [REDACTED]; a'],
    ['/m?key=abc&b=1', [], '/m?key=[REDACTED]&b=1'],
    ['"s3cret-long" s3cret', ['s3cret', '', undefined, 's3cret-long'], '"[REDACTED]" [REDACTED]'],
    ['Bearer ab~c:d refused', ['ab~c:d'], 'Bearer [REDACTED] refused'],
    ['{"key": "abc"}', [' abc\n', ' '], '{"key": "[REDACTED]"}'],
    [undefined, [], ''],
  ];
  for (const [text, secrets, cleaned] of cases) {
    assert.equal(redactSecrets2(text, secrets), cleaned);
  }
});

test('long texts take linear time', () => {
  const units = [
    'ab-',
    'eyJ-',
    'eyJ.',
    'a@',
    'a.',
    '@a.',
    'sk-',
    'Bearer ',
    ' ',
    '1 ',
    '1',
    'api-key:"',
    'api-key ',
    '?key=',
    String.raw`\nsk-`,
    '\x1b[1;',
  ];
  for (const unit of units) {
    const text = unit.repeat(400_000 / unit.length);
    const begun = performance.now();
    redactSecrets(text);
    redactSecrets2(text, ['secret']);
    const took = performance.now() - begun;
    // Quadratic work on 400,000 characters would be around 160 billion steps, far beyond this
    // limit.
    assert.ok(took < 1000, `${JSON.stringify(unit)} took ${took} ms`);
  }
});
