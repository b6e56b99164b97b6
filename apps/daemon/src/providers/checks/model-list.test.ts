/*
 * Checks how extractModels reads the list formats of OpenAI, Anthropic and Google, including
 * entries that must be dropped.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { extractModels } from './model-list.ts';

test('model lists give each usable model once, sorted', () => {
  // " b " and "b" are one model after trimming; the empty id, the null and the number give none.
  const data = [{ id: ' b ' }, { id: 'a' }, { id: 'b' }, { id: '' }, null, { id: 7 }];
  assert.deepEqual(extractModels('openai', { data }), [
    { id: 'a', label: 'a' },
    { id: 'b', label: 'b' },
  ]);
  assert.deepEqual(
    extractModels('anthropic', {
      data: [{ id: 'c', display_name: 'C' }, { id: 'd', displayName: 'D' }, { id: 'e' }],
    }).map(({ label }) => label),
    ['C', 'D', 'e'],
  );
  // The second entry takes its id from `baseModelId`, not from "models/x", and the embedding model
  // is left out.
  const generate = ['generateContent'];
  assert.deepEqual(
    extractModels('google', {
      models: [
        { name: 'models/g2', displayName: ' G2 ', supportedGenerationMethods: generate },
        { name: 'models/x', baseModelId: 'g1', supported_actions: generate },
        { name: 'models/embed', supportedGenerationMethods: ['embedContent'] },
      ],
    }),
    [
      { id: 'g1', label: 'g1' },
      { id: 'g2', label: 'G2' },
    ],
  );
  // A reply that is no record gives an empty list instead of raising.
  assert.deepEqual(extractModels('google', []), []);
});
