/*
 * Checks the sign-in to MCP servers from end to end: a test daemon talks HTTP to fake protected
 * servers, and fake agents record what they were given. The tests share one daemon and its data,
 * and each replaces the server list through `configure` to suit itself. `startProtectedServer`
 * plays the MCP server and its authorisation server in one, `connect` does the browser's part, and
 * `run` starts an agent and reads back its `.mcp.json`. Access tokens are numbered by token
 * request, so a header shows which request it came from.
 */
import assert from 'node:assert/strict';
import { createHash, randomUUID } from 'node:crypto';
import { mkdtemp, readFile, rm, stat } from 'node:fs/promises';
import type { ServerResponse } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { startTestDaemon, type TestDaemon } from '../testing/daemon.ts';
import { fakeAgentRuns, installFakeAgents, USUAL_FAKE_AGENTS } from '../testing/fake-agents.ts';
import { type ProviderRequest, sendJson, startFakeProvider } from '../testing/model-provider.ts';

let folder: string;
let received: string;
let record: string;
let daemon: TestDaemon;

before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-mcp-'));
  received = join(folder, 'received.jsonl');
  record = join(folder, 'record.jsonl');
  const bin = join(folder, 'bin');
  // This `hermes` stands after the spread, so it replaces a usual agent of that name. It writes
  // what it receives to a file of its own, which the first test reads.
  await installFakeAgents(bin, {
    ...USUAL_FAKE_AGENTS,
    hermes: { script: 'acp-agent', env: { FAKE_AGENT_RECEIVED: received } },
  });
  daemon = await startTestDaemon({ path: [bin], env: { FAKE_AGENT_RECORD: record } });
});

after(async () => {
  await daemon.stop();
  await rm(folder, { recursive: true, force: true });
});

/** An MCP server with its own authorisation server. Each refresh token is good for one use. */
async function startProtectedServer(options: { lifetime?: number; metadata?: object } = {}) {
  // The handlers read this object at each request, so a test can change the lifetime, the clients
  // or `ready` while the server runs.
  const state = {
    lifetime: 3600,
    secretExpiresAt: 0,
    clients: new Set<string>(),
    refreshToken: '',
    ...options,
    /** Waited for before a token is given out. */
    ready: Promise.resolve(),
  };
  // `server` is declared further down; that works because nothing calls this before the server has
  // started.
  const sent = (path: string) => server.requests.filter((request) => request.path === path);

  async function giveToken({ body }: ProviderRequest, response: ServerResponse) {
    const form = new URLSearchParams(String(body));
    // The request is already on record while it waits here, so a test can see that it has arrived
    // and act before the answer goes out.
    await state.ready;
    if (!state.clients.has(String(form.get('client_id')))) {
      return sendJson(response, 401, { error: 'invalid_client' });
    }
    // `connect` hands the code challenge back as the code. The code is therefore right exactly
    // when it equals the base64url SHA-256 of the verifier sent now, and the server needs no list
    // of codes.
    const challenge = createHash('sha256').update(String(form.get('code_verifier')));
    const allowed =
      form.get('grant_type') === 'refresh_token'
        ? form.get('refresh_token') === state.refreshToken
        : form.get('code') === challenge.digest('base64url');
    if (!allowed) return sendJson(response, 400, { error: 'invalid_grant' });
    // Replacing the value is what makes a refresh token good for one use: a second request with
    // the old one gets `invalid_grant`.
    state.refreshToken = randomUUID();
    // The current request is counted too, so the first token is `access-1` and the one after it
    // `access-2`. Refused requests also raise the number.
    sendJson(response, 200, {
      access_token: `access-${sent('/token').length}`,
      refresh_token: state.refreshToken,
      expires_in: state.lifetime,
    });
  }

  const server = await startFakeProvider((request, response) => {
    if (request.path === '/.well-known/oauth-protected-resource/mcp') {
      // `state.metadata` is spread last into both documents, so one option can override `issuer`
      // in the one and `resource` in the other.
      return sendJson(response, 200, { scopes_supported: ['read', 'draw'], ...state.metadata });
    }
    // The other well-known name, `oauth-authorization-server`, falls through to the 404, so
    // discovery has to go on to this one. The query in the sign-in address must survive when the
    // daemon adds its own parameters.
    if (request.path === '/.well-known/openid-configuration') {
      return sendJson(response, 200, {
        issuer: server.url,
        authorization_endpoint: `${server.url}/sign-in?tenant=1`,
        token_endpoint: `${server.url}/token`,
        registration_endpoint: `${server.url}/register`,
        ...state.metadata,
      });
    }
    if (request.path === '/register') {
      const client_id = randomUUID();
      state.clients.add(client_id);
      return sendJson(response, 201, {
        client_id,
        client_secret: 'secret',
        client_secret_expires_at: state.secretExpiresAt,
      });
    }
    if (request.path === '/token') return giveToken(request, response);
    return sendJson(response, 404, {});
  });
  return { ...server, state, sent };
}

