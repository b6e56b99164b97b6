/*
 * These tests put small HTML pages through lintArtifact as a whole, so each case also covers the
 * clean-up by readPage and the choice of rules. A page that should be reported stands next to a
 * near miss, which fixes the edge of each pattern. The renderer gets findings built by hand, since
 * only their order and layout matter there. The last test measures time: it feeds in pages of
 * about a million characters, made to drive a careless pattern or loop into quadratic work.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { LintFinding } from './finding.ts';
import { lintArtifact } from './lint-artifact.ts';
import { renderFindingsForAgent } from './render-findings.ts';

const ids = (html: string) => lintArtifact(html).map(({ id }) => id);
/**
 * A missing finding fails the test by name here; without that, the caller would trip over
 * undefined on reading its message.
 */
const find = (html: string, id: string) =>
  lintArtifact(html).find((finding) => finding.id === id) ?? assert.fail(`no ${id}`);
/**
 * The attribute makes the reader look for the end of the tag and not for a bare <style>.
 */
const css = (text: string) => `<style media="all">${text}</style>`;

test('each rule reports its mark and leaves its neighbour alone', () => {
  // An id that comes twice has more than one limit to show. For accent-overuse seven uses in the
  // markup are reported, while six there and one in a style block pass; for raw-hex thirteen
  // colours count in the first block but not in a second one, nor inside a plain :root.
  const cases: [id: string, reported: string, passed: string][] = [
    ['purple-gradient', 'linear-gradient(red, Violet)', 'linear-gradient(red, ultraviolets)'],
    ['trust-gradient', 'linear-gradient(#3B82F6, cyan)', 'linear-gradient(rgb(0 0 0), blue, cyan)'],
    ['ai-default-indigo', '<p style="color:#6366F1">', `<!-- #6366f1 -->`],
    ['emoji-icon', '<h2 id="a">Go 🚀</h2>', '<p>🚀</p><h2><b>🚀</b></h2>'],
    [
      'emoji-icon',
      '<span class="my-Icon x" id="y">⚡</span>',
      '<span id="y" class="icon">⚡</span>',
    ],
    [
      'left-accent-card',
      css('.card { color: red; border-left: 4px solid red; border-radius: 12px }'),
      css('.card { border-left: 4px solid red; border-radius: 0.5rem } .b{border-radius:9px}'),
    ],
    [
      'left-accent-card',
      '.a{border-left:1px solid x;border-radius:1px',
      '.a{border-radius:1px;border-left:1px solid x;}',
    ],
    [
      'sans-display',
      css('h1, h2 { margin: 0; font-family: "Inter", serif }'),
      css('h1{} p{font-family:Inter}'),
    ],
    ['sans-display', css('.h-xl{font-family:SF  Pro}'), css('h1{font-family: Georgia, Inter}')],
    ['invented-metric', '<p>10× faster', '<p>10x faster'],
    ['invented-metric', 'Zero-downtime', 'zero  downtime'],
    ['filler-copy', 'Lorem\n ipsum', 'feature four'],
    ['scroll-into-view', 'a.scrollIntoView ()', 'a.scrollintoview()'],
    [
      'external-image',
      '<img alt="" src="https://picsum.photos/9">',
      '<img alt=""><a src="https://picsum.photos">',
    ],
    ['raw-hex', css('#cafe '.repeat(13)), css('a{}') + css('#cafe '.repeat(13))],
    ['raw-hex', css(`:root[x]{${'#fff;'.repeat(13)}}`), css(`:root {${'#fff;'.repeat(13)}}`)],
    [
      'accent-overuse',
      'var(--accent) '.repeat(7),
      'var(--accent) '.repeat(6) + css('var(--accent)'),
    ],
    ['slide-theme-missing', '<section class="slide">', '<section class="slides"><p class="slide">'],
  ];
  for (const [id, reported, passed] of cases) {
    // Only the one id is looked for, because a sample may rightly set off other rules: the bare
    // slide section also lacks an anchor.
    assert.ok(ids(reported).includes(id), `${id}: ${reported}`);
    assert.ok(!ids(passed).includes(id), `${id}: ${passed}`);
  }
  assert.deepEqual(lintArtifact(''), []);
  // The parameter is unknown, so a value that is no string must give an empty list and not throw.
  assert.deepEqual(lintArtifact(null), []);
});

