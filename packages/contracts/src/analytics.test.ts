/*
 * Checks how names from the app become the fixed words of analytics, above all what happens to
 * names that the tables lack.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  agentIdToTracking,
  artifactKindToTracking,
  createTabToTracking,
  projectKindToTracking,
  settingsSectionToTracking,
} from './analytics.ts';

test('names outside the vocabulary get the fallback, those of object properties too', () => {
  // Every object literal inherits `constructor`, so a plain index would find a function there and
  // skip the fallback; 3 covers values that aren't text.
  for (const unknown of ['riddle', 'constructor', undefined, 3]) {
    assert.equal(projectKindToTracking(unknown), null);
    assert.equal(createTabToTracking(unknown), 'prototype');
  }
  // Lookups are case-sensitive: the key is `claude`.
  assert.equal(agentIdToTracking('Claude'), 'other');
  assert.equal(settingsSectionToTracking('mcp-client'), 'execution_model');
  assert.equal(settingsSectionToTracking('mcpClient'), 'mcp_client');
});

test('the renderer of an artifact decides before the kind of its file', () => {
  assert.equal(artifactKindToTracking({ rendererId: 'markdown', fileKind: 'image' }), 'markdown');
  assert.equal(artifactKindToTracking({ rendererId: 'svg' }), 'image');
  assert.equal(artifactKindToTracking({ rendererId: 'other', fileKind: 'pdf' }), 'doc');
  assert.equal(artifactKindToTracking({}), 'unknown');
});
