/** What a design system's `DESIGN.md` says about itself. In the patterns, `\s` runs across lines. */

const SURFACES = ['web', 'image', 'video', 'audio'] as const;
export type DesignSurface = (typeof SURFACES)[number];

const SUMMARY_LENGTH = 240;

/** Over endless runs of blanks and markers the patterns would take quadratic time. */
export const withShortRuns = (text: string): string =>
  text.replace(/([\s>*-]{200})[\s>*-]+/g, '$1');

export function designTitle(text: string, fallback: string): string {
  return cleanTitle(/^#\s+(.+?)\s*$/m.exec(text)?.[1] ?? fallback);
}

export function cleanTitle(title: string): string {
  return title.replace(/^Design System (Inspired by|for)\s+/i, '').trim();
}

export function extractCategory(text: string): string {
  return /^>\s*Category:\s*(.+?)\s*$/im.exec(text)?.[1] ?? 'Uncategorized';
}

export function extractSurface(text: string): DesignSurface {
  const named = /^>\s*Surface:\s*(.+?)\s*$/im.exec(text)?.[1]?.toLowerCase();
  return SURFACES.find((surface) => surface === named) ?? 'web';
}

/** The first paragraph between the title and the next heading. */
export function summarize(text: string): string {
  const lines = text.split(/\r?\n/);
  const title = lines.findIndex((line) => /^#\s+/.test(line));
  if (title < 0) return '';
  const rest = lines.slice(title + 1);
  const nextHeading = rest.findIndex((line) => /^#{1,6}\s+/.test(line));
  const opening = rest
    .slice(0, nextHeading < 0 ? undefined : nextHeading)
    .join('\n')
    .replace(/^>\s*(?:Category|Surface):.*$/gim, '')
    .replace(/^>\s*/gm, '')
    .trim();
  return (opening.split('\n\n', 1)[0] ?? '').slice(0, SUMMARY_LENGTH);
}
