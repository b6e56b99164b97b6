/*
 * Runs `judgeSmokeAnswer` on made-up provider answers and pins the verdict together with its text.
 * The cases cover the answer shapes of the protocols, error statuses and the removal of the key
 * from the text that is shown.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { redactionOf } from '@vantrel/platform/secret-redaction';
import type { ProviderProtocol } from '../protocols.ts';
import { judgeSmokeAnswer } from './completion.ts';

const KEY = 'key-0123456789';

/**
 * Strings go in as raw body text and other values as JSON, so a case can also be an empty or
 * unparsable body. The second item of the result is the sample, or the detail when there is no
 * sample.
 */
function judge(protocol: ProviderProtocol, status: number, body: unknown, local = false) {
  const text = typeof body === 'string' ? body : JSON.stringify(body);
  const expected = { protocol, model: 'm1', enforceResponseModel: local };
  const { kind, detail, sample } = judgeSmokeAnswer(status, text, expected, redactionOf(KEY));
  return [kind, sample ?? detail];
}

const openAi = (content: string, extra = {}) => ({ choices: [{ message: { content }, ...extra }] });

test('a 2xx answer passes when it is a completion', () => {
  // The reply needn't be exactly "ok", though one that speaks of a missing model fails even with
  // status 200. A sample holds at most 120 characters, ellipsis included: 121 are cut to 119 and
  // the mark.
  const cases: [ProviderProtocol, unknown, kind: string, said: string][] = [
    ['openai', openAi(' Ok,\n here '), 'success', 'Ok, here'],
    ['openai', openAi('', { finish_reason: 'length' }), 'success', 'valid completion (length)'],
    ['openai', { ...openAi('ok'), model: 'm2' }, 'success', 'ok'],
    ['azure', { choices: [{ text: 'ok' }] }, 'success', 'ok'],
    [
      'anthropic',
      { content: [{ type: 'thinking' }, { type: 'text', text: 'ok' }] },
      'success',
      'ok',
    ],
    ['anthropic', { content: [] }, 'success', 'valid completion'],
    [
      'google',
      { candidates: [{ content: { parts: [{ text: 'o' }, {}, { text: 'k' }] } }] },
      'success',
      'ok',
    ],
    ['ollama', { message: { content: 'ok' } }, 'success', 'ok'],
    ['openai', openAi('x'.repeat(121)), 'success', `${'x'.repeat(119)}…`],
    [
      'openai',
      openAi('Model m1 does not exist'),
      'not_found_model',
      'Expected smoke test reply "ok"; got "Model m1 does not exist"',
    ],
    ['openai', '', 'unknown', 'Provider returned a 2xx response without assistant text'],
    ['openai', { error: { message: 'no credit' } }, 'unknown', 'no credit'],
    ['ollama', [], 'unknown', '[]'],
  ];
  for (const [protocol, body, ...verdict] of cases) {
    assert.deepEqual(judge(protocol, 200, body), verdict);
  }
  // The same answer passes above, where the model's name isn't enforced.
  assert.deepEqual(judge('openai', 200, { ...openAi('ok'), model: 'm2' }, true), [
    'not_found_model',
    'Provider responded with model "m2" instead of requested "m1".',
  ]);
});

test('an error status tells what to mend', () => {
  const cases: [status: number, body: string, kind: string, detail?: string][] = [
    [401, 'no', 'auth_failed'],
    [403, 'no', 'forbidden'],
    [404, 'The model m1 was not found', 'not_found_model'],
    [404, '', 'invalid_base_url', 'HTTP 404 from provider; check the Base URL path.'],
    [429, 'no', 'rate_limited'],
    [503, 'no', 'upstream_unavailable'],
    [400, 'x'.repeat(300), 'unknown', 'x'.repeat(240)],
  ];
  // Cases without a detail expect the body itself back.
  for (const [status, body, kind, detail = body] of cases) {
    assert.deepEqual(judge('openai', status, body), [kind, detail]);
  }
});

test('a key that lies across a cut is gone, also where the parser quotes it', () => {
  const gone = '[REDACTED]';
  // Redaction has to come before the cut at 240: after 232 characters there is room for 8 of the
  // placeholder. Cutting first would leave 8 characters of the key, which no longer match the
  // whole key.
  assert.deepEqual(judge('openai', 400, 'x'.repeat(232) + KEY), [
    'unknown',
    'x'.repeat(232) + gone.slice(0, 8),
  ]);
  assert.deepEqual(judge('openai', 200, openAi('x'.repeat(112) + KEY)), [
    'success',
    `${'x'.repeat(112)}${gone.slice(0, 7)}…`,
  ]);
  // The bare key isn't valid JSON, so this body takes the path where a parser's message could
  // quote it.
  const [, message] = judge('openai', 200, KEY);
  assert.doesNotMatch(String(message), /key/);
});
