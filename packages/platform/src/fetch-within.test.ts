/*
 * Runs the fetch helpers against a real local server, whose three routes give a normal answer, one
 * that never ends and one that unpacks to a huge body.
 */
import assert from 'node:assert/strict';
import { createServer } from 'node:http';
import { after, before, test } from 'node:test';
import { gzipSync } from 'node:zlib';
import { BodyTooLargeError, bodyText, fetchWithin } from './fetch-within.ts';

/**
 * One MiB above the default limit of 32, yet tiny once packed.
 */
const bomb = gzipSync(Buffer.alloc(33 * 1024 * 1024));
const server = createServer((request, response) => {
  if (request.url === '/slow') response.write('begun, never ended');
  else if (request.url === '/bomb') response.setHeader('content-encoding', 'gzip').end(bomb);
  else response.end(JSON.stringify({ method: request.method, filler: 'x'.repeat(5000) }));
});
let base = '';

before(async () => {
  // Port 0 lets the system choose a free one.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const address = server.address();
  if (address && typeof address === 'object') base = `http://127.0.0.1:${address.port}`;
});
after(() => {
  // The `/slow` answers are never ended, so their connections must be cut for the server to close.
  server.closeAllConnections();
  server.close();
});

test('the limits cover the body', async () => {
  const answer = await fetchWithin(`${base}/`, { method: 'POST' }, { timeoutMs: 5000 });
  assert.match(answer.text(), /"method":"POST"/);
  await assert.rejects(fetchWithin(`${base}/slow`, {}, { timeoutMs: 100 }), {
    name: 'TimeoutError',
  });
  // The filler alone is 5000 bytes, above the 4000 allowed.
  await assert.rejects(
    fetchWithin(`${base}/`, {}, { timeoutMs: 5000, maxBytes: 4000 }),
    BodyTooLargeError,
  );
  // The caller's signal fires at 50 ms, long before the helper's own limit.
  await assert.rejects(
    fetchWithin(`${base}/slow`, {}, { timeoutMs: 5000, signal: AbortSignal.timeout(50) }),
    { name: 'TimeoutError' },
  );
});

test('a small packed body that unfolds without end is given up', async () => {
  await assert.rejects(fetchWithin(`${base}/bomb`, {}, { timeoutMs: 60_000 }), BodyTooLargeError);
  await assert.rejects(bodyText(await fetch(`${base}/bomb`)), BodyTooLargeError);
});
