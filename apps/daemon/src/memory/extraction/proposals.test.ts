/*
 * Checks that proposals are dug out of untidy answers, that incomplete ones are dropped, and that
 * known entries are recognised by type and name.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { alreadyKnown, parseEntries } from './proposals.ts';

const entry = (name: string) => ({ type: 'user', name, body: 'b' });

test('proposals are found in whatever a model wraps around them', () => {
  const json = JSON.stringify({ entries: [entry('a')] });
  // The last answer has a stray brace after the JSON; it does no harm, because the span ends at
  // the last closing brace.
  const answers = [json, `\`\`\`json\n${json}\n\`\`\` `, `Sure:\n${json}\nBye {not this`];
  assert.deepEqual(
    answers.map((answer) => parseEntries(answer).length),
    [1, 1, 1],
  );
  for (const answer of ['', 'no', '[]', 'null', '{"entries": {}}']) {
    assert.deepEqual(parseEntries(answer), []);
  }
});

test('only whole proposals count, six at most', () => {
  // The four bad items come first, which shows that they don't use up any of the six places.
  const bad = [{ ...entry('x'), type: 'mood' }, entry(' '), { ...entry('x'), body: 1 }, null];
  const good = 'abcdefghi'.split('').map(entry);
  const found = parseEntries(JSON.stringify({ entries: [...bad, ...good] }));
  assert.equal(found.map(({ name }) => name).join(''), 'abcdef');
  const known = { id: 'i', name: ' Role', description: '', type: 'user' as const, updatedAt: 0 };
  assert.ok(alreadyKnown([known], { type: 'user', name: 'role ' }));
  assert.ok(!alreadyKnown([known], { type: 'project', name: 'role' }));
});
