import assert from 'node:assert/strict';
import { type TestContext, test } from 'node:test';
import { startFakeProvider } from '../../testing/model-provider.ts';
import { buildTracePayload } from './payload.ts';
import { reportRunCompleted } from './report-run.ts';
import { readTelemetrySinkConfig } from './sink.ts';
import type { RunTraceContext } from './trace-context.ts';

const consent = { metrics: true, content: true };

const trace = (changes: Partial<RunTraceContext> = {}): RunTraceContext => ({
  projectId: '',
  conversationId: '',
  run: { runId: 'run', status: 'succeeded', startedAt: 0, endedAt: 1000 },
  message: { messageId: '', prompt: 'Hi', output: '' },
  artifacts: [],
  tools: [],
  eventsSummary: { toolCalls: 0, errors: 0, durationMs: 1000 },
  prefs: consent,
  runtime: { nodeVersion: 'v26', os: 'linux', osRelease: '6', arch: 'x64' },
  ...changes,
});

const warningsOf = (t: TestContext): string[] => {
  const warnings: string[] = [];
  t.mock.method(console, 'warn', (text: string) => warnings.push(text));
  return warnings;
};

/** Sends one trace to a Langfuse that answers with these statuses, one after another. */
async function send(statuses: number[], context = trace(), env: Record<string, string> = {}) {
  const langfuse = await startFakeProvider((_request, response) => {
    response.writeHead(statuses.shift() ?? 200).end('{"errors":[{"id":"x"}]}');
  });
  const keys = { LANGFUSE_PUBLIC_KEY: 'pk', LANGFUSE_SECRET_KEY: 'sk ' };
  await reportRunCompleted(context, { LANGFUSE_BASE_URL: `${langfuse.url}/`, ...keys, ...env });
  await langfuse.stop();
  return langfuse.requests;
}

test('a trace is sent again only when that may help, and is then given up', async (t) => {
  const warnings = warningsOf(t);
  const [request, ...others] = await send([503, 207]);
  assert.equal(others.length, 1);
  assert.equal(request?.path, '/api/public/ingestion');
  assert.equal(request.headers.authorization, `Basic ${btoa('pk:sk')}`);
  assert.equal((await send([400])).length, 1);
  assert.equal((await send([429, 500])).length, 2);
  assert.equal((await send([503], trace(), { LANGFUSE_RETRIES: '0' })).length, 1);
  await reportRunCompleted(trace(), {
    VANTREL_TELEMETRY_RELAY_URL: 'http://127.0.0.1:1',
    VANTREL_TELEMETRY_RETRIES: '0',
  });
  const body = '{"errors":[{"id":"x"}]}';
  assert.deepEqual(warnings, [
    '[langfuse-trace] Per-event errors (1): [{"id":"x"}]',
    `[langfuse-trace] Ingestion failed 400: ${body}`,
    `[langfuse-trace] Ingestion failed 500: ${body}`,
    `[langfuse-trace] Ingestion failed 503: ${body}`,
    '[langfuse-trace] Relay fetch error: TypeError: fetch failed',
  ]);
});

test('a trace without a place to go or over 1 MiB is dropped with a warning', async (t) => {
  const warnings = warningsOf(t);
  await reportRunCompleted(trace(), { LANGFUSE_PUBLIC_KEY: 'pk' });
  await reportRunCompleted(trace(), {});
  const call = { name: 'Read', startedAt: 0, endedAt: 0, output: 'ä'.repeat(4096) };
  const tools = Array.from({ length: 260 }, (_, index) => ({ ...call, id: String(index) }));
  assert.deepEqual(await send([], trace({ tools })), []);
  assert.equal(warnings.length, 2);
  assert.match(warnings[0] ?? '', /no relay or Langfuse credentials are configured$/);
  assert.match(warnings[1] ?? '', /^\[langfuse-trace] Batch too large .* > 1048576B\), dropping/);
});

test('the relay goes first, and its own limits before those of Langfuse', () => {
  const langfuse = {
    LANGFUSE_PUBLIC_KEY: 'pk',
    LANGFUSE_SECRET_KEY: 'sk',
    LANGFUSE_TIMEOUT_MS: '700ms',
    LANGFUSE_RETRIES: '-1',
  };
  const relay = { ...langfuse, VANTREL_TELEMETRY_RELAY_URL: ' https://relay.test// ' };
  const sink = { kind: 'relay', relayUrl: 'https://relay.test', retries: 1 };
  assert.deepEqual(readTelemetrySinkConfig(relay), { ...sink, timeoutMs: 700 });
  assert.deepEqual(readTelemetrySinkConfig({ ...relay, VANTREL_TELEMETRY_TIMEOUT_MS: 'soon' }), {
    ...sink,
    timeoutMs: 20_000,
  });
  assert.equal(readTelemetrySinkConfig(langfuse)?.kind, 'langfuse');
});

test('long texts and lists are cut, in whole characters', () => {
  const artifact = { slug: 'a.html', type: 'html', sizeBytes: 1 };
  const [root, ...rest] = buildTracePayload(
    trace({
      conversationId: 'c'.repeat(201),
      message: { messageId: '', prompt: `x${'🎨'.repeat(3000)}`, output: '' },
      artifacts: Array.from({ length: 51 }, () => artifact),
      eventsSummary: { toolCalls: 0, errors: 1, durationMs: 1000 },
      prefs: { ...consent, artifactManifest: true },
    }),
  );
  assert.equal(root?.body['input'], `x${'🎨'.repeat(2047)}`);
  assert.equal(root.body['output'], undefined);
  assert.equal(root.body['sessionId'], undefined);
  assert.deepEqual(root.body['tags'], ['vantrel', 'project:', 'os:linux']);
  assert.deepEqual(
    rest.map(({ body }) => [body['name'], body['level']]),
    [
      ['agent-run', 'DEFAULT'],
      ['llm', 'DEFAULT'],
      ['artifact-summary', undefined],
      ['error-summary', 'ERROR'],
    ],
  );
  assert.deepEqual(rest[2]?.body['metadata'], {
    artifacts: Array.from({ length: 50 }, () => artifact),
    artifactsTruncated: true,
  });
});
