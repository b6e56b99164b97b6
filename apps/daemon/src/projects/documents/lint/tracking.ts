import type { TokenScope } from './theme-scopes.ts';

const ROOT_FONT_PX = 16;
const VAR_RESOLVE_MAX_DEPTH = 4;
/** In em. */
const MIN_TRACKING = 0.06;
/** Where the font size is not set beside it. */
const MIN_TRACKING_PX = 1;

// Themes and rules multiply, and so do tokens made of tokens. No real page comes near.
const MAX_THEMES = 32;
const MAX_RESOLVED_BODIES = 500;
const MAX_VALUE_LENGTH = 100;
const MAX_TEXT_LENGTH = 1000;

type Tokens = ReadonlyMap<string, string>;
type Declaration = { prop: string; value: string };

/** Tells whether uppercase text styled so has room between its letters, in every theme. */
export type TrackingTest = (declarations: string) => boolean;

export function uppercaseTrackingTest(scopes: readonly TokenScope[]): TrackingTest {
  const themes = buildResolvedThemes(scopes);
  const verdicts = new Map<string, boolean>();
  return (declarations) => {
    const text = parseDeclarations(declarations)
      .filter(({ prop }) => prop === 'letter-spacing' || prop === 'font-size')
      .map(({ prop, value }) => `${prop}:${value}`)
      .join(';');
    if (!text.includes('var(')) return isResolvedTrackingAdequate(text);
    const known = verdicts.get(text);
    if (known !== undefined || verdicts.size >= MAX_RESOLVED_BODIES) return known ?? true;
    const verdict = themes.every((theme) =>
      isResolvedTrackingAdequate(resolveCssVars(text, theme)),
    );
    verdicts.set(text, verdict);
    return verdict;
  };
}

/** The tokens of each theme, those of the page without a theme first. Page order decides. */
function buildResolvedThemes(scopes: readonly TokenScope[]): Tokens[] {
  const themes = new Map<string, Map<string, string>>([['default', new Map()]]);
  for (const key of scopes.flatMap(({ themeKeys }) => [...themeKeys])) {
    if (themes.size < MAX_THEMES && !themes.has(key)) themes.set(key, new Map());
  }
  for (const { isDefault, themeKeys, tokens } of scopes) {
    for (const [theme, themeTokens] of themes) {
      if (!isDefault && !themeKeys.has(theme)) continue;
      for (const [name, value] of tokens) themeTokens.set(name, value);
    }
  }
  return [...themes.values()];
}

/** From the inside out; a reference to an unknown token without a fallback stays. */
export function resolveCssVars(text: string, tokens: Tokens): string {
  let resolved = text;
  for (let pass = 0; pass < VAR_RESOLVE_MAX_DEPTH && resolved.length <= MAX_TEXT_LENGTH; pass++) {
    const next = resolved.replace(
      /var\(\s*(--[\w-]+)\s*(?:,([^()]*))?\)/g,
      (reference, name: string, fallback?: string) => {
        const value = tokens.get(name) ?? fallback?.trim() ?? reference;
        return value.length <= MAX_VALUE_LENGTH ? value : reference;
      },
    );
    if (next === resolved) break;
    resolved = next;
  }
  return resolved;
}

function parseDeclarations(text: string): Declaration[] {
  return text.split(';').flatMap((piece) => {
    const colon = piece.indexOf(':');
    const prop = piece.slice(0, Math.max(colon, 0)).trim().toLowerCase();
    const value = piece.slice(colon + 1).trim();
    return prop && value && !prop.startsWith('--') ? [{ prop, value }] : [];
  });
}

export function isResolvedTrackingAdequate(text: string): boolean {
  const declarations = parseDeclarations(text);
  const lastOf = (name: string) => declarations.findLast(({ prop }) => prop === name)?.value;
  const tracking = lengthOf(lastOf('letter-spacing'));
  if (!tracking) return false;
  if (tracking.unit === 'em') return tracking.number >= MIN_TRACKING;

  const fontSize = lastOf('font-size');
  if (fontSize === undefined) return pixelsOf(tracking) >= MIN_TRACKING_PX;
  const size = lengthOf(fontSize);
  if (!size || size.unit === 'em' || size.number <= 0) return false;
  // In binary, 0.06 times a size can come out a trace above the tracking that was meant.
  return pixelsOf(tracking) >= MIN_TRACKING * pixelsOf(size) - 1e-9;
}

type Length = { number: number; unit: string };

function lengthOf(value = ''): Length | undefined {
  const [, number, unit] = /^(-?(?:\d+(?:\.\d+)?|\.\d+))\s*(em|px|rem)\b/i.exec(value) ?? [];
  return number && unit ? { number: Number(number), unit: unit.toLowerCase() } : undefined;
}

function pixelsOf({ number, unit }: Length): number {
  return unit === 'rem' ? number * ROOT_FONT_PX : number;
}
