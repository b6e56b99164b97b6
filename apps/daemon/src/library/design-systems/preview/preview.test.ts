/*
 * Checks the preview side of design systems from the outside: text goes in, and parsed colours,
 * font stacks or finished HTML are compared with literal results. The early tests cover the small
 * parsers for colours and fonts, the later ones the Markdown renderer and the whole page built on
 * such parts. The inputs are mostly near misses, so a loosened pattern shows up as an extra or
 * altered entry. The tests share no state and can run in any order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { pickReadableForeground } from '../colours.ts';
import { fontStacks, MONO_STACK, SANS_STACK } from '../fonts.ts';
import { renderMarkdownLite } from './markdown-lite.ts';
import { extractColors, previewRoles } from './preview-colours.ts';
import { renderDesignSystemPreview } from './preview-page.ts';

// The second Primary line differs from the first only in case, so it is dropped and the first
// spelling stays. Three digits are doubled (#ABC becomes #aabbcc), while four digits are only
// lowercased. "Wrong" is left out because its colon stands inside the bold marks.
test('named colours are read from both forms, once each', () => {
  const text = [
    '- Primary: `#0055FF`',
    '- PRIMARY: #0055ff',
    '**Ink**: #ABC',
    '**Wrong:** #123456',
    'The **Rule** (`#ABCD`) is thin.',
  ].join('\n');
  assert.deepEqual(extractColors(text), [
    { name: 'Primary', value: '#0055ff' },
    { name: 'Ink', value: '#aabbcc' },
    { name: 'Rule', value: '#abcd' },
  ]);
  // A lone grey has no colour to offer as an accent, so the fixed blue is expected instead.
  assert.equal(previewRoles([{ name: 'Stone', value: '#888888' }]).accent, '#2f6feb');
});

// #999999 sits right on the limit, since 153 / 255 = 0.6, and still gets white letters: the
// comparison has to stay strict. #fffd is nearly white but has four digits, and the expected
// answer is white as well.
test('letters on a colour are dark only above a luma of 0.6', () => {
  const cases = {
    '#ffeb3b': '#0a0a0a',
    '#2f6feb': '#ffffff',
    '#999999': '#ffffff',
    '#fffd': '#ffffff',
  };
  for (const [colour, letters] of Object.entries(cases)) {
    // The colour doubles as the failure message, so a broken case names itself.
    assert.equal(pickReadableForeground(colour), letters, colour);
  }
});

// The colour line must not be taken for a font. The first heading line fills display, so "Heading
// text" moves on to body, where its semicolon is removed because it would end the CSS declaration.
// Quotes that come in pairs are kept.
test('font lines fill the first free slot of their label', () => {
  const text = [
    'Primary: #0055ff',
    '- **Heading**: `Inter, sans-serif`',
    'Heading text: Source Serif; serif',
    "Code: 'JetBrains Mono', monospace",
  ].join('\n');
  assert.deepEqual(fontStacks(text), {
    display: 'Inter, sans-serif',
    body: 'Source Serif serif',
    mono: "'JetBrains Mono', monospace",
  });
});

// Each value leaves something open: a quote, a bracket, a comment or an escape. Placed in a style
// sheet, it would take the declarations after it along. The expected result is the default stack
// in all three slots, as if the line had not been there.
test('a font list that would swallow the style sheet is not used', () => {
  for (const value of ["Don't", 'Inter (bold', 'Inter /* all', 'Inter \\', '"Inter']) {
    const stacks = { display: SANS_STACK, body: SANS_STACK, mono: MONO_STACK };
    assert.deepEqual(fontStacks(`Display: ${value}`), stacks, value);
  }
});

// Each pair fixes one boundary of the small dialect. Five hashes stay a paragraph, a change of
// list marker closes one list and opens another, and a fence without an end is closed at the end
// of the text with its content escaped but not styled. Underscores inside a word are left alone,
// and a javascript: link stays plain text. A pipe row becomes a table only with a separator row
// below it; a surplus fourth cell is kept, without alignment.
test('Markdown', () => {
  const cases: [markdown: string, html: string][] = [
    ['## A *b*\n##### c', '<h2>A <em>b</em></h2>\n<p>##### c</p>'],
    ['1. a\n- b\nc', '<ol>\n<li>a</li>\n</ol>\n<ul>\n<li>b</li>\n</ul>\n<p>c</p>'],
    ['> a\n>\n***', '<blockquote>\n<p>a</p>\n<p></p>\n</blockquote>\n<hr />'],
    ['```css\n  <b> **x**', '<pre><code>\n  &lt;b&gt; **x**\n</code></pre>'],
    [
      '**a** `b` _c_ snake_case_name',
      '<p><strong>a</strong> <code>b</code> <em>c</em> snake_case_name</p>',
    ],
    [
      '[x](https://a.example/?b&c) [y](javascript:z)',
      '<p><a href="https://a.example/?b&amp;c" target="_blank" rel="noreferrer noopener">x</a> [y](javascript:z)</p>',
    ],
    ['| a |', '<p>| a |</p>'],
    [
      'a | b | c\n|--|:-:|--:|\n1 | 2 | 3 | 4\nend',
      '<div class="table-wrap"><table><thead><tr><th>a</th><th align="center">b</th><th align="right">c</th></tr></thead>' +
        '<tbody><tr><td>1</td><td align="center">2</td><td align="right">3</td><td>4</td></tr></tbody></table></div>\n<p>end</p>',
    ],
  ];
  for (const [markdown, html] of cases) assert.equal(renderMarkdownLite(markdown), html);
});

// The input is 330,000 characters of link openings that never close. A pattern that searched the
// rest of the text again from each opening would take quadratic time, which the two-second limit
// is there to catch.
test('endless links do not hold up the page', () => {
  const start = performance.now();
  renderMarkdownLite('[a](http://'.repeat(30_000));
  assert.ok(performance.now() - start < 2000);
});

// Fourteen different values, #000010 to #000023, are offered and twelve chips expected, so it is
// the page's own limit that is tested and not the removal of duplicates. The title also shows that
// "Design System for" is cut from the heading and that both heading and id are escaped.
test('the page shows twelve colours and escapes what it was given', () => {
  const colours = Array.from({ length: 14 }, (_, at) => `Tone ${at}: #0000${10 + at}`);
  const page = renderDesignSystemPreview(
    '<id>',
    `# Design System for A & B\n${colours.join('\n')}`,
  );
  assert.match(page, /<title>A &amp; B — design system preview<\/title>/);
  assert.match(page, /Design system preview · &lt;id&gt;/);
  assert.equal(page.match(/class="chip"/g)?.length, 12);
});
