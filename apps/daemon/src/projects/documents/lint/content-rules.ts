/*
 * Holds the lint rules on what a page says and embeds: emoji as icons, invented figures, filler
 * copy, scrollIntoView calls and placeholder images. An exported rule reads the page's text alone
 * and returns its first finding, or undefined. The two phrase rules share firstPhrase and differ
 * in their patterns, and the emoji rule takes its candidates from iconPlaces.
 */
import { clip, type LintFinding } from './finding.ts';
import { type Page, stretchesWith } from './page.ts';

/**
 * The order matters: of several emoji used as icons, the one listed first is reported.
 */
const SLOP_EMOJI = [
  '\u{2728}',
  '\u{1F680}',
  '\u{1F3AF}',
  '\u{26A1}',
  '\u{1F525}',
  '\u{1F4A1}',
  '\u{1F4C8}',
  '\u{1F3A8}',
  '\u{1F6E1}\u{FE0F}',
  '\u{1F31F}',
  '\u{1F4AA}',
  '\u{1F389}',
  '\u{1F44B}',
  '\u{1F64C}',
  '\u{2705}',
  '\u{2B50}',
  '\u{1F3C6}',
];

/**
 * The leading \b keeps "110× faster" from matching as "10× faster". The uptime pattern needs
 * decimals: "99.9% uptime" matches, "99% uptime" doesn't.
 */
const INVENTED_METRIC_PATTERNS = [
  /\b10×\s+(?:faster|better|easier)\b/i,
  /\b100×\s+(?:faster|better)\b/i,
  /\b99\.\d+%\s+uptime\b/i,
  /\bzero[-\s]downtime\b/i,
  /\b3×\s+more\s+(?:productive|efficient)\b/i,
];

const FILLER_PATTERNS = [
  /\bfeature\s+(?:one|two|three|1|2|3)\b/i,
  /\blorem\s+ipsum\b/i,
  /\bdolor\s+sit\s+amet\b/i,
  /\bplaceholder\s+text\b/i,
  /\bsample\s+content\b/i,
];

/**
 * Has no g flag, so exec starts at the beginning of each text and the pattern can be shared
 * between calls.
 */
const PLACEHOLDER_IMAGE =
  /src=["']https?:\/\/(?:images\.unsplash\.com|via\.placeholder\.com|placehold\.co|placekitten\.com|picsum\.photos|loremflickr\.com)/i;

export function emojiIcon({ text }: Page): LintFinding | undefined {
  // A page without any of these emoji is done here and needs no scan of its tags.
  const present = SLOP_EMOJI.filter((emoji) => text.includes(emoji));
  if (present.length === 0) return undefined;
  const places = new Map<string, string>();
  for (const { tag, content } of iconPlaces(text)) {
    for (const emoji of present) {
      // Only the first place of an emoji is kept; -1 skips one that already has its place.
      const index = places.has(emoji) ? -1 : content.indexOf(emoji);
      if (index >= 0) places.set(emoji, tag + content.slice(0, index) + emoji);
    }
  }
  // Goes by the list, not the page: with a rocket in the first button and sparkles in a later
  // heading, the sparkles are reported.
  const emoji = present.find((candidate) => places.has(candidate));
  if (!emoji) return undefined;
  return {
    severity: 'P0',
    id: 'emoji-icon',
    message: `Emoji "${emoji}" used as a UI icon — anti-slop list says SVG monoline only.`,
    fix: 'Replace with a small inline SVG icon (1.6–1.8px stroke, currentColor) or remove the icon entirely.',
    snippet: clip(places.get(emoji) ?? ''),
  };
}

/** The tags that lead with an icon where there is one, and the text directly inside them. */
function* iconPlaces(text: string): Generator<{ tag: string; content: string }> {
  const start = /<(?:h[1-6]|button|li|span class="([^"]*)")/gi;
  for (let found = start.exec(text); found; found = start.exec(text)) {
    // Only the span branch fills the group, so headings, buttons and list items pass. A span needs
    // "icon" somewhere in its class, as in "nav-icon".
    if (found[1] !== undefined && !/icon/i.test(found[1])) continue;
    const tagEnd = text.indexOf('>', start.lastIndex) + 1;
    // indexOf gives -1 for a tag that never closes, which the added 1 turns into 0; no complete
    // tag can follow.
    if (tagEnd === 0) return;
    // The content ends at the next tag of any kind: "<h2>Fast <b>now</b></h2>" yields "Fast ".
    const next = text.indexOf('<', tagEnd);
    const contentEnd = next < 0 ? text.length : next;
    yield { tag: text.slice(found.index, tagEnd), content: text.slice(tagEnd, contentEnd) };
    // Goes on at the "<" that ended the content, so a span nested in a button is still found as a
    // place of its own.
    start.lastIndex = contentEnd;
  }
}