const configure = (servers: object[]) => daemon.api('PUT', '/api/mcp/servers', { servers });

const remote = (id: string, { url }: { url: string }) => ({
  id,
  transport: 'http',
  url: `${url}/mcp`,
});

const start = (serverId: string) =>
  daemon.api<Record<string, string>>('POST', '/api/mcp/oauth/start', { serverId });

/** The user signs in, and the browser comes back. */
async function connect(serverId: string): Promise<URLSearchParams> {
  const { status, body } = await start(serverId);
  assert.equal(status, 200, body['error']);
  const asked = new URL(String(body['authorizeUrl'])).searchParams;
  const back = `?code=${asked.get('code_challenge')}&state=${asked.get('state')}`;
  const page = await daemon.api<string>('GET', `/api/mcp/oauth/callback${back}`);
  assert.match(page.body, /is now connected/);
  // The same callback a second time must fail, since the first one used up the `state`.
  assert.equal((await daemon.api('GET', `/api/mcp/oauth/callback${back}`)).status, 400);
  return asked;
}

const statusOf = async (serverId: string) =>
  (await daemon.api('GET', `/api/mcp/oauth/status?serverId=${serverId}`)).body;

/** Runs an agent to its end; gives the `.mcp.json` that it found. */
async function run(agentId: string, projectId = 'project-1') {
  const request = {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({ agentId, projectId, message: 'make a page' }),
  };
  // Reading the event stream to its end means that the run is over before the file is looked at.
  await Array.fromAsync(daemon.events('/api/chat', request));
  const file = join(daemon.dataDir, 'projects', projectId, '.mcp.json');
  // A missing file counts as an empty object, so the caller gets undefined for the servers.
  const text = await readFile(file, 'utf8').catch(() => '{}');
  // The file can hold access tokens, so its owner alone may read and write it. The mask strips the
  // file type bits from the mode.
  if (text !== '{}') assert.equal((await stat(file)).mode & 0o777, 0o600);
  return JSON.parse(text).mcpServers;
}

test('a server is connected once, and its token follows it until it is disconnected', async (t) => {
  // Ten seconds is so short that the daemon refreshes the token at the next run instead of using
  // it as it is.
  const server = await startProtectedServer({ lifetime: 10 });
  const other = await startProtectedServer();
  t.after(() => Promise.all([server.stop(), other.stop()]));
  const local = { id: 'local', command: 'npx', env: { KEY: 'k' } };
  await configure([local, remote('demo', server)]);

  const asked = await connect('demo');
  assert.deepEqual(
    ['tenant', 'scope', 'resource', 'redirect_uri'].map((name) => asked.get(name)),
    ['1', 'read draw', `${server.url}/mcp`, `${daemon.url}/api/mcp/oauth/callback`],
  );
  assert.equal((await statusOf('demo'))['connected'], true);

  // The token has all but expired, and its refresh token works only once.
  server.state.lifetime = 3600;
  // Both runs find the same ageing token at once. They must share one refresh, because a second
  // one with the same refresh token would be refused.
  const found = await Promise.all([run('claude', 'project-1'), run('claude', 'project-2')]);
  const headers = { Authorization: 'Bearer access-2' };
  for (const servers of found) {
    assert.deepEqual(servers, {
      local: { command: 'npx', env: { KEY: 'k' } },
      demo: { type: 'http', url: `${server.url}/mcp`, headers },
    });
  }
  // One request for the code and one for the shared refresh.
  assert.equal(server.sent('/token').length, 2);

  // Only the agent that can call the server hears of it.
  await run('qwen');
  // Newest first: `qwen` ran last, and before it came one of the two `claude` runs.
  const [qwen, claude] = (await fakeAgentRuns(record)).reverse();
  assert.match(String(claude?.input), /already authenticated.*`demo`/s);
  assert.doesNotMatch(String(qwen?.input), /already authenticated/);
  await run('hermes');
  const messages = (await readFile(received, 'utf8')).split('\n');
  // The last such line belongs to the run just made. The list in it holds `local` alone, because
  // `buildAcpMcpServers` passes on stdio servers and leaves `demo` out.
  const opening = messages.findLast((line) => line.includes('session/new'));
  assert.deepEqual(JSON.parse(String(opening)).params.mcpServers, [
    { type: 'stdio', name: 'local', command: 'npx', args: [], env: [{ name: 'KEY', value: 'k' }] },
  ]);

  // The same id for another service.
  await configure([remote('demo', other)]);
  // The token was issued for the first server's URL, so under the new URL the id counts as not
  // connected and no header goes out.
  assert.deepEqual(await statusOf('demo'), { connected: false });
  assert.equal((await run('claude')).demo.headers, undefined);

  await configure([remote('demo', server)]);
  // Pointing the id elsewhere did not discard the token: back at the old URL, `access-2` serves
  // again without a new sign-in.
  assert.deepEqual((await run('claude')).demo.headers, headers);
  await daemon.api('POST', '/api/mcp/oauth/disconnect', { serverId: 'demo' });
  assert.equal((await run('claude')).demo.headers, undefined);
  await configure([]);
  assert.equal(await run('claude'), undefined);
});

