import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { setTimeout as delay } from 'node:timers/promises';
import { cursorAuthGuidance } from '../diagnosis/cursor-login.ts';
import type { Machine } from '../launch/machine.ts';
import { agentCapabilities, isKnownModel } from '../model-cache.ts';
import { AGENT_DEFS, getAgentDef } from '../registry.ts';
import { detectAgents, probe } from './detect-agents.ts';
import type { DetectedAgent } from './detected-agent.ts';

const FAKES = path.join(import.meta.dirname, '../../testing/agents');
const fake = (script: string) => `exec '${process.execPath}' '${FAKES}/${script}.mjs' "$@"`;

let folder: string;
before(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'detection-'));
});
after(() => rm(folder, { recursive: true }));

/** A machine whose search path holds only these programs (name → shell script). */
async function machineWith(name: string, programs: Record<string, string>): Promise<Machine> {
  const bin = path.join(folder, name);
  await mkdir(path.join(bin, 'pids'), { recursive: true });
  for (const [program, script] of Object.entries(programs)) {
    const text = `#!/bin/sh\n: > '${bin}/pids/'$$\n${script}\n`;
    await writeFile(path.join(bin, program), text, { mode: 0o755 });
  }
  return {
    platform: process.platform,
    arch: process.arch,
    env: { PATH: bin, VX_AGENT_HOME: bin },
  };
}

/** The programs that were started on the machine and still run. */
async function stillRunning({ env }: Machine): Promise<string[]> {
  const pids = await readdir(path.join(env['PATH'] ?? '', 'pids'));
  return pids.filter((pid) => {
    try {
      return process.kill(Number(pid), 0);
    } catch {
      return false;
    }
  });
}

const answers = (cases: Record<string, string>) =>
  `case "$*" in\n${Object.entries(cases)
    .map(([args, script]) => `'${args}') ${script};;`)
    .join('\n')}\nesac`;

test('without any agent the list answers at once, with models and links', async () => {
  const machine = await machineWith('empty', {});
  const agents = await detectAgents({}, machine);
  assert.deepEqual(
    agents.map(({ id }) => id),
    AGENT_DEFS.map(({ id }) => id),
  );
  const gemini = agents.find(({ id }) => id === 'gemini');
  assert.deepEqual(gemini, {
    id: 'gemini',
    name: 'Gemini CLI',
    bin: 'gemini',
    versionArgs: ['--version'],
    promptViaStdin: true,
    streamFormat: 'json-event-stream',
    eventParser: 'gemini',
    models: getAgentDef('gemini')?.fallbackModels,
    available: false,
    installUrl: 'https://github.com/google-gemini/gemini-cli',
    docsUrl: 'https://github.com/google-gemini/gemini-cli#readme',
  });
});

test('sixteen agents, one of them hanging, are found and leave nothing running', async () => {
  const acp = `[ "$1" = --version ] && exit 3\n${fake('acp-agent')}`;
  const machine = await machineWith('full', {
    claude: answers({
      '--version': "printf '\\n1.2.3 \\nbuild 7\\n'",
      '-p --help': 'echo "  --add-dir <folder>"',
    }),
    codex: 'exit 127',
    gemini: 'echo 4.5.6',
    opencode: 'exit 0',
    'cursor-agent': answers({
      '--version': 'echo 7',
      models: 'echo "No Models Available for this account"',
      status: 'echo "Not logged in"',
    }),
    qwen: 'exec /bin/sleep 60',
    qodercli: 'echo 1',
    copilot: 'echo 1',
    deepseek: 'echo 1',
    pi: `[ "$1" = --version ] && echo 0.7 >&2 && exit\n${fake('pi-agent')}`,
    ...{ devin: acp, hermes: acp, kimi: acp, 'kiro-cli': acp, kilo: acp, 'vibe-acp': acp },
  });
  const startedAt = performance.now();
  const agents = await detectAgents({}, machine);
  assert.ok(performance.now() - startedAt < 30_000);

  const found = new Map(agents.map((agent): [string, DetectedAgent] => [agent.id, agent]));
  assert.deepEqual(
    agents.filter(({ available }) => !available).map(({ id }) => id),
    ['codex'],
  );
  assert.equal(found.get('claude')?.version, '1.2.3');
  assert.deepEqual(agentCapabilities.get('claude'), { partialMessages: false, addDir: true });
  assert.equal(found.get('qwen')?.version, null);
  assert.equal(found.get('opencode')?.version, '');
  assert.equal(found.get('pi')?.version, '0.7');

  const modelIds = (id: string) => found.get(id)?.models.map((model) => model.id);
  assert.deepEqual(modelIds('opencode'), ['default']);
  assert.deepEqual(modelIds('pi'), ['default', 'acme/fast', 'acme/deep']);
  for (const id of ['devin', 'hermes', 'kimi', 'kiro', 'kilo', 'vibe']) {
    assert.deepEqual(modelIds(id), ['default', 'fast', 'deep'], id);
  }
  const kilo = getAgentDef('kilo');
  assert.ok(kilo && isKnownModel(kilo, 'deep'));

  const cursor = found.get('cursor-agent');
  assert.equal(cursor?.authStatus, 'missing');
  assert.equal(cursor?.authMessage, cursorAuthGuidance());
  assert.deepEqual(cursor?.models, getAgentDef('cursor-agent')?.fallbackModels);

  for (let wait = 0; wait < 20 && (await stillRunning(machine)).length > 0; wait += 1) {
    await delay(100);
  }
  assert.deepEqual(await stillRunning(machine), []);
});

test('a login that cannot be told is unknown, and the configured program is the one asked', async () => {
  const machine = await machineWith('configured', {
    'cursor-agent': 'exit 127',
    mine: answers({ '--version': 'echo 8', status: 'echo offline >&2; exit 1' }),
  });
  const def = getAgentDef('cursor-agent');
  assert.ok(def);
  const mine = path.join(folder, 'configured', 'mine');
  const agent = await probe(def, { CURSOR_AGENT_BIN: mine }, machine);
  assert.equal(agent.path, mine);
  assert.equal(agent.version, '8');
  assert.equal(agent.authStatus, 'unknown');
  assert.match(agent.authMessage ?? '', /could not be verified/);
});
