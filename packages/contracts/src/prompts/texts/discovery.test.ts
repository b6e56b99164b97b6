/*
 * Parses the question forms embedded in the 'daemon' prompt and pins their ids, question order and
 * selection limits.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { DISCOVERY_AND_PHILOSOPHY } from './discovery.ts';

test('the question forms hold valid JSON, since agents copy them', () => {
  // Tags must fill whole lines, so the inline mention of `<question-form>` in the prose does not
  // match.
  const forms = [
    ...DISCOVERY_AND_PHILOSOPHY.matchAll(
      /^<question-form id="([\w-]+)" title="[^"]+">\n(.+?)\n<\/question-form>$/gms,
    ),
  ].map(([, id, body]) => {
    const questions: { id: string; maxSelections?: number }[] = JSON.parse(body ?? '').questions;
    // A question without a limit counts as 0: platform gives "platform:4", audience "audience:0".
    return [id, questions.map(({ id, maxSelections }) => [id, maxSelections ?? 0].join(':'))];
  });
  assert.deepEqual(forms, [
    [
      'discovery',
      ['output:0', 'platform:4', 'audience:0', 'tone:2', 'brand:0', 'scale:0', 'constraints:0'],
    ],
    ['task-type', ['taskType:0', 'constraints:0']],
  ]);
});
