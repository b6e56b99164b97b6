/*
 * Checks which values `isPanelEvent` accepts and how `panelEventToSse` splits an event into a name
 * and its data. The base events below are valid, and most invalid ones change a single field, so
 * that a refusal points to that field.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { isPanelEvent, panelEventToSse } from './panel-events.ts';

/**
 * The threshold lies exactly on the scale, so that adding 0.0000001 is enough to make it invalid.
 */
const started = {
  type: 'run_started',
  runId: 'r1',
  protocolVersion: 1,
  cast: ['designer', 'critic'],
  maxRounds: 3,
  threshold: 10,
  scale: 10,
};
const shipped = {
  type: 'ship',
  runId: 'r1',
  round: 1,
  composite: 8.5,
  status: 'shipped',
  artifactRef: { projectId: 'p1', artifactId: 'a1' },
  summary: '',
};
const opened = { type: 'panelist_open', runId: 'r1', round: 1, role: 'designer' };

test('events are valid exactly within the limits of their type', () => {
  // Unknown fields are tolerated, and `bestRound` may be 0 although `round` may not.
  const valid = [
    started,
    shipped,
    { ...opened, extra: true },
    { type: 'interrupted', runId: 'r1', bestRound: 0, composite: 0 },
  ];
  // `toString` is inherited by plain objects, so a careless lookup by type would find it.
  const invalid = [
    { ...started, threshold: 10.0000001 },
    { ...started, cast: [] },
    { ...shipped, round: 0 },
    { ...shipped, artifactRef: { projectId: '', artifactId: 'a1' } },
    { ...opened, role: 'Designer' },
    { ...opened, round: '1' },
    { ...opened, round: undefined },
    { ...opened, runId: '' },
    { ...opened, type: 'toString' },
    null,
    [],
  ];
  for (const event of valid) assert.equal(isPanelEvent(event), true, JSON.stringify(event));
  for (const event of invalid) assert.equal(isPanelEvent(event), false, JSON.stringify(event));
});

test('on a stream the type of an event is its name, not part of its data', () => {
  assert.deepEqual(panelEventToSse({ type: 'failed', runId: 'r1', cause: 'total_timeout' }), {
    event: 'critique.failed',
    data: { runId: 'r1', cause: 'total_timeout' },
  });
});
