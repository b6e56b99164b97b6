/*
 * Holds the lint rules on colour: gradients, indigo accents, raw hex values and use of the accent
 * variable. An exported rule takes a page and returns at most one finding for all of it, or
 * undefined. The gradient rules search the page's full text, while the others first leave out
 * token blocks or styles. The rules share no state and can run in any order.
 */
import { clip, type LintFinding } from './finding.ts';
import { mapStyles, type Page, stretchesFrom } from './page.ts';
import { AI_DEFAULT_INDIGO, stripTokenBlocksFromCss } from './theme-scopes.ts';

/**
 * Must stay in lower case, since the gradients are lowered before the comparison.
 */
const PURPLE_HEXES = [
  '#a855f7',
  '#9333ea',
  '#7c3aed',
  '#6d28d9',
  '#581c87',
  '#8b5cf6',
  '#a78bfa',
  '#c4b5fd',
  '#ddd6fe',
  '#ede9fe',
  '#6366f1',
  '#4f46e5',
  '#4338ca',
  '#3730a3',
  '#312e81',
  '#818cf8',
  '#a5b4fc',
  '#c7d2fe',
  '#e0e7ff',
  '#eef2ff',
];
const TRUST_GRADIENT_BLUE =
  /#3b82f6|#2563eb|#1d4ed8|#1e40af|#1e3a8a|#60a5fa|#93c5fd|#bfdbfe|#0ea5e9|#0284c7|#0369a1|#38bdf8|#7dd3fc|\bblue\b/i;
const TRUST_GRADIENT_CYAN =
  /#06b6d4|#0891b2|#0e7490|#155e75|#164e63|#22d3ee|#67e8f9|#a5f3fc|\bcyan\b/i;

/**
 * Both limits are still allowed: 12 hex values pass and 13 give a finding.
 */
const MAX_RAW_HEXES = 12;
const MAX_ACCENT_USES = 6;

/** Each gradient up to its first ")": what follows an inner rgb() is not looked at. */
function gradientsOf(text: string): string[] {
  return stretchesFrom(text, /linear-gradient\(/i, ')');
}

export function purpleGradient({ text }: Page): LintFinding | undefined {
  const gradients = gradientsOf(text);
  // Keeps the order of gradients, so an index found here picks the stretch as the page wrote it
  // for the snippet.
  const lowered = gradients.map((gradient) => gradient.toLowerCase());
  // The order of the list decides, not that of the page: with #c4b5fd in the first gradient and
  // #a855f7 in the second, the finding names #a855f7.
  for (const hex of PURPLE_HEXES) {
    const index = lowered.findIndex((gradient) => gradient.includes(hex));
    if (index < 0) continue;
    return {
      severity: 'P0',
      id: 'purple-gradient',
      message: `Found a violet/purple gradient using ${hex} — anti-slop list says no.`,
      fix: 'Replace the gradient with a flat surface (var(--bg) or var(--surface)) or use the active accent at a single intensity, not in a gradient.',
      snippet: clip(gradients[index] ?? ''),
    };
  }
  for (const gradient of gradients) {
    // Whole words only: "var(--purple-500)" matches, "rebeccapurple" doesn't. Reached only if no
    // listed hex was found.
    const word = /\b(purple|violet)\b/i.exec(gradient)?.[0];
    if (!word) continue;
    return {
      severity: 'P0',
      id: 'purple-gradient',
      message: `Found a "${word}" keyword inside a gradient — anti-slop.`,
      fix: 'Remove the gradient or swap to a single solid color from the active design tokens.',
      snippet: clip(gradient),
    };
  }
  return undefined;
}

export function trustGradient({ text }: Page): LintFinding | undefined {
  // Both colours must occur in the same gradient; a blue one beside a cyan one is no finding.
  const gradient = gradientsOf(text).find(
    (candidate) => TRUST_GRADIENT_BLUE.test(candidate) && TRUST_GRADIENT_CYAN.test(candidate),
  );
  if (!gradient) return undefined;
  return {
    severity: 'P0',
    id: 'trust-gradient',
    message: 'Found a blue→cyan two-stop "trust" gradient — anti-slop list says no.',
    fix: 'Replace the gradient with a flat surface (var(--bg) or var(--surface)) or use a single design-token color. Two-stop blue→cyan trust gradients are a SaaS hero cliché.',
    snippet: clip(gradient),
  };
}

export function defaultIndigo(page: Page): LintFinding | undefined {
  // Token blocks are taken out of the styles first, so an indigo that the design defines as a
  // token isn't reported.
  const text = mapStyles(page, stripTokenBlocksFromCss);
  for (const hex of AI_DEFAULT_INDIGO) {
    const written = new RegExp(hex, 'i').exec(text)?.[0];
    if (!written) continue;
    return {
      severity: 'P0',
      id: 'ai-default-indigo',
      message: `Found a default LLM accent color (${hex}) — this is the most-reported AI design tell.`,
      fix: "Replace with var(--accent) from the active DESIGN.md. If the brief truly requires indigo, encode it as the design system's accent so it reads as intentional, not default.",
      snippet: written,
    };
  }
  return undefined;
}

export function rawHex({ styles }: Page): LintFinding | undefined {
  // Looks at the first style block, and a page without one has nothing to count. Repeats count
  // too: one colour written 13 times is over the limit.
  const hexes = withoutRootBlocks(styles[0]?.css ?? '').match(/#[0-9a-f]{3,8}\b/gi) ?? [];
  if (hexes.length <= MAX_RAW_HEXES) return undefined;
  return {
    severity: 'P1',
    id: 'raw-hex',
    message: `${hexes.length} raw hex values found outside :root — design tokens probably not honoured.`,
    fix: 'Move every color into the :root token block (--bg / --surface / --fg / --muted / --border / --accent) and reference via var(). Use color-mix() for derived tones.',
    snippet: hexes.slice(0, 6).join(' '),
  };
}

/**
 * Joins the stretches between the :root blocks, each block ending at its first "}". From
 * ":root{--a:#fff}p{color:#000}" remains "p{color:#000}".
 */
function withoutRootBlocks(css: string): string {
  const root = /:root\s*\{/g;
  let kept = '';
  let position = 0;
  for (let found = root.exec(css); found; found = root.exec(css)) {
    const end = css.indexOf('}', root.lastIndex);
    // A block that never closes is kept with all that follows, because position still points
    // before it.
    if (end < 0) break;
    kept += css.slice(position, found.index);
    position = end + 1;
    // Moves the global pattern past the block, so that the next search begins where the copying
    // does.
    root.lastIndex = position;
  }
  return kept + css.slice(position);
}

export function accentOveruse(page: Page): LintFinding | undefined {
  // Emptying the styles leaves the uses in the markup itself. The closing bracket belongs to the
  // pattern, so a use with a fallback value isn't counted.
  const uses = mapStyles(page, () => '').match(/var\(--accent\)/g)?.length ?? 0;
  if (uses <= MAX_ACCENT_USES) return undefined;
  return {
    severity: 'P1',
    id: 'accent-overuse',
    message: `var(--accent) used ${uses} times inline in the body — likely overused per screen.`,
    fix: 'Cap accent usage at 2 visible uses per screen (one eyebrow + one CTA, OR one accent card + one tab). Demote the rest to var(--fg) or var(--muted).',
  };
}
