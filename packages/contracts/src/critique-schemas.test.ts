/*
 * Checks that the default configuration passes its schema, that each caller gets its own copy, and
 * that values past a limit are refused.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { defaultCritiqueConfig } from './critique.ts';
import { CritiqueConfigSchema } from './critique-schemas.ts';

test('the default configuration is valid and belongs to its caller', () => {
  const config = defaultCritiqueConfig();
  assert.deepEqual(CritiqueConfigSchema.parse(config), config);
  config.cast.pop();
  config.weights.critic = 1;
  assert.equal(defaultCritiqueConfig().cast.length, 5);
  assert.equal(defaultCritiqueConfig().weights.critic, 0.4);
});

test('a configuration outside its limits is refused', () => {
  const issuesWith = (change: object) =>
    CritiqueConfigSchema.safeParse({ ...defaultCritiqueConfig(), ...change }).error?.issues ?? [];
  // Both thresholds are far below the field's own limit of 100, so only the comparison with the
  // scale of 10 can refuse one.
  assert.deepEqual(issuesWith({ scoreThreshold: 10 + 1e-10 }), []);
  assert.equal(
    issuesWith({ scoreThreshold: 10.001 })[0]?.message,
    'scoreThreshold must be <= scoreScale',
  );
  // The spread replaces `weights` whole, so `{ critic: 1 }` lacks the other four roles.
  const refused = [
    { maxRounds: 11 },
    { scoreScale: 101 },
    { cast: [] },
    { perRoundTimeoutMs: 999 },
    { weights: { critic: 1 } },
  ];
  for (const change of refused) assert.equal(issuesWith(change).length > 0, true);
});
