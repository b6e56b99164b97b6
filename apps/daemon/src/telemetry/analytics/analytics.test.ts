/*
 * Checks the analytics path from request headers and environment to the batch that reaches the
 * server. The first test runs the real service against a local server that drops every connection,
 * while the consent in a temporary settings file is switched off, on and off again. The other two
 * cover the header and environment readers on their own.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { setTimeout as delay } from 'node:timers/promises';
import { startFakeProvider } from '../../testing/model-provider.ts';
import { readPosthogConfig } from './config.ts';
import { readAnalyticsContext } from './context.ts';
import { createAnalyticsService } from './service.ts';

test('events go out while the user agrees, and what is still held stays when they no longer do', async (t) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'vx-analytics-'));
  // Dropping the connection makes each delivery fail, so the client still holds the event when
  // consent ends.
  const posthog = await startFakeProvider((_request, response) => response.destroy());
  t.after(async () => {
    await posthog.stop();
    await rm(dataDir, { recursive: true, force: true });
  });
  const agree = (metrics: boolean) =>
    writeFile(join(dataDir, 'app-config.json'), JSON.stringify({ telemetry: { metrics } }));
  const env = { POSTHOG_KEY: 'phc_test', POSTHOG_HOST: posthog.url };
  const analytics = createAnalyticsService(dataDir, env);
  const context = readAnalyticsContext({ headers: { 'x-vx-analytics-anonymous-id': ' someone ' } });
  assert.ok(context);
  const capture = (name: string) =>
    analytics.capture({
      name,
      context,
      appVersion: '1.2.3',
      properties: { button: 'send', locale: 'xx' },
      insertId: 'event-1',
    });

  await agree(false);
  capture('before');
  // The service reads consent in the background. Without this pause, the check for 'before' could
  // run after the next write and find consent given.
  await delay(50);
  await agree(true);
  capture('opened');
  // Consent may be withdrawn only after a first attempt has arrived, or 'opened' might never be
  // sent at all.
  while (posthog.requests.length === 0) await delay(5);
  await agree(false);
  const sent = posthog.requests.length;
  await analytics.shutdown();
  // Shutdown tries to deliver the held event again, but the service's own fetch checks consent
  // each time and answers 403 without a request, so the count stays the same.
  assert.equal(posthog.requests.length, sent);

  const [event, ...others] = posthog.requests[0]?.body.batch ?? [];
  assert.deepEqual(others, []);
  assert.deepEqual([event.event, event.distinct_id], ['opened', 'someone']);
  const { button, locale, session_id, $insert_id } = event.properties;
  // The locale is 'en' although the event's properties say 'xx', because values from the context
  // overwrite them. The session id falls back to the trimmed anonymous id, as no session header
  // was given.
  assert.deepEqual([button, locale, session_id, $insert_id], ['send', 'en', 'someone', 'event-1']);
});

test('a client without an anonymous id takes no part; unknown kinds count as web', () => {
  const headers = {
    'x-vx-analytics-anonymous-id': 'someone',
    'x-vx-analytics-session-id': 'session',
    'x-vx-analytics-client-type': 'Desktop',
    'x-vx-analytics-request-id': 'request',
  };
  // The client type is compared exactly, so 'Desktop' with a capital counts as unknown.
  assert.deepEqual(readAnalyticsContext({ headers }), {
    anonymousId: 'someone',
    sessionId: 'session',
    clientType: 'web',
    locale: 'en',
    requestId: 'request',
  });
  const anonymous = { ...headers, 'x-vx-analytics-anonymous-id': ' ' };
  assert.equal(readAnalyticsContext({ headers: anonymous }), undefined);
});

test('the host loses its slashes; a blank key turns analytics off', () => {
  const key = { POSTHOG_KEY: ' phc ' };
  const host = (value: string) => readPosthogConfig({ ...key, POSTHOG_HOST: value })?.host;
  assert.equal(host(' https://ph.test/in// '), 'https://ph.test/in');
  assert.match(host(' ') ?? '', /^https:/);
  assert.equal(readPosthogConfig({ POSTHOG_KEY: ' ' }), undefined);
});
