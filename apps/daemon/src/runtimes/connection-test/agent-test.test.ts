/*
 * Tests the connection check end to end: fake agents are installed into a temporary folder, a
 * daemon is started with that folder as its path, and most tests post to its API and look at the
 * result. The daemon and folder are shared, set up once and removed at the end. The timeout test
 * calls the function in its own process instead, and the shutdown test starts a second daemon that
 * it can end.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { after, before, test } from 'node:test';
import { setTimeout as delay } from 'node:timers/promises';
import { waitForProcessExit } from '@vantrel/platform/processes';
import type { ConnectionTestResult } from '../../providers/checks/result.ts';
import { startTestDaemon, type TestDaemon } from '../../testing/daemon.ts';
import { type FakeAgent, installFakeAgents, nextFakeAgentRun } from '../../testing/fake-agents.ts';
import { testAgentConnection } from './agent-test.ts';

/**
 * Given to the daemon as an API key and printed by one of the agents, so that a leak would show in
 * a result or the log.
 */
const KEY = 'secret-0123456789';

let daemon: TestDaemon;
let folder: string;
let temporary: string;

const play = (script: string, env: Record<string, string> = {}): FakeAgent => ({ script, env });
/**
 * The keys name the executables, which can differ from the agent id: vibe-acp is what the id vibe
 * starts. Agents left out here, such as kimi, count as not installed.
 */
const AGENTS: Record<string, FakeAgent> = {
  qwen: play('plain', { FAKE_AGENT_ANSWER: 'OK' }),
  codex: play('codex', { FAKE_AGENT_ANSWER: 'ok' }),
  hermes: play('acp-agent', { FAKE_AGENT_ANSWER: 'ok', FAKE_AGENT_SWITCHES: 'stay' }),
  pi: play('pi-agent', { FAKE_AGENT_ANSWER: 'ok', FAKE_AGENT_SWITCHES: 'stay' }),
  'vibe-acp': play('acp-agent', { FAKE_AGENT_SWITCHES: 'fail-prompt' }),
  copilot: play('copilot', { FAKE_AGENT_ANSWER: 'The model fast is not supported' }),
  deepseek: play('failing', { FAKE_AGENT_STDERR: `${KEY}${'x'.repeat(195)}` }),
  gemini: play('plain', { FAKE_AGENT_ANSWER: '' }),
  'cursor-agent': play('failing', { FAKE_AGENT_STDERR: 'Not logged in' }),
  opencode: play('hanging'),
  claude: play('failing', { FAKE_AGENT_STDERR: '401 unauthorized' }),
};

before(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'vx-agent-test-'));
  temporary = path.join(folder, 'tmp');
  await mkdir(temporary);
  await installFakeAgents(path.join(folder, 'bin'), AGENTS);
  // These two lie outside the search path, so only a configured path can reach them.
  await installFakeAgents(path.join(folder, 'other'), { good: 'codex', bad: 'failing' });
  // Comes last, as the daemon is given the folders made above.
  daemon = await startTestDaemon({
    path: [path.join(folder, 'bin')],
    env: {
      TMPDIR: temporary,
      OPENAI_API_KEY: KEY,
      PI_GRACEFUL_SHUTDOWN_MS: '100',
    },
  });
});
after(async () => {
  // The daemon goes first, since it still works with files in the folder.
  await daemon.stop();
  await rm(folder, { recursive: true });
});

/**
 * An agent that fails is still a request that succeeded: the status is 200 and the outcome is in
 * the body.
 */
async function testAgent(agentId: string, body: object = {}): Promise<ConnectionTestResult> {
  const request = { mode: 'agent', agentId, ...body };
  const answer = await daemon.api<ConnectionTestResult>('POST', '/api/test/connection', request);
  assert.equal(answer.status, 200);
  return answer.body;
}

