/*
 * Feeds short `DESIGN.md` texts to the functions that read titles, categories, surfaces,
 * summaries, swatches and hex values. The cases are plain strings, so no files are touched, and
 * they pin the defaults as well as the values found.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeHex } from './colours.ts';
import { designTitle, extractCategory, extractSurface, summarize } from './design-md.ts';
import { extractSwatches } from './swatches.ts';

test('the head of a DESIGN.md gives title, category, surface and summary', () => {
  // Windows line ends check that `summarize` splits on both kinds: its result holds a bare "\n".
  // The two ">" lines are blanked and trimmed away, and the next blank line ends the paragraph
  // before "More."
  const text = [
    '# Design System Inspired by Harbor',
    '',
    '> Category: Travel',
    '> Surface: Video',
    '',
    'Calm water,',
    'clear signs.',
    '',
    'More.',
    '## Colour',
  ].join('\r\n');
  assert.equal(designTitle(text, 'harbor'), 'Harbor');
  assert.equal(extractCategory(text), 'Travel');
  assert.equal(extractSurface(text), 'video');
  assert.equal(summarize(text), 'Calm water,\nclear signs.');
});

test('a text without a head takes the defaults', () => {
  // "print" is no known surface, so it falls back to "web" just as a missing line would. Without a
  // "# " title there is no summary, though there is text.
  const text = 'Just words.\n> Surface: print\n## Colour';
  assert.equal(designTitle(text, 'harbor'), 'harbor');
  assert.equal(extractCategory(text), 'Uncategorized');
  assert.equal(extractSurface(text), 'web');
  assert.equal(summarize(text), '');
});

test('swatches are background, support, foreground and accent', () => {
  // Roles that no colour fills show their defaults. In the third case the one colour serves as
  // both background and accent.
  const cases: [text: string, swatches: string[]][] = [
    ['No colours here.', []],
    ['Primary: #FF0000', ['#ffffff', '#cccccc', '#111111', '#ff0000']],
    ['- **Canvas** `#FAF`: ground', ['#ffaaff', '#cccccc', '#111111', '#ffaaff']],
    [
      '- **Paper:** #eee\n- **Ink:** #222222\n- Signal #e04010\n- Stone #999999',
      ['#eeeeee', '#999999', '#222222', '#e04010'],
    ],
  ];
  for (const [text, swatches] of cases) assert.deepEqual(extractSwatches(text), swatches, text);
});

test('hex values keep the lengths that have no short form', () => {
  // Three and four digits are doubled; five stay as they are, and two are too few to match.
  const cases = { '#ABC': '#aabbcc', '#abcd': '#aabbccdd', '#12345': '#12345', '#12': undefined };
  for (const [value, expected] of Object.entries(cases)) {
    assert.equal(normalizeHex(value), expected, value);
  }
});
