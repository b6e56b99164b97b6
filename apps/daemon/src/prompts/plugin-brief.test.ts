/*
 * Checks that a brief takes values literally and keeps placeholders that have none.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { renderPluginBriefTemplate } from './plugin-brief.ts';

test('a brief takes the given inputs as they are and keeps the gaps', () => {
  const template = 'A {{ topic }} for {{count}} in {{style}}, {{toString}} {{ 1x }}';
  // `$&` has a meaning in replacement strings, hence this topic; 0 counts as a value, an empty
  // string doesn't.
  const inputs = { topic: "cost of $& and $'", count: 0, style: '' };
  assert.equal(
    renderPluginBriefTemplate(template, inputs),
    "A cost of $& and $' for 0 in {{style}}, {{toString}} {{ 1x }}",
  );
});
