/*
 * Drives the provider routes of a running test daemon against a fake model provider. Each test
 * that needs the provider assigns the shared reply handler before it calls the daemon, then looks
 * at the answer and at the requests the provider recorded. The helpers check and chat fill in the
 * provider's address and the key, so a case states only what differs. The tests share one daemon,
 * and its log is examined once, after all of them.
 */
import assert from 'node:assert/strict';
import { after, before, beforeEach, test } from 'node:test';
import { startTestDaemon, type TestDaemon } from '../testing/daemon.ts';
import { type ProviderReply, sendJson, startFakeProvider } from '../testing/model-provider.ts';
import type { ConnectionTestResult } from './checks/result.ts';

/**
 * Goes into a RegExp unescaped, so it must hold no character with a special meaning there.
 */
const KEY = 'secret-0123456789';
/**
 * The order matters: the expected paths and header names below follow it.
 */
const PROTOCOLS = ['anthropic', 'openai', 'azure', 'google', 'ollama'] as const;

let daemon: TestDaemon;
let provider: Awaited<ReturnType<typeof startFakeProvider>>;
let reply: ProviderReply;

// The arrow function looks up reply at each request, so a test can swap the handler while the
// server runs. The 3000 ms limit keeps the case of the missing body short.
before(async () => {
  provider = await startFakeProvider((request, response) => reply(request, response));
  daemon = await startTestDaemon({ env: { VX_CONNECTION_TEST_PROVIDER_TIMEOUT_MS: '3000' } });
});
after(async () => {
  await daemon.stop();
  await provider.stop();
  // Shows that the log did record a refusal, without which the search for the key below would
  // prove little. The 429 test provides it, with the key in the provider's text.
  assert(daemon.log.some((line) => line.includes('upstream error')));
  assert.doesNotMatch(daemon.log.join('\n'), new RegExp(KEY), 'the log holds no key');
});
beforeEach(() => {
  // Empties the array in place, because the provider goes on adding to the same one.
  provider.requests.length = 0;
});

/**
 * A check that finds a fault still answers 200, so the status is asserted here for passing and
 * failing cases alike. The body is spread last and can override baseUrl or apiKey.
 */
async function check(path: string, body: object): Promise<ConnectionTestResult> {
  const answer = await daemon.api<ConnectionTestResult>('POST', path, {
    baseUrl: provider.url,
    apiKey: KEY,
    ...body,
  });
  assert.equal(answer.status, 200);
  assert.doesNotMatch(JSON.stringify(answer.body), new RegExp(KEY));
  return answer.body;
}
const testProvider = (body: object) =>
  check('/api/test/connection', { mode: 'provider', model: 'm1', ...body });
const listModels = (body: object) => check('/api/provider/models', body);

/**
 * Collects the events as pairs in the order of arrival and returns once the daemon closes the
 * stream.
 */
async function chat(protocol: string, body: object): Promise<[event: string, data: unknown][]> {
  const events: [string, unknown][] = [];
  const init = {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ baseUrl: provider.url, apiKey: KEY, model: 'm1', ...body }),
  };
  for await (const { event, data } of daemon.events(`/api/proxy/${protocol}/stream`, init)) {
    events.push([event, data]);
  }
  return events;
}

test('a provider test sends the protocol its own request', async () => {
  // One body serves all five protocols: choices for openai and azure, candidates for google,
  // content for anthropic and message for ollama. None holds any text, and the test must pass all
  // the same.
  reply = (_request, response) =>
    sendJson(response, 200, {
      choices: [{}],
      candidates: [],
      content: [],
      message: { content: '' },
    });
  for (const protocol of PROTOCOLS) assert.equal((await testProvider({ protocol })).ok, true);
  // Five protocols make six requests, because openai first asks for the model list. The reply has
  // no such list, and the test goes on to the completion.
  assert.deepEqual(
    provider.requests.map(({ method, path }) => `${method} ${path}`),
    [
      'POST /v1/messages',
      'GET /v1/models',
      'POST /v1/chat/completions',
      'POST /openai/deployments/m1/chat/completions?api-version=2024-10-21',
      'POST /v1beta/models/m1:generateContent',
      'POST /api/chat',
    ],
  );
  // One header per request above, so authorization stands twice in a row for the two openai
  // requests.
  const names = [
    'x-api-key',
    'authorization',
    'authorization',
    'api-key',
    'x-goog-api-key',
    'authorization',
  ];
  for (const [index, name] of names.entries()) {
    const value = provider.requests[index]?.headers[name];
    assert.equal(value, name === 'authorization' ? `Bearer ${KEY}` : KEY);
  }
});

