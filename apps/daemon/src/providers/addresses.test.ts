/*
 * Checks how provider URLs are built from base URLs typed in different forms, with trailing
 * slashes, a version already present or a query. The cases compare whole addresses, so a lost or
 * doubled part shows up.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  appendVersionedApiPath,
  azureChatAddress,
  googleModelUrl,
  ollamaChatUrl,
} from './addresses.ts';

test('a base URL leads to the right path, however much of it the user typed', () => {
  // A version is `v` with digits alone, anywhere in the path: `/v1beta` doesn't count and gets
  // `/v1` added, while `/api/v3/anthropic` gets none.
  const cases: [base: string, path: string][] = [
    ['', '/v1/messages'],
    ['/v1/', '/v1/messages'],
    ['/proxy', '/proxy/v1/messages'],
    ['/api/v3/anthropic//?team=a', '/api/v3/anthropic/messages?team=a'],
    ['/v1beta', '/v1beta/v1/messages'],
  ];
  for (const [base, path] of cases) {
    assert.equal(
      appendVersionedApiPath(`https://h.test${base}`, '/messages'),
      `https://h.test${path}`,
    );
  }
  for (const base of ['', '/', '/api', '/api/']) {
    assert.equal(ollamaChatUrl(`http://localhost:11434${base}`), 'http://localhost:11434/api/chat');
  }
  assert.equal(
    googleModelUrl('https://h.test/', 'a b/c', 'streamGenerateContent', { alt: 'sse' }),
    'https://h.test/v1beta/models/a%20b%2Fc:streamGenerateContent?alt=sse',
  );
});

test('an Azure address names the deployment, or leaves the model to the body', () => {
  // A given version is trimmed and replaces the one in the query. A blank one counts as absent: a
  // plain base then takes the default, but a base with `/openai/v1` loses the parameter.
  const cases: [base: string, apiVersion: string | undefined, path: string, inBody: boolean][] = [
    ['', undefined, '/openai/deployments/my%20gpt/chat/completions?api-version=2024-10-21', false],
    [
      '/?a=1&api-version=x',
      ' 7 ',
      '/openai/deployments/my%20gpt/chat/completions?a=1&api-version=7',
      false,
    ],
    ['/openai/v1/?api-version=x&a=1', ' ', '/openai/v1/chat/completions?a=1', true],
    ['/openai/v1', 'preview', '/openai/v1/chat/completions?api-version=preview', true],
  ];
  for (const [base, apiVersion, path, inBody] of cases) {
    const address = azureChatAddress(`https://h.test${base}`, 'my gpt', apiVersion);
    assert.equal(address.url, `https://h.test${path}`);
    assert.equal(address.modelInBody, inBody);
  }
});
