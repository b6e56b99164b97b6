/*
 * Runs the gates against a real HTTP server on a free loopback port. One Express app carries two
 * browser gates, the sandbox step and a guarded route, and a last handler that answers whatever
 * gets through. `ask` sends real requests, so the tests that use it need the server that `before`
 * starts. Connections made that way come from this machine, so the checks that turn on the peer
 * address call the gate or the validator directly with hand-made request objects.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { createServer, request } from 'node:http';
import type { AddressInfo } from 'node:net';
import { after, before, test } from 'node:test';
import express from 'express';
import { sandboxForeignVisits } from './foreign-visits.ts';
import { apiTokenGate, browserOriginGate, isLocalSameOrigin } from './gates.ts';
import { requireLocalDaemonRequest, validateLocalDaemonRequest } from './local-guard.ts';

const app = express();
for (const [path, bindHost] of [
  ['/api', '127.0.0.1'],
  ['/shared', '0.0.0.0'],
] as const) {
  const extraOrigins = ['https://studio.example'];
  // Passing an own `env` keeps the settings of the test process out. With it the allowed ports are
  // 7456 and 3000.
  const env = { VX_WEB_PORT: '3000' };
  // The gate is told 7456 although the server listens elsewhere, so the cases can name fixed
  // ports. A port of 0 would refuse requests that carry an ordinary origin.
  app.use(path, browserOriginGate({ currentPort: () => 7456, bindHost, extraOrigins, env }));
}
app.use('/artifacts', sandboxForeignVisits);
app.options('/guarded', requireLocalDaemonRequest, (_request, response) => {
  response.status(204).end();
});
// Must stay last. A request that no gate ended gets 200 and a body without `error`, which the
// cases read as passed.
app.use((_request, response) => {
  response.json({ passed: true });
});
const server = createServer(app);

before(async () => {
  // Port 0 lets the system choose. The chosen port can be read only once the server listens, hence
  // the wait.
  server.listen(0, '127.0.0.1');
  await once(server, 'listening');
});
after(() => server.close());

/** `fetch` would not send a foreign Host header. */
async function ask(method: string, path: string, headers: Record<string, string> = {}) {
  const { port } = server.address() as AddressInfo;
  const outgoing = request({ port, host: '127.0.0.1', method, path, headers }).end();
  const [response] = await once(outgoing, 'response');
  let text = '';
  for await (const chunk of response) text += chunk;
  // An empty body, as with a 204, is not parsed; `error` is then the empty text.
  return { status: response.statusCode, error: text && JSON.parse(text).error, response };
}

test('the browser-origin gate lets the own pages in and keeps others out', async () => {
  // Each text belongs to another branch of the gate, so a case shows which rule refused the
  // request and not merely that one did.
  const foreign = 'Cross-origin requests are not allowed';
  const sandboxed = 'Origin: null not allowed for this route';
  const rebound = 'cross-origin request rejected';
  const cases: [string, string, Record<string, string>, string | undefined][] = [
    ['POST', '/api/projects', {}, undefined],
    ['POST', '/api/projects', { origin: 'http://localhost:7456' }, undefined],
    ['POST', '/api/projects', { origin: 'http://127.0.0.1:3000' }, undefined],
    ['POST', '/api/projects', { origin: 'https://studio.example' }, undefined],
    ['GET', '/api/projects', { origin: 'http://localhost:5173' }, foreign],
    ['GET', '/api/projects', { origin: 'http://localhost' }, undefined],
    ['POST', '/api/projects', { origin: 'http://localhost' }, foreign],
    ['GET', '/api/projects/p/raw/a/b.css', { origin: 'null' }, undefined],
    ['POST', '/api/projects/p/raw/a', { origin: 'null' }, sandboxed],
    ['GET', '/api/projects/p/files', { origin: 'null' }, sandboxed],
    [
      'GET',
      '/api/projects',
      { host: '192.168.1.5:7456', origin: 'http://192.168.1.5:7456' },
      undefined,
    ],
    [
      'GET',
      '/api/projects',
      { host: '192.168.1.5:7456', origin: 'http://192.168.1.6:7456' },
      foreign,
    ],
    // A page whose own name was pointed at this machine sends no Origin with a read.
    ['GET', '/api/projects', { host: 'evil.example:7456' }, rebound],
    ['GET', '/shared/projects', { host: 'evil.example:7456' }, rebound],
    ['GET', '/api/projects', { host: 'studio.example' }, undefined],
    ['GET', '/api/mcp/oauth/callback', { host: 'tunnel.example' }, undefined],
    [
      'GET',
      '/artifacts/page.html',
      { host: 'evil.example', origin: 'http://evil.example' },
      undefined,
    ],
  ];
  for (const [method, path, headers, error] of cases) {
    const answer = await ask(method, path, headers);
    assert.equal(answer.error, error, `${method} ${path} ${JSON.stringify(headers)}`);
    assert.equal(answer.status, error ? 403 : 200);
  }
});

