import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { setTimeout as delay } from 'node:timers/promises';
import { startTestDaemon, type TestDaemon } from '../testing/daemon.ts';
import { installFakeAgents } from '../testing/fake-agents.ts';
import { sendJson, startFakeProvider } from '../testing/model-provider.ts';

let folder: string;
let daemon: TestDaemon;
let relay: Awaited<ReturnType<typeof startFakeProvider>>;

before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-telemetry-'));
  await installFakeAgents(join(folder, 'bin'), { claude: 'claude' });
  relay = await startFakeProvider((_request, response) => sendJson(response, 207, { errors: [] }));
  daemon = await startTestDaemon({
    path: [join(folder, 'bin')],
    env: {
      VANTREL_TELEMETRY_RELAY_URL: `${relay.url}/traces/`,
      POSTHOG_KEY: 'phc_test',
      POSTHOG_HOST: relay.url,
    },
  });
});

after(async () => {
  await relay.stop();
  await daemon.stop();
  await rm(folder, { recursive: true, force: true });
});

const consent = (telemetry: Record<string, boolean>) =>
  daemon.api('PUT', '/api/app-config', { telemetry, installationId: 'installation-1' });

const analyticsConfig = async () => (await daemon.api('GET', '/api/analytics/config')).body;

test('nothing leaves the machine before the user agrees; then each run is reported once', async () => {
  const created = await daemon.api<{ conversationId: string }>('POST', '/api/projects', {
    id: 'shop',
    name: 'Shop',
  });
  const { conversationId } = created.body;

  /** One turn as the user interface does it, up to the save that completes the answer. */
  async function finishTurn(messageId: string): Promise<string> {
    const turn = { projectId: 'shop', conversationId, assistantMessageId: messageId };
    const request = { ...turn, agentId: 'claude', message: 'Write to ann@example.com' };
    const { runId } = (await daemon.api<{ runId: string }>('POST', '/api/runs', request)).body;
    for await (const { event } of daemon.events(`/api/runs/${runId}/events`)) {
      if (event === 'end') break;
    }
    const message = {
      role: 'assistant',
      content: 'Written to bob@example.com.',
      runId,
      runStatus: 'succeeded',
      producedFiles: [{ name: 'index.html', size: 5, kind: 'html' }],
    };
    const path = `/api/projects/shop/conversations/${conversationId}/messages/${messageId}`;
    await daemon.api('PUT', path, message);
    for (let save = 1; save <= 2; save++) {
      await daemon.api('PUT', path, { ...message, telemetryFinalized: true });
    }
    return runId;
  }

  const disabled = { enabled: false, key: null, host: null };
  assert.deepEqual(await analyticsConfig(), disabled);
  await finishTurn('answer-1');
  await consent({ metrics: true, content: false });
  await finishTurn('answer-2');
  await consent({ metrics: false, content: true });
  assert.deepEqual(await analyticsConfig(), disabled);
  await finishTurn('answer-3');

  await consent({ metrics: true, content: true });
  assert.deepEqual(await analyticsConfig(), {
    enabled: true,
    key: 'phc_test',
    host: relay.url,
    installationId: 'installation-1',
  });
  const reported = [await finishTurn('answer-4'), await finishTurn('answer-5')];
  while (relay.requests.length < reported.length) await delay(10);
  assert.deepEqual(
    relay.requests.map(({ body }) => body.batch[0].body.id),
    reported,
  );

  const [request] = relay.requests;
  assert.equal(request?.path, '/traces');
  assert.equal(request.headers['x-vantrel-telemetry'], 'langfuse-ingestion-v1');
  const [trace, , generation, tool, ...rest] = request.body.batch;
  assert.deepEqual(rest, []);
  assert.equal(trace.body.userId, 'installation-1');
  assert.equal(trace.body.input, 'Write to [REDACTED:email]');
  assert.equal(trace.body.output, 'Written to [REDACTED:email].');
  assert.equal(trace.body.metadata.artifacts, undefined);
  assert.deepEqual(generation.body.usage, { input: 12, output: 7, total: 19, unit: 'TOKENS' });
  assert.deepEqual([tool.body.name, tool.body.output], ['tool:Bash', 'index.html']);
});
