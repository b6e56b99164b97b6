/*
 * Checks which values of a time limit variable are accepted and which fall back to the default.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { resolveConnectionTestTimeoutMs } from './time-limits.ts';

test('a time limit that no timer can keep is ignored with a warning', (t) => {
  const warn = t.mock.method(console, 'warn', () => {});
  // The third member is the running total of warnings, as the mock isn't reset between cases.
  // Unset and empty values fall back without one.
  const cases: [value: string | undefined, limit: number, warnings: number][] = [
    ['5000', 5000, 0],
    [undefined, 12_000, 0],
    ['', 12_000, 0],
    ['2147483647', 2_147_483_647, 0],
    ['2147483648', 12_000, 1],
    ['0', 12_000, 2],
    ['1.5', 12_000, 3],
    ['abc', 12_000, 4],
  ];
  for (const [LIMIT, expected, warnings] of cases) {
    assert.equal(resolveConnectionTestTimeoutMs('LIMIT', 12_000, { LIMIT }), expected);
    assert.equal(warn.mock.callCount(), warnings);
  }
});
