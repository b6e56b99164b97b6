/*
 * Pins the schemas for catalogues, installed plugins and run events, and the lookup of default
 * scenario plugins. Most cases start from a valid sample and change one field, so that the refusal
 * shows the rule for that field.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { PluginAgentEventSchema } from './events.ts';
import { InstalledPluginRecordSchema, PluginInstallOutcomeSchema } from './installed.ts';
import { MarketplaceManifestSchema } from './marketplace.ts';
import {
  defaultScenarioPluginIdForKind,
  defaultScenarioPluginIdForTaskKind,
} from './shipped-plugins.ts';

test('a catalogue gets its spec version and keeps the fields of its entries', () => {
  const entry = { name: 'ada/deck', source: 'github:ada/deck', version: '2.0.0' };
  // Leaves out `specVersion`, so the default has to appear in the parsed result.
  const catalogue = (...plugins: object[]) => ({ name: 'ada', version: '1', plugins });
  // `rating` is unknown to the schema and must survive. The listed version has no source of its
  // own, which is allowed.
  const noted = { ...entry, deprecated: 'Use slides', rating: 5, versions: [{ version: '1.0.0' }] };
  assert.deepEqual(MarketplaceManifestSchema.parse(catalogue(noted)), {
    ...catalogue(noted),
    specVersion: '1.0.0',
  });
  // In turn: no plugin list, an entry without a source, and a version whose source is empty. A
  // version may omit its source, but may not leave it blank.
  const refused = [
    { name: 'ada', version: '1' },
    catalogue({ ...entry, source: undefined }),
    catalogue({ ...entry, versions: [{ version: '1.0.0', source: '' }] }),
  ];
  for (const file of refused) {
    assert.equal(MarketplaceManifestSchema.safeParse(file).success, false, JSON.stringify(file));
  }
});

test('an installed plugin is not "official", and an install outcome has its log', () => {
  const record = {
    id: 'deck',
    title: 'Deck',
    version: '1.0.0',
    sourceKind: 'github',
    source: 'github:ada/deck',
    trust: 'restricted',
    capabilitiesGranted: ['prompt:inject'],
    manifest: { name: 'deck', version: '1.0.0' },
    fsPath: '/plugins/deck',
    installedAt: 1,
    updatedAt: 1,
  };
  // The unchanged record must pass first, so that `trust` alone explains the refusal that follows.
  assert.equal(InstalledPluginRecordSchema.safeParse(record).success, true);
  assert.equal(
    InstalledPluginRecordSchema.safeParse({ ...record, trust: 'official' }).success,
    false,
  );
  // A failed install may give null for the plugin, but the log is needed even then, if only as an
  // empty list.
  const outcome = { ok: false, plugin: null, warnings: [] };
  assert.equal(PluginInstallOutcomeSchema.safeParse({ ...outcome, log: [] }).success, true);
  assert.equal(PluginInstallOutcomeSchema.safeParse(outcome).success, false);
});

test('plugin events count iterations from 0 and know who answered', () => {
  const ids = { runId: 'r', snapshotId: 's', stageId: 'draft' };
  const started = { kind: 'pipeline_stage_started', ...ids, startedAt: 1 };
  // The null `value` is deliberate: the schema accepts whatever was answered, and only the
  // envelope around it is checked.
  const answered = {
    kind: 'genui_surface_response',
    surfaceId: 'size',
    runId: 'r',
    value: null,
    respondedAt: 1,
  };
  const isValid = (event: object) => PluginAgentEventSchema.safeParse(event).success;
  // 0 is the first iteration, -1 lies below the minimum and 0.5 is not an integer.
  assert.deepEqual(
    [0, -1, 0.5].map((iteration) => isValid({ ...started, iteration })),
    [true, false, false],
  );
  assert.deepEqual(
    ['cache', 'system'].map((respondedBy) => isValid({ ...answered, respondedBy })),
    [true, false],
  );
});

test('only the kinds of the tables have a default scenario', () => {
  assert.equal(defaultScenarioPluginIdForKind('video'), 'vx-media-generation');
  // "constructor" and "toString" are inherited by every plain object, so a lookup without an
  // own-property test would return a function instead of null.
  for (const kind of [undefined, '', 'riddle', 'constructor', 'toString']) {
    assert.equal(defaultScenarioPluginIdForKind(kind), null);
  }
  assert.equal(defaultScenarioPluginIdForTaskKind('tune-collab'), 'vx-tune-collab');
  // Keys have to match exactly; an underscore is not taken for a hyphen.
  assert.equal(defaultScenarioPluginIdForTaskKind('tune_collab'), null);
});
