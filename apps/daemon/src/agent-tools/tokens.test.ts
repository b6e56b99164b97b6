/*
 * Exercises the token registry and the connector check directly, without HTTP. The tests that need
 * tokens mint them from a registry of their own, so none sees another's. Where expiry matters, the
 * time is passed in as a number instead of waited for. Refusals are compared by code alone, so
 * their messages may change.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { checkConnectorAccess } from './access.ts';
import { ToolTokenRegistry } from './tokens.ts';

const run = { runId: 'run-1', projectId: 'project-1' };
const codeOf = (validation: ReturnType<ToolTokenRegistry['validate']>) =>
  validation.ok ? 'ok' : validation.code;

test('a token allows what it lists until it is revoked', () => {
  const tokens = new ToolTokenRegistry();
  const { token } = tokens.mint(run);
  assert.match(token, /^vxtt_[\w-]{43}$/);
  const endpoint = '/api/tools/connectors/list';
  const operation = 'connectors:list';
  // The second case differs from the first only by a final slash, because endpoints are compared
  // as whole strings. The last two need no endpoint, as the token itself is refused first.
  const cases: [string | undefined, object, string][] = [
    [token, { endpoint, operation }, 'ok'],
    [token, { endpoint: `${endpoint}/`, operation }, 'TOOL_ENDPOINT_DENIED'],
    [token, { endpoint, operation: 'connectors:remove' }, 'TOOL_OPERATION_DENIED'],
    [`${token}x`, {}, 'TOOL_TOKEN_INVALID'],
    [undefined, {}, 'TOOL_TOKEN_MISSING'],
  ];
  for (const [given, options, expected] of cases) {
    assert.equal(codeOf(tokens.validate(given, options)), expected);
  }
  assert.equal(tokens.revokeToken(token), true);
  assert.equal(tokens.revokeToken(token), false);
  assert.equal(codeOf(tokens.validate(token)), 'TOOL_TOKEN_INVALID');
});

test('a token is refused from its expiry on, then forgotten', () => {
  const tokens = new ToolTokenRegistry();
  // Expiry falls at 1000 + 500 = 1500, and that instant already counts as expired.
  const { token } = tokens.mint({ ...run, nowMs: 1000, ttlMs: 500 });
  assert.equal(codeOf(tokens.validate(token, { nowMs: 1499 })), 'ok');
  assert.equal(codeOf(tokens.validate(token, { nowMs: 1500 })), 'TOOL_TOKEN_EXPIRED');
  // The refusal above also revoked the token, so the same call now finds nothing.
  assert.equal(codeOf(tokens.validate(token, { nowMs: 1500 })), 'TOOL_TOKEN_INVALID');
});

test('revoking a run leaves the tokens of others', () => {
  const tokens = new ToolTokenRegistry();
  tokens.mint(run);
  tokens.mint(run);
  const other = tokens.mint({ ...run, runId: 'run-2' });
  assert.equal(tokens.revokeRun('run-1'), 2);
  assert.equal(tokens.activeRunTokenCount('run-1'), 0);
  assert.equal(codeOf(tokens.validate(other.token)), 'ok');
  tokens.clear();
});

test('a restricted plugin executes only the connectors it was granted', () => {
  const restricted = { pluginSnapshotId: 'snapshot-1', pluginTrust: 'restricted' };
  // A snapshot without a trust level counts as restricted. A bare `connector` grants every
  // connector, while `connector:notion` is of no use for github.
  const cases: [Parameters<typeof checkConnectorAccess>[0], boolean][] = [
    [{}, true],
    [restricted, false],
    [{ pluginSnapshotId: 'snapshot-1' }, false],
    [{ ...restricted, pluginTrust: 'trusted' }, true],
    [{ ...restricted, pluginCapabilitiesGranted: ['connector:github'] }, true],
    [{ ...restricted, pluginCapabilitiesGranted: ['connector:notion'] }, false],
    [{ ...restricted, pluginCapabilitiesGranted: ['connector'] }, true],
  ];
  for (const [grant, allowed] of cases) {
    assert.equal(checkConnectorAccess(grant, 'github').ok, allowed, JSON.stringify(grant));
  }
});