test('each agent is tried once and its outcome explained', async () => {
  // The deepseek case shows that secrets are removed before the text is shortened. Its 195 x and
  // the five characters before them make 200, and those five end the redaction mark. Shortening
  // first would have left 56789, the end of the key, which no longer looks like one.
  const cases: [agentId: string, kind: string, said: RegExp][] = [
    ['qwen', 'success', /^OK$/],
    ['codex', 'success', /^ok$/],
    ['hermes', 'success', /^ok$/],
    ['pi', 'success', /^ok$/],
    ['vibe', 'agent_spawn_failed', /out of credit$/],
    ['copilot', 'not_found_model', /got "The model fast is not supported"$/],
    ['deepseek', 'agent_spawn_failed', /^exit 1 · stderr: CTED\]x{195}$/],
    ['gemini', 'unknown', /^exit 0$/],
    ['cursor-agent', 'agent_auth_required', /cursor-agent login/],
    ['claude', 'agent_spawn_failed', /Claude Code could not authenticate/],
    ['kimi', 'agent_not_installed', /^$/],
    ['nobody', 'agent_not_installed', /^Unknown agent id: nobody$/],
  ];
  await Promise.all(
    cases.map(async ([agentId, kind, said]) => {
      // A model of blanks counts as none, hence the "default" below. A blank inside a name is
      // refused instead, as the last line of this test shows.
      const result = await testAgent(agentId, { model: ' ' });
      // The id is compared with itself only so that a failure names its agent.
      assert.deepEqual([agentId, result.kind, result.ok], [agentId, kind, kind === 'success']);
      assert.match(result.sample ?? result.detail ?? '', said);
      assert.equal(result.model, 'default');
    }),
  );
  // Tests work in folders of this prefix, and even those of failed agents must be gone once the
  // answers are in.
  const left = (await readdir(temporary)).filter((name) => name.startsWith('vx-conn-test-'));
  assert.deepEqual(left, []);
  assert.doesNotMatch(daemon.log.join('\n'), new RegExp(KEY));
  assert.equal((await testAgent('qwen', { model: 'no blanks' })).kind, 'invalid_model_id');
});

test('the result tells which Codex answered', async () => {
  const detected = path.join(folder, 'bin', 'codex');
  const good = path.join(folder, 'other', 'good');
  const bad = path.join(folder, 'other', 'bad');
  // The first path works and is used. The second starts but fails, so the Codex on the path is
  // tried after it. The third doesn't exist, so the one on the path is used from the start. The
  // test succeeds each time, and only the source tells these cases apart.
  const cases: [configured: string, source: string, used: string][] = [
    [good, 'configured', good],
    [bad, 'fallback_failed', detected],
    ['/nowhere/codex', 'fallback_invalid', detected],
  ];
  for (const [configured, source, used] of cases) {
    const agentCliEnv = { codex: { CODEX_BIN: configured } };
    const result = await testAgent('codex', { agentCliEnv });
    assert.deepEqual(
      [result.ok, result.usedExecutableSource, result.usedExecutablePath],
      [true, source, used],
    );
    assert.equal(result.configuredExecutablePath, configured);
    assert.equal(result.detectedExecutablePath, detected);
  }
});

test('an agent that never answers is ended in time', async (t) => {
  const { PATH } = process.env;
  t.after(() => Object.assign(process.env, { PATH }));
  // This call runs in the test's own process, so the path and the time limit are set here and not
  // on the daemon.
  process.env['PATH'] = `${path.join(folder, 'bin')}:${PATH}`;
  process.env['VX_CONNECTION_TEST_AGENT_TIMEOUT_MS'] = '200';
  const { kind, latencyMs } = await testAgentConnection({ agentId: 'opencode' });
  assert.equal(kind, 'timeout');
  assert(latencyMs >= 200);
});

test('a client that leaves ends the agent', async () => {
  const leaving = new AbortController();
  const started = performance.now();
  const body = JSON.stringify({ mode: 'agent', agentId: 'opencode' });
  const headers = { 'content-type': 'application/json' };
  const { signal } = leaving;
  const asked = fetch(`${daemon.url}/api/test/connection`, {
    method: 'POST',
    headers,
    body,
    signal,
  });
  // Leaves the request time to reach the daemon and start the agent before the client goes.
  setTimeout(() => leaving.abort(), 500);
  await assert.rejects(asked);
  // The client has no answer to look at any more, so the log has to show that the daemon noticed.
  // The limit makes a missing line fail with the log as its message instead of looping forever.
  while (!daemon.log.some((line) => line.includes('OpenCode → aborted'))) {
    assert(performance.now() - started < 20_000, daemon.log.join('\n'));
    await delay(20);
  }
});

test('a daemon that ends takes the agent it tests along', async () => {
  const bin = path.join(folder, 'stubborn');
  const record = path.join(folder, 'record');
  // The agent ignores SIGTERM, so a daemon that merely asked it to end would leave it running.
  const env = { FAKE_AGENT_IGNORE_SIGTERM: '1', FAKE_AGENT_RECORD: record };
  await installFakeAgents(bin, { opencode: { script: 'hanging', env } });
  const ending = await startTestDaemon({ path: [bin], env: { TMPDIR: temporary } });
  const body = { mode: 'agent', agentId: 'opencode' };
  // The rejection is awaited later but handled from here on, as it may come while the daemon is
  // still ending.
  const asked = assert.rejects(ending.api('POST', '/api/test/connection', body));
  // Waits until the agent really runs; ending the daemon earlier would leave nothing to check.
  const { pid } = await nextFakeAgentRun(record);
  ending.child.kill();
  await delay(150); // A second signal ends it at once, unless it's the first one passed on.
  await ending.stop();
  await asked;
  assert(await waitForProcessExit(pid, 10_000));
});