test('the API token is asked of other machines only, probes excepted', () => {
  const gate = apiTokenGate('s3cret');
  const passes = (remoteAddress: string, path: string, authorization?: string) => {
    let passed = false;
    // These are the only parts of a request that the gate reads.
    const incoming = {
      baseUrl: '/api',
      path,
      headers: { authorization },
      socket: { remoteAddress },
    };
    // Both methods return the response itself, because the refusal chains `status` and `json`.
    const response = { status: () => response, json: () => response };
    // `Reflect.apply` accepts the partial objects without a cast. The gate works synchronously, so
    // `passed` is settled when it returns.
    Reflect.apply(gate, undefined, [incoming, response, () => (passed = true)]);
    return passed;
  };
  const lan = '192.168.1.9';
  // An IPv4 peer on a dual-stack socket shows up in this mapped form and must still count as
  // loopback.
  assert.equal(passes('::ffff:127.0.0.1', '/projects'), true);
  assert.equal(passes(lan, '/health'), true);
  assert.equal(passes(lan, '/projects'), false);
  // The scheme is matched in either case and may be followed by several blanks; one more word
  // after the token, as in the next line, spoils the match.
  assert.equal(passes(lan, '/projects', 'bearer  s3cret'), true);
  assert.equal(passes(lan, '/projects', 'Bearer s3cret more'), false);
  assert.equal(passes(lan, '/projects', 'Bearer wrong'), false);
});

test('guarded routes answer this machine only', async () => {
  // The slash at the end is accepted, but the answer carries the normalised origin without it.
  const { response } = await ask('OPTIONS', '/guarded', { origin: 'http://127.0.0.1:7456/' });
  assert.equal(response.statusCode, 204);
  assert.equal(response.headers['access-control-allow-origin'], 'http://127.0.0.1:7456');

  const check = (remoteAddress: string, headers: Record<string, string>) =>
    Reflect.apply(validateLocalDaemonRequest, undefined, [{ socket: { remoteAddress }, headers }])
      .ok;
  // The guard looks at the host name and not at the port, so 9999 passes.
  assert.equal(check('127.0.0.1', { host: 'localhost:9999' }), true);
  assert.equal(check('10.0.0.2', { host: 'localhost:9999' }), false);
  assert.equal(check('127.0.0.1', { host: 'evil.example' }), false);
  // An empty Origin header is still a header: it is checked and refused, unlike a missing one.
  assert.equal(check('127.0.0.1', { host: 'localhost', origin: '' }), false);
  assert.equal(check('127.0.0.1', { host: 'localhost', origin: 'http://127.0.0.1:7456/x' }), false);
});

test('a request without an origin counts as local by its host and port', () => {
  // With an empty `env` the only allowed port is 7456, so `localhost:8000` fails by its port
  // although the name is local.
  const local = (host: string) => isLocalSameOrigin({ headers: { host } }, 7456, {});
  assert.equal(local('localhost:7456'), true);
  assert.equal(local('localhost:8000'), false);
});

test('a design that another site opens runs in a sandbox', async () => {
  const policy = async (site: string) => {
    const headers = { 'sec-fetch-site': site, 'sec-fetch-mode': 'navigate' };
    const { response } = await ask('GET', '/artifacts/page.html', headers);
    return response.headers['content-security-policy'];
  };
  assert.equal(await policy('cross-site'), 'sandbox allow-scripts');
  assert.equal(await policy('same-origin'), undefined);
  // Browsers send `none` when the user opens the address directly, for instance from a bookmark.
  assert.equal(await policy('none'), undefined);
});
