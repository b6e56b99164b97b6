/*
 * Assembles the showcase page from one Markdown description. Title, tagline, colours and fonts are
 * each read from the same prepared text, and the results go two ways: names and sentences into the
 * sections, colours and fonts into custom properties. The style sheet itself is constant and knows
 * the design system only through those properties. Nothing is stored between calls.
 */
import { pickReadableForeground } from '../colours.ts';
import { designTitle, summarize, withShortRuns } from '../design-md.ts';
import { fontStacks } from '../fonts.ts';
import { renderPage } from '../html.ts';
import {
  callToAction,
  features,
  footer,
  hero,
  logoStrip,
  navigation,
  pricing,
  questions,
  testimonials,
} from './sections.ts';
import { extractColors2, showcaseRoles } from './showcase-colours.ts';
import { SHOWCASE_CSS } from './showcase-styles.ts';
import { workspace } from './workspace.ts';

/**
 * Used when the summary comes back empty, so the hero and the footer have a sentence to show.
 */
const FALLBACK_TAGLINE = 'The state of your business in one place, before anyone has to ask.';
/**
 * Counted in UTF-16 units after the white space is collapsed; the cut may fall inside a word.
 */
const TAGLINE_LENGTH = 120;

/** A design system at work: an invented product's landing page in its colours and type. */
export function renderDesignSystemShowcase(
  id: string,
  designMd: string,
  year: number = new Date().getFullYear(),
): string {
  // Must come first: the steps below read this result and not designMd.
  const text = withShortRuns(designMd);
  const product = designTitle(text, id);
  // The || also replaces an empty summary, which ?? would let through. Line breaks become single
  // spaces before the cut, so they don't use up its length.
  const tagline = (summarize(text) || FALLBACK_TAGLINE)
    .replace(/\s+/g, ' ')
    .trim()
    .slice(0, TAGLINE_LENGTH);
  // Goes from text to entries to roles. With no colours in the text, the roles still come back
  // filled with their fallbacks.
  const roles = showcaseRoles(extractColors2(text));
  const fonts = fontStacks(text);
  // The property names have to match the var() calls in the style sheet, where a misspelt one
  // raises no error and simply loses its colour or font. The sections are listed in the order in
  // which they appear on the page.
  return renderPage({
    title: `${product} — showcase`,
    properties: {
      '--bg': roles.background,
      '--fg': roles.foreground,
      '--accent': roles.accent,
      '--accent-fg': pickReadableForeground(roles.accent),
      '--accent-2': roles.accent2,
      '--muted': roles.muted,
      '--border': roles.border,
      '--surface': roles.surface,
      '--display': fonts.display,
      '--body': fonts.body,
      '--mono': fonts.mono,
    },
    css: SHOWCASE_CSS,
    body: [
      navigation(product),
      hero(product, tagline),
      logoStrip(),
      features(product),
      workspace(product),
      pricing(),
      testimonials(),
      questions(),
      callToAction(),
      footer(product, tagline, id, year),
    ].join('\n'),
  });
}