test('colours are reported in table order, one cliché at a time', () => {
  // The gradient that comes second in the page is the one reported, so the place in the page does
  // not decide. The indigo in the first would be a finding by itself, yet the list holds nothing
  // more, since a purple gradient silences the other colour clichés.
  const page = 'linear-gradient(#6366f1) <b> linear-gradient(1deg, #A855F7)';
  const [finding, ...others] = lintArtifact(page);
  assert.deepEqual(others, []);
  assert.equal(finding?.snippet, 'linear-gradient(1deg, #A855F7)');
  assert.match(finding?.message ?? '', /#a855f7/);
});

test('an indigo is the design system’s choice only as the accent of a pure token block', () => {
  const report = (text: string) => ids(css(text)).includes('ai-default-indigo');
  // The comment before :root must go before the selector is compared, and color-scheme is the one
  // ordinary property that leaves a block pure.
  assert.ok(
    !report('/* x */ :root, [data-theme="dark"] { --accent: #4f46e5; color-scheme: dark }'),
  );
  // An indigo under another token name is still reported, so renaming the colour does not hide it.
  assert.ok(report(':root { --primary: #4f46e5 }'));
  // One ordinary declaration such as color makes this a normal rule, and its indigo counts again.
  assert.ok(report(':root { --accent: #4f46e5; color: red }'));
  // A class is no global theme scope, even if it is called dark.
  assert.ok(report('.dark { --accent: #4f46e5 }'));
});

test('uppercase text needs room between its letters in every theme', () => {
  // Later scopes override earlier ones, and default scopes write into every theme. So --d ends as
  // 0.1em in the dark theme too, because html follows it, while --f ends as 0 under data-mode and
  // fails there although the default theme has 0.1em. --s takes two passes to resolve.
  const themes =
    ':root{--t:0.08em;--s:var(--t)} [data-theme=dark]{--t:0.08em;--d:0.01em} html{--d:0.1em}' +
    '[data-mode="x"]{--e:0} :root{--f:0.1em} [data-mode="x"]{--f:0}';
  // With a font size beside it, pixel tracking must reach 0.06 of that size: 2rem is 32px and
  // needs 1.92px, so 1px fails, while 18px needs 1.08px and just passes. A size in em has no known
  // base, so it fails. Without a size, 1px is enough.
  const cases: [declarations: string, isAdequate: boolean][] = [
    ['letter-spacing: 0.06em', true],
    ['letter-spacing: .08em', true],
    ['letter-spacing: 0.05em', false],
    ['', false],
    ['letter-spacing: 1px', true],
    ['letter-spacing: 1px; font-size: 2rem', false],
    ['letter-spacing: 1.08px; font-size: 18px', true],
    ['letter-spacing: 2px; font-size: 1.2em', false],
    ['letter-spacing: var(--s)', true],
    ['letter-spacing: var(--d)', true],
    ['letter-spacing: var(--f)', false],
    ['letter-spacing: var(--none, 0.1em)', true],
    ['letter-spacing: var(--none)', false],
  ];
  for (const [declarations, isAdequate] of cases) {
    const style = `text-transform: uppercase; ${declarations}`;
    // The same declarations are tried as an inline style and as a rule, since separate functions
    // find the two.
    for (const page of [`${css(themes)}<p style='${style}'>`, css(`${themes} p{${style}}`)]) {
      assert.equal(!ids(page).includes('all-caps-no-tracking'), isAdequate, declarations);
    }
  }
  // Eighty letters exceed the 60 that the message allows but not the 200 of a snippet, so only the
  // message is cut.
  const selector = 'a'.repeat(80);
  const finding = find(css(`${selector}{text-transform:uppercase}`), 'all-caps-no-tracking');
  assert.ok(finding.message.startsWith(`Selector \`${selector.slice(0, 60)}\` sets`));
  assert.equal(finding.snippet, `${selector} { text-transform:uppercase }`);
});

test('sections need anchors, and slides a rhythm', () => {
  const page = '<section><SECTION a><section data-screen-label ="1">';
  assert.match(find(page, 'missing-section-anchor').message, /^2 of 3 /);
  const slides = (...themes: string[]) =>
    themes.map((theme) => `<section class="slide ${theme}" data-vx-id="x">`).join('');
  // The slide without a theme is left out before counting. What remains is dark, light, light,
  // light, dark, so the run stands at 2 to 4.
  assert.match(
    find(slides('dark', 'light', '', 'hero light', 'light', 'dark'), 'slide-rhythm').message,
    /position 2–4 /,
  );
  // An empty list also proves that data-vx-id satisfies the anchor rule and that a hero slide has
  // a theme.
  assert.deepEqual(ids(slides('light', 'dark', 'hero light', 'dark')), []);
});

test('the agent reads the gravest finding first', () => {
  const finding = (severity: LintFinding['severity'], snippet?: string): LintFinding => ({
    severity,
    id: `rule-${severity}`,
    message: 'Found.',
    fix: 'Mend.',
    ...(snippet && { snippet }),
  });
  // The P2 goes in first, so the expected order can only come from sorting.
  const lines = renderFindingsForAgent([finding('P2'), finding('P0', 'x')]).split('\n');
  assert.equal(lines[2], '1 P0 (must fix), 0 P1 (should fix), 1 P2 (nice to have).');
  assert.deepEqual(lines.slice(4), [
    '',
    '**[P0] rule-P0** — Found.',
    '  Fix: Mend.',
    '  Snippet: `x`',
    '',
    '**[P2] rule-P2** — Found.',
    '  Fix: Mend.',
    '',
    '</artifact-lint>',
  ]);
  assert.equal(renderFindingsForAgent([]), '');
});

test('a hostile page costs no more than its length', () => {
  // A fractional count is rounded down by repeat, so each page has at most a million UTF-16 units.
  const fill = (piece: string) => piece.repeat(1_000_000 / piece.length);
  // Each theme brings one token: extractCssTokens stops reading after 10,000 of them, and
  // buildResolvedThemes keeps at most 32 themes.
  const themes = Array.from({ length: 20_000 }, (_, i) => `[data-theme=t${i}]{--t${i}:1em}`).join(
    '',
  );
  const bodies = Array.from(
    { length: 10_000 },
    (_, i) => `p{text-transform:uppercase;letter-spacing:var(--t,${i}em)}`,
  ).join('');
  // Each token holds nine references to the one with a name shorter by a letter, so unlimited
  // resolving would multiply the text by nine on every pass.
  const nested = (depth: string) => `--${depth}a:${`var(--${depth})`.repeat(9)};`;
  // Many of these pieces open something that never closes. A search for the end that is repeated
  // from every start would read the rest of the page each time.
  const pages = [
    ...[
      '<!--',
      '<style',
      '<style>',
      '<section',
      '<section class="slide',
      '<img src="http://picsum.photos',
    ],
    ...[
      'linear-gradient(',
      'h1',
      'h1{',
      '.a{',
      '.a{border-left:1px solid x',
      'h1{font-family:Inter',
    ],
    ...[
      '<li',
      '<li 🚀',
      '<span class="icon',
      ' style="text-transform:uppercase;',
      'lorem ',
      '10× ',
      ' ',
      '}',
      '-',
    ],
    ...['<span class="icon" ', '#6366f1', 'a{b:c}'],
  ].map(fill);
  pages.push(`<span class="${fill('icon')}`, `<section class="${fill('slide ')}`);
  pages.push(`.a{border-left:1px solid ${fill(' ')}`, `🚀<li ${fill('<li>')}`);
  for (const text of [
    ':root{',
    '/*',
    'a,',
    '--a:b;',
    ':root{--a:b}',
    '[data-theme=',
    '#fff ',
    ':root{--accent:#6366f1}',
  ]) {
    // Inside a style element the pieces also reach the code that reads rules, comments and tokens.
    pages.push(css(fill(text)));
  }
  pages.push(css(`:root{--x:${fill(' ')}a\nb}`), css(themes + bodies));
  pages.push(
    css(
      `:root{${['', 'a', 'aa', 'aaa'].map(nested).join('')}}p{text-transform:uppercase;letter-spacing:${fill('var(--aaaa)')}}`,
    ),
  );
  for (const page of pages) {
    // CPU time of the process is measured, not time on the clock, so waiting for other programs
    // does not count. The unit is the microsecond, which makes the limit one second a page.
    const start = process.cpuUsage();
    lintArtifact(page);
    const { user } = process.cpuUsage(start);
    assert.ok(user < 1_000_000, `${user} µs for ${page.slice(0, 60)}`);
  }
});
