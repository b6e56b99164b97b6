/*
 * Compares errors as JSON text, so that the order of the keys counts too, which `deepEqual` would
 * ignore.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createApiError, createApiErrorResponse } from './api-errors.ts';

test('an error carries only what it was given, in that order, false included', () => {
  const bare = createApiErrorResponse(createApiError('INTERNAL', 'Agent test failed'));
  assert.equal(JSON.stringify(bare), '{"error":{"code":"INTERNAL","message":"Agent test failed"}}');
  // Dropping false as if it were empty would lose a statement about retrying.
  assert.equal(
    JSON.stringify(createApiError('CONFLICT', 'Over', { retryable: false, currentStatus: 'x' })),
    '{"code":"CONFLICT","message":"Over","retryable":false,"currentStatus":"x"}',
  );
});