test('a local server that lacks the model is not asked for a completion', async () => {
  reply = (_request, response) => sendJson(response, 200, { data: [{ id: 'm2' }] });
  const { kind, detail } = await testProvider({ protocol: 'openai' });
  assert.deepEqual(
    [kind, detail],
    ['not_found_model', 'Model "m1" is not reported by the local provider.'],
  );
  // The model list was the only request; no completion followed.
  assert.equal(provider.requests.length, 1);
});

test('a provider that fails is explained, and what it echoes holds no key', async () => {
  // Sends the path and all headers back, so the key is in the provider's answer and the assertion
  // in check has something to catch.
  const echo: ProviderReply = ({ path, headers }, response) =>
    sendJson(response, 401, { error: { message: `${path} ${JSON.stringify(headers)}` } });
  const cases: [ProviderReply, kind: string][] = [
    [echo, 'auth_failed'],
    [(_request, response) => response.writeHead(302, { location: '/' }).end(), 'unknown'],
    [(_request, response) => response.destroy(), 'invalid_base_url'],
    // The headers arrive, the body never does.
    [(_request, response) => response.writeHead(200).write('{'), 'timeout'],
  ];
  for (const [answer, kind] of cases) {
    reply = answer;
    // The protocols run side by side, so the timeout case waits about 3 seconds in all and not for
    // each. The shared reply must stay unchanged until all have finished.
    const results = await Promise.all(PROTOCOLS.map((protocol) => testProvider({ protocol })));
    for (const result of results) assert.equal(result.kind, kind);
  }
  reply = echo;
  const listed = await listModels({ protocol: 'google' });
  // Google's list request carries the key in its query, so the echoed path shows whether it was
  // redacted.
  assert.match(String(listed.detail), /^\/v1beta\/models\?key=\[REDACTED\]/);
  // A line break and a euro sign can't stand in a header value, so the fault must be explained as
  // one of the API key.
  assert.match(
    String((await testProvider({ protocol: 'openai', apiKey: `${KEY}\n€` })).detail),
    /API key/,
  );
});

test('models are listed where the provider has a list', async () => {
  reply = (_request, response) => sendJson(response, 200, { data: [{ id: 'm1' }] });
  const { kind, models } = await listModels({ protocol: 'anthropic' });
  assert.deepEqual([kind, models], ['success', [{ id: 'm1', label: 'm1' }]]);
  assert.equal(provider.requests[0]?.path, '/v1/models?limit=1000');
  // The reply has the data list that Anthropic uses, in which the google reader finds no models.
  assert.equal((await listModels({ protocol: 'google' })).kind, 'no_models');
  // 'x' is no URL, yet the answer names the protocol, so that is judged first.
  assert.equal(
    (await listModels({ protocol: 'azure', baseUrl: 'x' })).kind,
    'unsupported_protocol',
  );
  assert.equal((await listModels({ protocol: 'ollama' })).detail, 'Unsupported protocol: ollama');
  assert.equal(
    (await listModels({ protocol: 'openai', baseUrl: 'http://10.0.0.1' })).kind,
    'forbidden',
  );
});

