/*
 * Pins the data behind the showcase page: colours read from Markdown, the role each one gets, the
 * surface mixed from a background, the chart's points and the escaped text. `rolesOf` chains
 * extraction and role choice, so role tests start from Markdown lines. Expected values are exact,
 * so a changed step or fallback fails here.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { inlineLineChart } from './line-chart.ts';
import { extractColors2, mixSurface, showcaseRoles } from './showcase-colours.ts';
import { renderDesignSystemShowcase } from './showcase-page.ts';

const rolesOf = (...lines: string[]) => showcaseRoles(extractColors2(lines.join('\n')));

test('without colours every role has its fallback', () => {
  assert.deepEqual(rolesOf(), {
    background: '#ffffff',
    foreground: '#0a0a0a',
    accent: '#2f6feb',
    accent2: '#2f6feb',
    muted: '#666666',
    border: '#e6e6e6',
    surface: '#f7f7f7',
  });
});

test('what a colour is for decides before its name, in whole words', () => {
  // `Pink` ends in "ink" yet must not count as ink, and `Background tint` loses to Night, whose
  // role text says page background. The surface is Night plus hex 10 per channel: 0b gives 1b, 0f
  // gives 1f.
  const roles = rolesOf(
    '- **Pink** `#ff88aa`: decoration',
    '- **Background tint** `#ddeeff`: chips',
    '- **Night** `#0B0B0F`: page background.',
    '- **Ink** `#0b0b0f`',
  );
  assert.equal(roles.background, '#0b0b0f');
  assert.equal(roles.foreground, '#ffffff', 'ink on ink can not be read');
  assert.equal(roles.accent, '#ff88aa');
  assert.equal(roles.surface, '#1b1b1f');
});

test('colour lines', () => {
  // Both Ink lines normalise to #111111, so one entry remains, with the later role.
  const text = [
    '**Ink** #111111: text',
    '**Ink** #111: primary text on light surfaces;',
    '**None** #abcdefg',
    '**Cut**: #abcdefg',
  ].join('\n');
  assert.deepEqual(extractColors2(text), [
    { name: 'Ink', value: '#111111', role: 'primary text on light surfaces' },
    { name: 'Cut', value: '#abcdef', role: 'Cut' },
  ]);
});

test('surfaces are mixed lighter on dark and darker on light', () => {
  // Channels rise by 16 up to 66 and fall by 8 from 67.
  const cases = {
    '#000000': '#101010',
    '#666666': '#767676',
    '#676767': '#5f5f5f',
    '#abcd': '#fafafa',
  };
  for (const [background, surface] of Object.entries(cases)) {
    assert.equal(mixSurface(background), surface, background);
  }
});

test('the chart runs from the lowest to the highest week', () => {
  const line =
    '8,146.0 72,130.2 136,138.1 200,109.0 264,117.0 328,85.3 392,93.2 456,69.4 520,58.9 584,45.7 648,29.8 712,14.0';
  const chart = inlineLineChart();
  assert.ok(chart.includes(`<polyline points="${line}"`));
  assert.ok(chart.includes(`<polygon points="8,160 ${line} 712,160"`));
});

test('the page names the product, its tagline and its source, escaped', () => {
  // The tagline is cut to 120 characters before escaping: 25 of text, then 95 of the x's.
  const text = `# Salt & Sons\n\nFirst line\nsecond <line> ${'x'.repeat(200)}`;
  const page = renderDesignSystemShowcase('a"b', text, 2031);
  const shown = [/<title>(.*)<\/title>/, /class="lede">(.*)<\/p>/, /<code>(.*)<\/code>/, /© (\d+)/];
  assert.deepEqual(
    shown.map((pattern) => pattern.exec(page)?.[1]),
    [
      'Salt &amp; Sons — showcase',
      `First line second &lt;line&gt; ${'x'.repeat(95)}`,
      'design-systems/a&quot;b/DESIGN.md',
      '2031',
    ],
  );
});
