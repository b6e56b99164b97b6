/*
 * Pins down what the agent definitions produce and which models and reasoning levels are let
 * through. The command lines are compared as whole strings, so a changed flag or order in one
 * definition shows up here. The model and capability caches are shared by the module, so tests
 * fill them as needed and they are emptied after each one.
 */
import assert from 'node:assert/strict';
import { afterEach, test } from 'node:test';
import { parseLineSeparatedModels } from './defs/arguments.ts';
import { clampCodexReasoning } from './defs/codex.ts';
import { AGENT_INSTALL_LINKS } from './install-links.ts';
import {
  agentCapabilities,
  chooseModel,
  chooseReasoning,
  liveModelCache,
  rememberLiveModels,
} from './model-cache.ts';
import { AGENT_DEFS, getAgentDef, registryOf } from './registry.ts';
import type { AgentDef, BuildArgsOptions } from './types.ts';

// Capabilities left over from the Claude test would change the command line that other tests
// expect.
afterEach(() => {
  agentCapabilities.clear();
  liveModelCache.clear();
});

function agent(id: string): AgentDef {
  const def = getAgentDef(id);
  assert(def, id);
  return def;
}

/**
 * The default folders mix an absolute, an empty and a relative one, and the images an absolute and
 * a relative one, to show which of them each definition passes on.
 */
const commandLine = (id: string, options: BuildArgsOptions = {}, folders = ['/f', '', 'rel']) =>
  agent(id).buildArgs('PROMPT', ['/i.png', 'i.png'], folders, options, { cwd: '/w' }).join(' ');

test('the command lines of all agents', () => {
  const options = { model: 'vendor/m', reasoning: 'high' };
  // Only `deepseek` carries the prompt as an argument here. The lines without a model, such as
  // `kimi` and `vibe`, show that the chosen model isn't passed on the command line there.
  const lines: Record<string, string> = {
    claude:
      '-p --output-format stream-json --verbose --model vendor/m --add-dir /f rel --permission-mode bypassPermissions',
    codex:
      'exec --json --skip-git-repo-check --sandbox workspace-write -c sandbox_workspace_write.network_access=true -C /w --add-dir /f --add-dir rel --model vendor/m -c model_reasoning_effort="high"',
    devin: '--permission-mode dangerous --respect-workspace-trust false acp',
    gemini: '--output-format stream-json --yolo --model vendor/m',
    opencode: 'run --format json --dangerously-skip-permissions --model vendor/m',
    hermes: 'acp --accept-hooks',
    kimi: 'acp',
    'cursor-agent':
      '--print --output-format stream-json --stream-partial-output --force --trust --workspace /w --model vendor/m',
    qwen: '--yolo --model vendor/m -',
    qoder:
      '-p --output-format stream-json --yolo -w /w --model vendor/m --add-dir /f --attachment /i.png',
    copilot: '--allow-all-tools --output-format json --model vendor/m --add-dir /f --add-dir rel',
    pi: '--mode rpc --model vendor/m --thinking high --append-system-prompt /f',
    kiro: 'acp',
    kilo: 'acp',
    vibe: '',
    deepseek: 'exec --auto --model vendor/m PROMPT',
  };
  const built = AGENT_DEFS.map((def) => [def.id, commandLine(def.id, options)]);
  assert.deepEqual(Object.fromEntries(built), lines);
  // Comparing key arrays also fixes their order, which the object comparison above ignores.
  assert.deepEqual(Object.keys(AGENT_INSTALL_LINKS), Object.keys(lines));
  for (const { id } of AGENT_DEFS) {
    // The id `default` must add no flag, just as if no option were given.
    assert.equal(commandLine(id, { model: 'default', reasoning: 'default' }), commandLine(id));
  }
});

test('Claude Code gets the flags that its help output lists', () => {
  // A feature listed as false drops its flag although folders are given; with no entry at all, as
  // in the test above, `--add-dir` stays.
  agentCapabilities.set('claude', { partialMessages: true, addDir: false });
  assert.equal(
    commandLine('claude'),
    '-p --output-format stream-json --verbose --include-partial-messages --permission-mode bypassPermissions',
  );
});

test('Codex efforts are lowered or raised to what the model takes', () => {
  const efforts = ['none', 'minimal', 'low', 'medium', 'high', 'xhigh'];
  // Each accepted list answers the efforts above position by position. For `gpt-5.1`, `xhigh`
  // falls to `high`; for `gpt-5.1-codex-mini`, `none` rises to `medium`. A vendor prefix such as
  // `openai/` makes no difference.
  const cases: [models: (string | null)[], accepted: string][] = [
    [[null, 'default', 'gpt-5.2', 'openai/gpt-5.4-mini'], 'none low low medium high xhigh'],
    [['gpt-5.1'], 'none minimal low medium high high'],
    [['gpt-5.1-codex-mini'], 'medium medium medium medium high high'],
    [['gpt-5', 'gpt-5.1-codex', 'o3'], efforts.join(' ')],
  ];
  for (const [models, accepted] of cases) {
    for (const model of models) {
      const clamped = efforts.map((effort) => clampCodexReasoning(model, effort));
      assert.equal(clamped.join(' '), accepted, String(model));
    }
  }
});

test('a model is chosen as the agent reported it, else as a sound custom id', () => {
  const kimi = agent('kimi');
  // The space in this id would fail the check for custom ids, so only the live list can let it
  // through. The entries without a string id are skipped.
  rememberLiveModels('kimi', [{ id: 'Kimi K2' }, { id: 7 }, null]);
  rememberLiveModels('kimi', undefined);
  assert.equal(chooseModel(kimi, 'Kimi K2'), 'Kimi K2');
  // An empty list does replace the old one, unlike `undefined` above, so the same id is refused
  // below.
  rememberLiveModels('kimi', []);

  // One leading character and up to 199 more are allowed, so 200 pass and 201 don't.
  const longest = 'a'.repeat(200);
  // The first character must be a letter or digit, which keeps a typed `-flag` from reaching an
  // agent as an option.
  const cases: [requested: unknown, chosen: string | null][] = [
    ['Kimi K2', null],
    ['default', 'default'],
    [' a/b:c@d-e.f_1 ', 'a/b:c@d-e.f_1'],
    [longest, longest],
    [`${longest}a`, null],
    ['-flag', null],
    ['.a', null],
    ['', null],
    [5, null],
  ];
  for (const [requested, chosen] of cases) assert.equal(chooseModel(kimi, requested), chosen);
  assert.equal(chooseReasoning(agent('codex'), 'xhigh'), 'xhigh');
  assert.equal(chooseReasoning(agent('codex'), 'utmost'), null);
  assert.equal(chooseReasoning(agent('claude'), 'high'), null);
});

test('model lists drop comments, blank lines and repeats', () => {
  const ids = parseLineSeparatedModels('# models\r\n\r\na/b\r\nc\na/b\n').map(({ id }) => id);
  assert.deepEqual(ids, ['default', 'a/b', 'c']);
  // The agent's notice that it has no models must not be taken for a model id.
  assert.equal(agent('cursor-agent').listModels?.parse('No Models Available here.'), null);
});

test('ids are exact, and a repeated one is refused', () => {
  assert.equal(getAgentDef('Claude'), null);
  // The second appearance of the same definition is enough to throw.
  assert.throws(() => registryOf([agent('pi'), agent('pi')]), /Duplicate agent definition id: pi/);
});