test('a chat is passed on piece by piece', async () => {
  reply = (_request, response) =>
    response.end('data: {"choices":[{"delta":{"content":"Hi"}}]}\n\ndata: [DONE]\n\n');
  const messages = [{ role: 'user', content: 'Hello' }];
  assert.deepEqual(await chat('openai', { messages, systemPrompt: 'Be brief' }), [
    ['start', { model: 'm1' }],
    ['delta', { delta: 'Hi' }],
    ['end', {}],
  ]);
  // The request set no maxTokens, so the default of 8192 is sent.
  assert.deepEqual(provider.requests[0]?.body, {
    model: 'm1',
    messages: [{ role: 'system', content: 'Be brief' }, ...messages],
    max_tokens: 8192,
    stream: true,
  });
  // The null message is dropped and the assistant role becomes model. The reply still has OpenAI's
  // form; only the request sent counts here.
  await chat('google', { messages: [null, { role: 'assistant', content: 'Hi' }], maxTokens: 9 });
  assert.deepEqual(provider.requests[1]?.body, {
    contents: [{ role: 'model', parts: [{ text: 'Hi' }] }],
    generationConfig: { maxOutputTokens: 9 },
  });
  // A provider may close its stream without a word of farewell.
  reply = (_request, response) => response.end();
  assert.deepEqual((await chat('anthropic', {})).at(-1), ['end', {}]);
});

test('a chat that fails ends with one error', async () => {
  // The refusal repeats the key, which gives the log check in the after hook a real case.
  reply = ({ headers }, response) =>
    response.writeHead(429).end(`slow down, ${headers['x-api-key']}`);
  const refused = await chat('anthropic', {});
  // Leaves out the start event, which is sent before the provider is asked.
  assert.deepEqual(refused.slice(1), [
    [
      'error',
      {
        message: 'Upstream error: 429',
        error: {
          code: 'RATE_LIMITED',
          message: 'Upstream error: 429',
          details: `slow down, ${KEY}`,
          retryable: true,
        },
      },
    ],
  ]);
  // The connection breaks before any response, so fetch rejects and no upstream status exists to
  // report.
  reply = (_request, response) => response.destroy();
  const broken = await chat('openai', {});
  assert.match(JSON.stringify(broken.slice(1)), /^\[\["error",\{.*"INTERNAL_ERROR"/);
});

test('requests that cannot be served are refused', async () => {
  const usable = { apiKey: KEY, model: 'm1', baseUrl: provider.url };
  // The first case lacks everything else too, which shows that the plugin check comes first. A
  // blank pluginId counts as none and falls through to the 400. Google has a default address, so
  // its message doesn't ask for baseUrl.
  const cases: [path: string, body: object, status: number, message: RegExp][] = [
    ['/api/proxy/openai/stream', { pluginId: 'p' }, 409, /^Plugin runs must go through/],
    [
      '/api/proxy/openai/stream',
      { ...usable, pluginId: ' ', baseUrl: '' },
      400,
      /^baseUrl, apiKey, and model/,
    ],
    ['/api/proxy/google/stream', { model: 'm1' }, 400, /^apiKey and model/],
    ['/api/proxy/openai/stream', { ...usable, baseUrl: 'http://10.0.0.1' }, 403, /Internal IPs/],
    ['/api/proxy/openai/stream', { ...usable, baseUrl: 'ftp://x' }, 400, /Only http/],
    ['/api/provider/models', usable, 400, /^protocol must be one of anthropic\|openai/],
    ['/api/provider/models', { protocol: 'openai', apiKey: ' ' }, 400, /^baseUrl and apiKey/],
    ['/api/test/connection', usable, 400, /^mode must be one of provider\|agent$/],
    ['/api/test/connection', { mode: 'agent', agentId: ' ' }, 400, /^agentId is required$/],
  ];
  for (const [path, body, status, message] of cases) {
    // Refusals come as plain JSON with a status, before any event stream opens, so the chat helper
    // isn't used.
    const answer = await daemon.api<{ error: { message: string } }>('POST', path, body);
    assert.equal(answer.status, status);
    assert.match(answer.body.error.message, message);
  }
});
