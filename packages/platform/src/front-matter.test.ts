/*
 * Pins what the front matter parser accepts, ignores and rejects, with tables of input and
 * expected result. The first table covers how a file is split into data and body, the second how
 * the block's lines become values. The last test covers keys that an ordinary object would treat
 * specially.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type FrontmatterMap, parseFrontmatter, parseYamlSubset } from './front-matter.ts';

/**
 * Parsed maps have no prototype, which strict deepEqual would count as a difference; the JSON
 * round trip gives ordinary objects.
 */
const plain = (map: FrontmatterMap): unknown => JSON.parse(JSON.stringify(map));

test('the block ends at the first line that begins with three dashes', () => {
  // The closing dashes need a line break of their own before them, so `---\n---` is no block,
  // while an empty line between makes an empty one. A byte order mark is dropped either way.
  const cases: [file: string, data: unknown, body: string][] = [
    ['\uFEFF---\r\na: 1\r\n---\r\n\r\ntext', { a: 1 }, '\r\ntext'],
    ['---\na: 1\n---- b: 2\n---\n', { a: 1 }, '- b: 2\n---\n'],
    ['---\n\n---', {}, ''],
    ['---\n---\nx', {}, '---\n---\nx'],
    ['--- \na: 1\n---\n', {}, '--- \na: 1\n---\n'],
    ['\uFEFFno block', {}, 'no block'],
  ];
  for (const [file, data, body] of cases) {
    const parsed = parseFrontmatter(file);
    assert.deepEqual([plain(parsed.data), parsed.body], [data, body], JSON.stringify(file));
  }
});

test('the YAML subset', () => {
  // A list item at the indentation of its key has already closed that key's level and is dropped,
  // so `a` stays an empty map. A deeper item turns the level into a list, and keys read before it
  // are lost.
  const cases: [block: string, data: unknown][] = [
    // scalars
    [
      'a: "say \\"hi\\" \\\\ \\n"\nb: \'it\'\'s\'\nc: "',
      { a: 'say "hi" \\ \\n', b: "it''s", c: '' },
    ],
    ['a: 007\nb: "7"\nc: -.5\nd: 1e3\ne: 1.', { a: 7, b: '7', c: -0.5, d: '1e3', e: '1.' }],
    ['a: true\nb: True\nc: ~\nd: null\ne: no', { a: true, b: 'True', c: null, d: null, e: 'no' }],
    ['a:b:c # kept\n# dropped\n: x\nlone\n"q": 1', { a: 'b:c # kept', '"q"': 1 }],
    // lists
    ['a:\n  - x\n  - "k: v"\n  - 3\n  -\n  -x', { a: ['x', 'k: v', 3] }],
    ['a:\n- x\nb: 1', { a: {}, b: 1 }],
    [
      'a:\n  - id: one\n    n: 1\n  - http://x\n  - k:',
      { a: [{ id: 'one', n: 1 }, { http: '//x' }, {}] },
    ],
    [
      'a: [a, "b, c",, 3]\nb: []\nc: [ ]\nd: [x] ',
      { a: ['a', '"b', 'c"', 3], b: [], c: [], d: '[x]' },
    ],
    // maps
    ['a:\n  b:\n    c: 1\n  d: 2\ne: 3', { a: { b: { c: 1 }, d: 2 }, e: 3 }],
    ['a: 1\n  b: 2', { a: 1, b: 2 }],
    ['a:\n  b: 1\na: 2', { a: 2 }],
    ['a:\n  b: 1\n  - x', { a: ['x'] }],
    // block scalars
    [
      'a: |\n    # x\n\n  k: v\n\n\nb: >-\n  one\n  two\nc: |+',
      { a: '  # x\n\nk: v', b: 'one\ntwo', c: '|+' },
    ],
    ['a:\n  b: |\n    x\n   y: 1', { a: { b: 'x', y: 1 } }],
  ];
  for (const [block, data] of cases) {
    assert.deepEqual(plain(parseYamlSubset(block)), data, block);
  }
  const message = 'frontmatter object container expected';
  // The item `x` is a scalar and opens no map, so the deeper `k` finds the list itself as its
  // container.
  assert.throws(() => parseYamlSubset('a:\n  - x\n    k: 1'), { message });
});

test('keys that name parts of every object are plain keys', () => {
  // On an ordinary object, assigning `__proto__` would set the prototype, and `admin` would then
  // be readable through it.
  const data = parseYamlSubset('__proto__:\n  admin: true\nconstructor: x');
  assert.deepEqual(Object.keys(data), ['__proto__', 'constructor']);
  assert.equal(data['admin'], undefined);
  assert.equal(parseYamlSubset('')['toString'], undefined);
});
