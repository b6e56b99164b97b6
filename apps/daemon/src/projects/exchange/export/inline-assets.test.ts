/*
 * Runs inlineRelativeAssets against a small in-memory project and compares whole pages as strings.
 * The reader answers from a table, so a path that the table lacks acts like a missing file. The
 * tests cover the references that get replaced, those that have to stay letter for letter, and the
 * limits that reject the whole page.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { type InlineLimits, inlineRelativeAssets, type TextAssetReader } from './inline-assets.ts';

/**
 * The `$&` and `$1` would expand if a file's text ever served as a replacement string, and the end
 * tags would close the new block early if they weren't escaped.
 */
const FILES: Record<string, string> = {
  'x.css': 'p{}',
  'pages/css/site.css': 'a{}</STYLE>$&',
  'my file.css': 'b{}',
  'app.js': 'go("</script>$1")',
  'writer.js': 'write("<!--<script>")',
  'parts.js': 'import "./more.js"',
};
const readFile: TextAssetReader = async (path) => {
  const text = FILES[path];
  return text === undefined ? undefined : { size: Buffer.byteLength(text), read: async () => text };
};
const inline = (html: string, owner = 'a.html', limits: InlineLimits = {}) =>
  inlineRelativeAssets(html, owner, readFile, limits);
const style = (href: string, css: string, more = '') =>
  `<style data-vx-inline-asset="${href}"${more}>\n${css}\n</style>`;
const base64 = (text: string) => Buffer.from(text).toString('base64');

test('links to stylesheets and scripts become blocks', async () => {
  const link = (href: string, more = '') => `<link rel="stylesheet" href="${href}"${more}>`;
  // Page, expected result and, where it matters, the page's own path: `css/site.css` is found only
  // because its owner lies in `pages/`.
  const cases: [string, string, string?][] = [
    [link('../x.css?v=2'), style('../x.css?v=2', 'p{}')],
    [link('my%20file.css'), style('my%20file.css', 'b{}')],
    [
      `é<LINK media='print' nonce="a'b" rel="preload StyleSheet" href="css/site.css" type="x">é`,
      `é${style('css/site.css', 'a{}<\\/STYLE>$&', ' media="print" nonce="a\'b"')}é`,
      'pages/a.html',
    ],
    [link('x.css', ' disabled'), style('x.css', '@media not all {\np{}\n}', ' disabled')],
    [
      '<script type="module"  src="app.js" data-x="1">\n </script>',
      '<script type="module" data-x="1">\ngo("<\\/script>$1")\n</script>',
    ],
    [
      '<script data-src="x.js" defer src="app.js"></script>',
      `<script data-src="x.js" defer src="data:text/javascript;charset=utf-8;base64,${base64('go("</script>$1")')}"></script>`,
    ],
    [
      '<script src="writer.js"></script>',
      `<script src="data:text/javascript;charset=utf-8;base64,${base64('write("<!--<script>")')}"></script>`,
    ],
  ];
  for (const [html, expected, owner] of cases) assert.equal(await inline(html, owner), expected);
});

test('everything else stays as it is', async () => {
  const pages = [
    '<link rel="icon" href="x.css"><link rel=stylesheet href=x.css>',
    '<link rel="stylesheet" href="/x.css"><link rel="stylesheet" href="https://x.test/x.css">',
    '<link rel="stylesheet" href="gone.css"><link rel="stylesheet" href="%zz.css">',
    '<script src="app.js">own()</script><script data-src="app.js"></script>',
    '<script type="module" src="parts.js"></script>',
    `<!-- <script src="app.js"></script> --><script>w('<link rel="stylesheet" href="x.css">')</script>`,
    '<link rel="stylesheet" href="x.css"',
  ];
  for (const html of pages) assert.equal(await inline(html), html);
  // The file `p{}` has 3 bytes, one over the limit of 2. An asset that is too large keeps its link
  // and raises nothing, unlike the limits below.
  const large = '<link rel="stylesheet" href="x.css">';
  assert.equal(await inline(large, 'a.html', { maxAssetBytes: 2 }), large);
});

test('a page over a limit is refused', async () => {
  const link = '<link rel="stylesheet" href="x.css">';
  // Each link has 36 bytes, so the page has 72. Two reads of 3 bytes bring the total to 78, which
  // fails at 77 during reads. At 78 the reads pass, but two style blocks of 49 bytes make 98, so
  // assembling fails.
  const cases: [InlineLimits, string, RegExp][] = [
    [{ maxOwnerBytes: 71 }, 'owner', /^owner html 72 bytes exceeds maxOwnerBytes 71$/],
    [{ maxCandidates: 1 }, 'candidates', /^found 2 candidates, exceeds maxCandidates 1$/],
    [{ maxTotalBytes: 77 }, 'total', /^running total exceeded maxTotalBytes 77 during reads$/],
    [{ maxTotalBytes: 78 }, 'total', /^assembled output \d+ bytes exceeds maxTotalBytes 78$/],
  ];
  for (const [limits, limit, message] of cases) {
    const expected = { name: 'InlineAssetsLimitError', limit, message };
    await assert.rejects(inline(link + link, 'a.html', limits), expected);
  }
  // Limits are inclusive: two candidates pass a maximum of two.
  assert.ok(await inline(link + link, 'a.html', { maxCandidates: 2 }));
});