export function inventedMetric({ text }: Page): LintFinding | undefined {
  const phrase = firstPhrase(text, INVENTED_METRIC_PATTERNS);
  if (!phrase) return undefined;
  return {
    severity: 'P0',
    id: 'invented-metric',
    message: `Suspected invented metric: "${phrase}". Anti-slop list says: no numbers without a real source.`,
    fix: 'Either remove the claim or replace with a placeholder (— or a labelled stub) until the user supplies a real number.',
    snippet: clip(phrase),
  };
}

export function fillerCopy({ text }: Page): LintFinding | undefined {
  // In a text that has "lorem ipsum" first and "Feature one" later, the phrase is "Feature one",
  // because its pattern stands first.
  const phrase = firstPhrase(text, FILLER_PATTERNS);
  if (!phrase) return undefined;
  return {
    severity: 'P0',
    id: 'filler-copy',
    message: `Filler copy detected: "${phrase}". Pages should ship with real, brief-derived copy.`,
    fix: 'Replace with copy specific to the brief or delete the section entirely. An empty section is a design problem to solve with composition, not by inventing words.',
    snippet: clip(phrase),
  };
}

/** Of the first pattern that occurs at all. */
function firstPhrase(text: string, patterns: readonly RegExp[]): string | undefined {
  for (const pattern of patterns) {
    const phrase = pattern.exec(text)?.[0];
    if (phrase) return phrase;
  }
  return undefined;
}

export function scrollIntoView({ text }: Page): LintFinding | undefined {
  // The dot and the bracket are required, so prose that merely names the method gives no finding.
  if (!/\.scrollIntoView\s*\(/.test(text)) return undefined;
  return {
    severity: 'P0',
    id: 'scroll-into-view',
    message:
      'Element.scrollIntoView() detected — yanks the host page when an iframe boundary is crossed.',
    fix: 'Use `scrollTo({ left, top, behavior: "smooth" })` on the actual scroller (see simple-deck seed for the proven pattern).',
  };
}

export function externalImage({ text }: Page): LintFinding | undefined {
  for (const stretch of stretchesWith(text, '>', PLACEHOLDER_IMAGE)) {
    // Takes one character after the name that isn't ">", so a bare "<img>" doesn't match.
    const image = /<img[^>]/i.exec(stretch);
    const tag = image ? stretch.slice(image.index + image[0].length) : '';
    // Searches only behind the start of the image tag, so the address must follow it; the snippet
    // then ends with the host name.
    const source = PLACEHOLDER_IMAGE.exec(tag);
    // A stretch whose address belongs to another element, such as an iframe, is passed over and
    // the search goes on.
    if (!image || !source) continue;
    return {
      severity: 'P1',
      id: 'external-image',
      message: 'External placeholder image CDN detected — fragile, looks fake when it 404s.',
      fix: 'Use the .ph-img placeholder class shipped in the seed templates instead.',
      snippet: clip(image[0] + tag.slice(0, source.index + source[0].length)),
    };
  }
  return undefined;
}
