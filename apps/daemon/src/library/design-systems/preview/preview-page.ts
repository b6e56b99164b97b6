/*
 * Builds the preview page of one design system from its id and the text of its `DESIGN.md`. Title,
 * summary, colours and fonts are extracted first; colours and fonts become custom properties that
 * the fixed style sheet refers to, and the rest goes into the body. `renderPage` then wraps it all
 * into a complete document.
 */
import { escapeHtml } from '@vantrel/platform/html';
import { type NamedColour, pickReadableForeground } from '../colours.ts';
import { designTitle, summarize, withShortRuns } from '../design-md.ts';
import { fontStacks } from '../fonts.ts';
import { renderPage } from '../html.ts';
import { renderMarkdownLite } from './markdown-lite.ts';
import { extractColors, previewRoles } from './preview-colours.ts';
import { previewCss } from './preview-styles.ts';

/**
 * Limits the palette alone; the roles are picked from all the colours found.
 */
const SHOWN_COLOURS = 12;

/** A design system at a glance: palette, type, two components, and its `DESIGN.md` as prose. */
export function renderDesignSystemPreview(id: string, designMd: string): string {
  // The extracting patterns work on the shortened text, while the prose at the end of the page is
  // rendered from the text as given.
  const text = withShortRuns(designMd);
  const title = designTitle(text, id);
  const subtitle = summarize(text);
  const colours = extractColors(text);
  const roles = previewRoles(colours);
  const fonts = fontStacks(text);
  // `renderPage` escapes the title itself but writes the body as it is, so each text put into the
  // body has to be escaped here or by the Markdown renderer. Letters on the primary button follow
  // the accent's luma: #e04010 has about 0.42 and gets white, #ffff00 about 0.89 and gets #0a0a0a.
  return renderPage({
    title: `${title} — design system preview`,
    properties: {
      '--bg': roles.background,
      '--fg': roles.foreground,
      '--accent': roles.accent,
      '--muted': roles.muted,
      '--border': roles.border,
      '--surface': roles.surface,
      '--display': fonts.display,
      '--body': fonts.body,
      '--mono': fonts.mono,
    },
    css: previewCss(pickReadableForeground(roles.accent)),
    body: `
<main>
<span class="badge">Design system preview · ${escapeHtml(id)}</span>
<h1 class="title">${escapeHtml(title)}</h1>
${subtitle ? `<p class="lede">${escapeHtml(subtitle)}</p>` : ''}
<section class="section">
<h2 class="section-title">Palette</h2>
<div class="palette">
${colours.slice(0, SHOWN_COLOURS).map(swatchCard).join('\n')}
</div>
</section>
${typography(fonts.mono)}
${COMPONENTS}
<section class="prose">
${renderMarkdownLite(designMd)}
</section>
</main>`,
  });
}

/**
 * Name and value come from the design system's text, so both are escaped, in the attribute too.
 */
const swatchCard = ({ name, value }: NamedColour): string =>
  `<div class="swatch"><div class="chip" style="background: ${escapeHtml(value)}"></div>` +
  `<div class="swatch-name">${escapeHtml(name)}</div>` +
  `<div class="swatch-value">${escapeHtml(value)}</div></div>`;

/**
 * Shows the first family of the list without its quotes: "'Fira Code', monospace" gives "Fira
 * Code", and the default stack gives "ui-monospace".
 */
function typography(monoStack: string): string {
  const family = (monoStack.split(',', 1)[0] ?? '').replace(/['"]/g, '').trim();
  return `<section class="section">
<h2 class="section-title">Typography</h2>
<div class="specimen"><div class="specimen-label">Display</div><div class="display">Big letters carry the first word.</div></div>
<div class="specimen"><div class="specimen-label">Body</div><div class="body">Running text is set at 16px with a leading of 1.55. Read a few lines of it before you judge the headline, because most of any page looks like this.</div></div>
<div class="specimen"><div class="specimen-label">Mono</div><div class="mono">/* monospace · ${escapeHtml(family)} */</div></div>
</section>`;
}

/**
 * The same for every design system; what differs comes from the custom properties and the letter
 * colour in the style sheet.
 */
const COMPONENTS = `<section class="section">
<h2 class="section-title">Components</h2>
<div class="cards">
<div class="card"><div class="eyebrow">Card</div><h3>One thing, set apart</h3><p>A card holds what belongs together and can be picked up as a whole.</p></div>
<div class="card"><div class="eyebrow">Buttons</div><h3>Three levels of emphasis</h3><div class="buttons">
<button class="button button-primary" type="button">Primary</button>
<button class="button button-secondary" type="button">Secondary</button>
<a class="button button-link" href="#">Link →</a>
</div></div>
</div>
</section>`;
