/*
 * Pins what the application schemas fill in, drop and refuse. The snapshot tests and the result
 * test build on one minimal snapshot and change one thing at a time, so a refusal can be traced to
 * that change.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  AppliedPluginSnapshotSchema,
  ApplyResultSchema,
  ContextItemSchema,
  PluginConnectorBindingSchema,
} from './application.ts';

/**
 * Leaves out `status` and the asset's `stageAt`, so that parsing has to supply both. The
 * connector's `scope` is unknown to the schema and has to survive, because connector references
 * are loose.
 */
const snapshot = {
  snapshotId: '',
  pluginId: 'my-plugin',
  pluginVersion: '1.0.0',
  manifestSourceDigest: 'd1',
  inputs: { title: 'Tea', pages: 3, dark: false },
  resolvedContext: { items: [{ kind: 'skill', id: 'deck', label: 'Deck' }] },
  capabilitiesGranted: [],
  capabilitiesRequired: [],
  assetsStaged: [{ path: 'logo.svg', src: 'logo.svg' }],
  taskKind: 'new-generation',
  appliedAt: 1,
  connectorsRequired: [{ id: 'github', tools: [], scope: 'mine' }],
  connectorsResolved: [],
  mcpServers: [],
};

test('a snapshot drops what it does not know, but keeps what plugin authors wrote', () => {
  // `expiresAt` is unknown to the strict snapshot itself, so it must be missing from the result.
  const parsed = AppliedPluginSnapshotSchema.parse({ ...snapshot, expiresAt: 2 });
  assert.deepEqual(parsed, {
    ...snapshot,
    assetsStaged: [{ path: 'logo.svg', src: 'logo.svg', stageAt: 'run-start' }],
    status: 'fresh',
  });
  // Inputs hold strings, numbers and booleans only.
  for (const value of [[], null]) {
    const inputs = { title: value };
    assert.equal(AppliedPluginSnapshotSchema.safeParse({ ...snapshot, inputs }).success, false);
  }
});

test('context items and bindings need the fields of their kind', () => {
  assert.deepEqual(ContextItemSchema.parse({ kind: 'skill', id: 'a', label: 'A', body: 'x' }), {
    kind: 'skill',
    id: 'a',
    label: 'A',
  });
  // "asset" is a known kind but needs a `path`, which is missing here; "theme" is no kind at all.
  for (const kind of ['asset', 'theme']) {
    assert.equal(ContextItemSchema.safeParse({ kind, id: 'a', label: 'A' }).success, false);
  }
  // Only `status` is missing: `tools` would get its default.
  assert.equal(PluginConnectorBindingSchema.safeParse({ id: 'github' }).success, false);
});

test('the trust of an application is never "bundled"', () => {
  const result = {
    query: '',
    contextItems: [],
    inputs: [],
    assets: [],
    mcpServers: [],
    projectMetadata: { name: 'My plugin' },
    trust: 'trusted',
    capabilitiesGranted: [],
    capabilitiesRequired: [],
    appliedPlugin: snapshot,
  };
  // Shows that the result is valid as it stands, so the refusal below can only come from `trust`.
  assert.equal(ApplyResultSchema.safeParse(result).success, true);
  assert.equal(ApplyResultSchema.safeParse({ ...result, trust: 'bundled' }).success, false);
});
