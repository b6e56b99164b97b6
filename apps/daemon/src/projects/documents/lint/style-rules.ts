/*
 * Three marks are sought in the CSS of a page. The card and heading rules search the raw text in
 * stretches between closing braces, so they also see CSS outside style elements and rules that
 * never close. The uppercase rule reads parsed rules and inline styles instead, because it must
 * resolve the page's tokens before it can judge the letter spacing. Each rule stops at its first
 * hit.
 */
import { clip, type LintFinding } from './finding.ts';
import { innermostRules, type Page, removeCssComments, stretchesWith } from './page.ts';
import { extractCssTokens } from './theme-scopes.ts';
import { type TrackingTest, uppercaseTrackingTest } from './tracking.ts';

const UPPERCASE = /text-transform\s*:\s*uppercase/i;
const MAX_SELECTOR_LENGTH = 60;

export function leftAccentCard({ text }: Page): LintFinding | undefined {
  const border = /border-left\s*:\s*\d+px\s+solid\s[^;}]/i;
  for (const stretch of stretchesWith(text, '}', border)) {
    // Within one stretch the earliest of each part leaves the most room for the next one.
    const card = /\.[a-z-]+\s*\{/i.exec(stretch);
    // A class selector must stand directly before the brace, so a border in a plain element rule
    // is no card.
    if (!card) continue;
    const body = stretch.slice(card.index);
    // The border is sought again from the card on, since the one that selected the stretch may
    // stand before it.
    const accent = border.exec(body);
    const end = accent ? body.indexOf(';', accent.index + accent[0].length) : -1;
    // Without a semicolon after the border no radius can follow it. The parts count only in this
    // order: a radius written before the border is not reported.
    if (end < 0) continue;
    // The first digit must be 1 to 9, so 12px counts but 0 and 0.5rem do not.
    const radius = /border-radius\s*:\s*[1-9]/i.exec(body.slice(end));
    if (!radius) continue;
    return {
      severity: 'P0',
      id: 'left-accent-card',
      message: 'Rounded card with a coloured left border — the canonical AI-slop card pattern.',
      fix: 'Drop either the border-radius (set 0px) or the border-left. Cards in the VX seed use hairline borders all-round, no left accent.',
      snippet: clip(body.slice(0, end + radius.index + radius[0].length)),
    };
  }
  return undefined;
}

export function sansDisplay({ text }: Page): LintFinding | undefined {
  // Only the first family of the list is compared: "Georgia, Inter" passes.
  const family = /font-family\s*:\s*["']?(?:Inter|Roboto|Arial|-apple-system|system-ui|SF\s+Pro)/i;
  for (const stretch of stretchesWith(text, '}', family)) {
    const rule = firstHeadingRule(stretch);
    // The search begins at the heading's brace, so the index found is relative to it and the brace
    // is added back for the snippet.
    const face = rule && family.exec(stretch.slice(rule.brace));
    if (!face) continue;
    return {
      severity: 'P0',
      id: 'sans-display',
      message:
        'A heading rule uses Inter / Roboto / system-sans as the display face — not the serif the seed binds.',
      fix: 'Use `font-family: var(--font-display)` on h1/h2/h3 and let the active design system pick the serif. Override only if the active direction is "tech / utility" or "modern minimal".',
      snippet: clip(stretch.slice(rule.heading, rule.brace + face.index + face[0].length)),
    };
  }
  return undefined;
}

/** Where the first heading selector of a stretch and the brace after it stand. */
function firstHeadingRule(stretch: string): { heading: number; brace: number } | undefined {
  let start = 0;
  for (;;) {
    const brace = stretch.indexOf('{', start);
    if (brace < 0) return undefined;
    const heading = /h[123]|\.h-?(?:hero|xl|lg|md)/i.exec(stretch.slice(start, brace));
    if (heading) return { heading: start + heading.index, brace };
    start = brace + 1;
  }
}

export function allCapsWithoutTracking(page: Page): LintFinding | undefined {
  // Tokens are gathered from all style blocks first, so a rule may use one that is defined further
  // down. Both searches share the test and the verdicts it remembers.
  const isAdequate = uppercaseTrackingTest(extractCssTokens(page));
  return crampedRule(page, isAdequate) ?? crampedInlineStyle(page, isAdequate);
}

function crampedRule({ styles }: Page, isAdequate: TrackingTest): LintFinding | undefined {
  for (const { css } of styles) {
    for (const { selector, body } of innermostRules(removeCssComments(css))) {
      // The spacing must stand in the same body as the uppercase; one set by another rule or
      // inherited is not seen.
      if (!UPPERCASE.test(body) || isAdequate(body)) continue;
      const name = selector.trim();
      return crampedCaps(
        `Selector \`${name.slice(0, MAX_SELECTOR_LENGTH)}\` sets`,
        'rule',
        `${name} { ${body.trim()} }`,
      );
    }
  }
  return undefined;
}

function crampedInlineStyle({ text }: Page, isAdequate: TrackingTest): LintFinding | undefined {
  // The space before the name keeps out attributes such as data-style.
  const attribute = /(?:^|\s)style\s*=\s*(["'])/gi;
  for (let found = attribute.exec(text); found; found = attribute.exec(text)) {
    const start = attribute.lastIndex;
    const end = text.indexOf(found[1] ?? '', start);
    // If this kind of quote does not come again, no later attribute can open with it either, so
    // such a vain search happens at most once for each kind.
    if (end < 0) continue;
    // Going on behind the value keeps its content from being read as another attribute.
    attribute.lastIndex = end + 1;
    const value = text.slice(start, end);
    if (UPPERCASE.test(value) && !isAdequate(value)) {
      return crampedCaps('Inline style sets', 'inline style', value);
    }
  }
  return undefined;
}

function crampedCaps(subject: string, place: string, snippet: string): LintFinding {
  return {
    severity: 'P1',
    id: 'all-caps-no-tracking',
    message: `${subject} text-transform: uppercase without sufficient letter-spacing (≥0.06em).`,
    fix: `Add \`letter-spacing: 0.08em\` (typical) to the same ${place}. ALL CAPS without tracking looks cramped — Refero's typography rules call this out as a top-tier amateur tell.`,
    snippet: clip(snippet),
  };
}
