/*
 * Tests model detection against real child processes, mostly a scripted agent whose behaviour is
 * set by a string of switches. The functions that find the model selector, list its choices, pick
 * a permission and supply the live-artifacts server are called directly with small literal inputs.
 */
import assert from 'node:assert/strict';
import path from 'node:path';
import { test } from 'node:test';
import { DEFAULT_MODEL_OPTION } from '../../types.ts';
import { buildLiveArtifactsMcpServersForAgent } from './mcp-servers.ts';
import { detectAcpModels } from './model-detection.ts';
import { findModelConfigOption, normalizeModels } from './models.ts';
import { choosePermissionOutcome } from './updates.ts';

const AGENT = path.join(import.meta.dirname, '../../../testing/agents/acp-agent.mjs');
const detect = (switches: string, timeoutMs = 10_000) =>
  detectAcpModels({
    bin: process.execPath,
    args: [AGENT],
    env: { FAKE_AGENT_SWITCHES: switches },
    timeoutMs,
  });

test('detection gives what the agent offers', async () => {
  // A name is shown before its id only when it adds something, so the second label is the bare id,
  // here with the mark of the current model.
  const deepLast = [
    { id: 'fast', label: 'Fast (fast)' },
    { id: 'deep', label: 'deep \u2022 current' },
  ];
  assert.deepEqual(await detect('config-options'), [DEFAULT_MODEL_OPTION, ...deepLast]);
  assert.deepEqual(await detect('stay'), [
    DEFAULT_MODEL_OPTION,
    { id: 'fast', label: 'Fast (fast) \u2022 current' },
    { id: 'deep', label: 'deep' },
  ]);
  // An agent that offers nothing still yields the default, never an empty list.
  assert.deepEqual(await detect('no-models'), [DEFAULT_MODEL_OPTION]);
});

test('detection fails with what went wrong', async () => {
  // The agent neither answers session/new nor leaves, so only the timer can end the wait; 500 ms
  // keeps the test short.
  await assert.rejects(detect('silent=session/new stay', 500), {
    message: 'ACP model detection timed out after 500ms',
  });
  // The text is printed with a space at both ends, and the expected message shows that the tail of
  // stderr is trimmed.
  const noisy = detectAcpModels({
    bin: process.execPath,
    args: ['-e', 'console.error(" no config "); process.exitCode = 3'],
  });
  await assert.rejects(noisy, {
    message: 'ACP model detection exited code=3 signal=none stderr=no config',
  });
  await assert.rejects(
    detectAcpModels({ bin: '/nowhere/agent', args: [] }),
    /^Error: spawn failed/,
  );
});

test('the model selector is told by its category, else by its id or name', () => {
  // A category outranks the id: thought_level rules out an option whose id is model. Without one,
  // Model_ID is reduced to modelid and matches. A blank id fails even under the right category,
  // since the choice could not be sent back to the agent.
  const cases: [Record<string, unknown>, boolean][] = [
    [{ id: 'x', category: ' Model ' }, true],
    [{ id: 'Model_ID' }, true],
    [{ id: 'x', name: 'model', type: 'select' }, true],
    [{ id: 'model', category: 'thought_level' }, false],
    [{ id: 'model', type: 'boolean' }, false],
    [{ id: ' ', category: 'model' }, false],
  ];
  for (const [option, found] of cases) {
    // The leading null shows that entries which are no records are stepped over and do not end the
    // search.
    assert.equal(findModelConfigOption([null, option]) !== null, found, JSON.stringify(option));
  }
});

test('choices may be grouped, and repeated or empty ones are left out', () => {
  // Flattened, the choices are a, b, a, an empty one and default. The second a and the empty one
  // drop out, and default is already at the head of the list.
  const group = { group: 'new', name: 'New', options: [{ value: 'b' }, { value: 'a' }, {}] };
  const selector = { id: 'model', options: [{ value: 'a' }, group, { id: 'default' }] };
  assert.deepEqual(
    normalizeModels(undefined, DEFAULT_MODEL_OPTION, [selector]).map(({ id }) => id),
    ['default', 'a', 'b'],
  );
});

test('the most lasting permission is chosen', () => {
  const once = { kind: 'allow_once', optionId: 'once' };
  const always = { kind: 'allow_always', optionId: 'always' };
  const session = { kind: 'other', optionId: 'approve_for_session' };
  // The session-wide option wins by its optionId, although it comes last and its kind is unknown.
  assert.equal(choosePermissionOutcome([once, always, session]), 'approve_for_session');
  assert.equal(choosePermissionOutcome([once, always]), 'always');
  // Only the first option of a kind is looked at; as it has no optionId, the choice falls to
  // allow_once.
  assert.equal(choosePermissionOutcome([{ kind: 'allow_always' }, always, once]), 'once');
  assert.equal(choosePermissionOutcome([{ kind: 'reject_once', optionId: 'no' }]), null);
});

test('only agents with mature support get the live-artifacts server', () => {
  const options = { command: 'node', argsPrefix: ['vx.mjs'] };
  assert.deepEqual(
    buildLiveArtifactsMcpServersForAgent({ mcpDiscovery: 'mature-acp' }, options)[0]?.args,
    ['vx.mjs', 'mcp', 'live-artifacts'],
  );
  assert.deepEqual(buildLiveArtifactsMcpServersForAgent({}, options), []);
});
