/*
 * Runs a table of tokens through the verifier with a fixed secret, folder and clock, and compares
 * the reason of each refusal. The verifier doesn't record nonces, so many rows can share the nonce
 * `n`.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { signDesktopImportToken, verifyDesktopImportToken } from './desktop-import-token.ts';

const secret = Buffer.from('a secret');
const now = Date.UTC(2026, 0, 31);
const tokenFor = (folder: string, lifetimeMs: number, nonce = 'n') =>
  signDesktopImportToken(secret, folder, {
    nonce,
    expiry: new Date(now + lifetimeMs).toISOString(),
  });

test('a token holds for one folder, a short time and one use', () => {
  const valid = tokenFor('/designs', 120_000);
  // The limit is twice 60,000 ms and inclusive: 120,000 passes and 120,001 doesn't, while a
  // lifetime of 0 has already expired. The `/other` row shows that the signature is checked before
  // the nonce, and the added `=` that signatures are compared as text, not as decoded bytes.
  const cases: [token: string, reason: string | undefined][] = [
    [valid, undefined],
    [tokenFor('/designs', 120_001), 'token expiry exceeds permitted window'],
    [tokenFor('/designs', 0), 'token expired'],
    [tokenFor('/designs/', 60_000), 'token signature invalid'],
    [valid.replace(/^n/, 'm'), 'token signature invalid'],
    [`${valid}=`, 'token signature invalid'],
    [tokenFor('/designs', 60_000, 'used'), 'token nonce already used'],
    [tokenFor('/other', 60_000, 'used'), 'token signature invalid'],
    ['', 'token missing'],
    [`${valid}~`, 'token shape invalid'],
    [tokenFor('/designs', 60_000, ''), 'token shape invalid'],
    ['n~soon~signature', 'token expiry invalid'],
  ];
  const consumed = new Map([['used', now + 1]]);
  for (const [token, reason] of cases) {
    const checked = verifyDesktopImportToken(secret, '/designs', token, now, consumed);
    assert.equal(checked.reason, reason, token);
  }
});
