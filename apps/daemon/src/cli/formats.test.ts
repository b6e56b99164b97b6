/*
 * Checks the text formatters and the two readers of typed values at the edges where their result
 * changes form.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  coerceCliValue,
  formatBytes,
  formatCounts,
  formatTimestamp,
  inferGithubHost,
} from './formats.ts';

test('values are written and read as the commands show them', () => {
  assert.deepEqual([0, 1023, 1024, 1024 ** 2, 1.5 * 1024 ** 3].map(formatBytes), [
    '0 B',
    '1023 B',
    '1.0 KiB',
    '1.00 MiB',
    '1.50 GiB',
  ]);
  assert.deepEqual([{ b: 2, a: 1 }, {}, null].map(formatCounts), ['a=1, b=2', '(none)', '(none)']);
  // A Date reaches 8.64e15 milliseconds at most, so 9e15 is shown as the bare number.
  assert.deepEqual([0, 9e15, 'x'].map(formatTimestamp), [
    '1970-01-01T00:00:00.000Z',
    '9000000000000000',
    '(none)',
  ]);
  // `1.` and `0x10` stay text although Number would accept both.
  assert.deepEqual(['true', '-1.5', '1.', '0x10'].map(coerceCliValue), [true, -1.5, '1.', '0x10']);
  assert.deepEqual([undefined, 'https://git.example.org/a/b', 'a/b'].map(inferGithubHost), [
    'github.com',
    'git.example.org',
    'github.com',
  ]);
});
