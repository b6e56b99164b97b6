/*
 * These rules judge the <section> tags of a page by their opening tags alone. One counts sections
 * that comment mode cannot target; the other two share slidesOf, which picks out the slides, and
 * then look for a missing theme or for three equal themes in a row.
 */
import type { LintFinding } from './finding.ts';
import { type Page, stretchesFrom } from './page.ts';

export function missingSectionAnchor({ text }: Page): LintFinding | undefined {
  // A last tag without its closing bracket is not in the list, so it counts neither as missing nor
  // in the total.
  const sections = stretchesFrom(text, /<section\b/i, '>');
  const missing = sections.filter((tag) => !/data-(?:vx-id|screen-label)\s*=/.test(tag)).length;
  if (missing === 0) return undefined;
  return {
    severity: 'P2',
    id: 'missing-section-anchor',
    message: `${missing} of ${sections.length} <section>s lack data-vx-id (or data-screen-label).`,
    fix: 'Add data-vx-id="kebab-slug" (or data-screen-label="01 Cover" for slides) to every top-level <section> so comment mode can target it.',
  };
}

/** The opening of each slide's tag, up to the end of its class attribute. */
function slidesOf(text: string): string[] {
  if (!/class\s*=\s*["'][^"']*\bslide\b/.test(text)) return [];
  // Class must be the first attribute for a section to count, and the match ends at its closing
  // quote, so later attributes cannot pass for a theme.
  const openings = text.match(/<section\s+class\s*=\s*["'][^"']*["']/gi) ?? [];
  return openings.filter((opening) => /\bslide\b/i.test(opening));
}

export function slideThemeMissing({ text }: Page): LintFinding | undefined {
  const slides = slidesOf(text);
  const missing = slides.filter((slide) => !/\b(?:light|dark)\b/.test(slide)).length;
  if (missing === 0) return undefined;
  return {
    severity: 'P0',
    id: 'slide-theme-missing',
    message: `${missing} of ${slides.length} slides lack a theme class (light / dark / hero light / hero dark).`,
    fix: 'Every <section class="slide"> must include exactly one theme class. Audit your slide list and add light/dark/hero modifiers.',
  };
}

export function slideRhythm({ text }: Page): LintFinding | undefined {
  // Slides without a tone are dropped, so they do not break a run, and the reported positions
  // count only the slides that have one.
  const tones = slidesOf(text)
    .map(toneOf)
    .filter((tone) => tone !== undefined);
  // Past the end the neighbours are undefined, which equals no tone, so the last two slides cannot
  // start a run.
  const first = tones.findIndex((tone, i) => tone === tones[i + 1] && tone === tones[i + 2]);
  if (first < 0) return undefined;
  return {
    severity: 'P1',
    id: 'slide-rhythm',
    message: `Three same-theme slides in a row at position ${first + 1}–${first + 3} — visual fatigue.`,
    fix: 'Swap the middle slide to the opposite theme (light → dark, or dark → light). For 8+ slides, mix in at least one hero light AND one hero dark.',
  };
}

/**
 * A hero pair is tried before the single words, so "dark hero light" is light.
 */
function toneOf(slide: string): 'light' | 'dark' | undefined {
  if (/hero\s+dark/.test(slide)) return 'dark';
  if (/hero\s+light/.test(slide)) return 'light';
  if (/\bdark\b/.test(slide)) return 'dark';
  return /\blight\b/.test(slide) ? 'light' : undefined;
}