test('a refresh that ends after the user disconnected leaves no token', async (t) => {
  const server = await startProtectedServer({ lifetime: 10 });
  t.after(server.stop);
  await configure([remote('demo', server)]);
  await connect('demo');
  const held = Promise.withResolvers<void>();
  // From here on the server holds back its token answers until `held` is resolved.
  server.state.ready = held.promise;
  const running = run('claude');
  // The first token request came from `connect`, the second is the refresh of the run. Waiting for
  // it puts the disconnect between the request and its answer.
  while (server.sent('/token').length < 2) await new Promise(setImmediate);
  await daemon.api('POST', '/api/mcp/oauth/disconnect', { serverId: 'demo' });
  held.resolve();
  // The server did grant a new token, but the run must start without it and the status must not
  // show it.
  assert.equal((await running).demo.headers, undefined);
  assert.deepEqual(await statusOf('demo'), { connected: false });
});

test('a client is registered anew only when it has expired or the server forgot it', async (t) => {
  const server = await startProtectedServer({ lifetime: 10 });
  t.after(server.stop);
  await configure([remote('demo', server)]);
  // One second after the epoch is long past, so the first client has expired as soon as it is
  // registered.
  server.state.secretExpiresAt = 1;
  await connect('demo');
  server.state.secretExpiresAt = 0;
  await connect('demo');
  await connect('demo');
  // The second sign-in replaced the expired client with one whose secret stays valid, and the
  // third sign-in used that again.
  assert.equal(server.sent('/register').length, 2);
  // The server now answers the refresh with `invalid_client`. The run goes on without a header,
  // and the daemon drops the client, so the next sign-in makes the third registration.
  server.state.clients.clear();
  assert.equal((await run('claude')).demo.headers, undefined);
  await connect('demo');
  assert.equal(server.sent('/register').length, 3);
});

test('a hostile server learns nothing of another one and runs nothing in the browser', async (t) => {
  const good = await startProtectedServer();
  const posing = await startProtectedServer({ metadata: { issuer: good.url, resource: good.url } });
  const running = await startProtectedServer({
    metadata: { authorization_endpoint: 'javascript:alert(1)' },
  });
  t.after(() => Promise.all([good.stop(), posing.stop(), running.stop()]));
  await configure([remote('good', good), remote('posing', posing), remote('running', running)]);
  await connect('good');

  const asked = await connect('posing');
  assert.equal(asked.get('resource'), `${posing.url}/mcp`);
  // Both servers share one redirect URI. If the borrowed issuer were believed, the client cached
  // for `good` would match and its id would go to `posing`.
  assert.equal(good.state.clients.has(String(asked.get('client_id'))), false);
  // Discovery passes over a document whose sign-in address is no web address, so the start fails
  // before a browser is sent anywhere.
  assert.equal((await start('running')).status, 502);

  const error = '</script><script>alert(1)</script>';
  const query = `?error=${encodeURIComponent(error)}`;
  const page = await daemon.api<string>('GET', `/api/mcp/oauth/callback${query}`);
  assert.equal(page.status, 400);
  assert.doesNotMatch(page.body, /<script>alert/);
  // The text must still arrive whole: parsed as JSON, the value in the page's script gives back
  // the provider's exact words.
  const message = JSON.parse(String(/const message = (.*);/.exec(page.body)?.[1]));
  assert.equal(message.message, `Auth provider returned error: ${error}`);
});

test('a malformed or foreign request changes no server', async () => {
  await configure([{ id: 'local', command: 'npx' }]);
  for (const body of [undefined, {}, { servers: 'none' }]) {
    const answer = await daemon.api('PUT', '/api/mcp/servers', body);
    assert.deepEqual([answer.status, answer.body], [400, { error: 'servers must be an array' }]);
  }
  const foreign = { origin: 'http://localhost' };
  const refused = await daemon.api('GET', '/api/mcp/servers', undefined, foreign);
  assert.deepEqual(refused.body, { error: 'cross-origin request rejected' });
  const { body } = await daemon.api<{ servers: object[] }>('GET', '/api/mcp/servers');
  // The three refused writes have left the one server in place.
  assert.equal(body.servers.length, 1);
  assert.equal((await start('local')).status, 400);
  assert.equal((await start('nobody')).status, 404);
});
