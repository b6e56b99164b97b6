import { innermostRules, type Page, removeCssComments } from './page.ts';

/** The accents that generated designs default to. */
export const AI_DEFAULT_INDIGO = [
  '#6366f1',
  '#4f46e5',
  '#4338ca',
  '#3730a3',
  '#8b5cf6',
  '#7c3aed',
  '#a855f7',
];

const DEFAULT_INDIGO = new RegExp(AI_DEFAULT_INDIGO.join('|'), 'i');

const GLOBAL_THEME_ATTRIBUTES = ['data-theme', 'data-color-scheme', 'data-mode'];
const DEFAULT_SCOPES = [':root', 'html', 'body'];

/** A rule that sets design tokens for the whole page, or for one theme of it. */
export type TokenScope = {
  selectors: string[];
  tokens: Map<string, string>;
  isDefault: boolean;
  themeKeys: Set<string>;
};

/** Such as `:root`, `html[data-theme="dark"]` or `[data-mode=dark]`; no classes, no descendants. */
export function isGlobalThemeScopeSelector(selector: string): boolean {
  if (isDefaultScope(selector)) return true;
  const attribute = /^(?::root|html|body)?\[([a-z-]+)(?:[*^$|~]?=[^\]]*)?\]$/i.exec(selector)?.[1];
  return attribute !== undefined && GLOBAL_THEME_ATTRIBUTES.includes(attribute.toLowerCase());
}

function isDefaultScope(selector: string): boolean {
  return DEFAULT_SCOPES.includes(selector);
}

function partsOf(text: string, separator: string): string[] {
  return text
    .split(separator)
    .map((part) => part.trim())
    .filter(Boolean);
}

/** The selectors of a rule whose every selector is a global theme scope; none for other rules. */
function themeScopeSelectors(selectorList: string): string[] {
  const selectors = partsOf(selectorList, ',');
  return selectors.every(isGlobalThemeScopeSelector) ? selectors : [];
}

/** A custom property with a value on one line. */
function tokenOf(declaration: string): [name: string, value: string] | undefined {
  const colon = declaration.indexOf(':');
  const name = declaration.slice(0, Math.max(colon, 0)).trimEnd();
  const value = declaration.slice(colon + 1).trim();
  return /^--[\w-]+$/.test(name) && /^.+$/.test(value) ? [name, value] : undefined;
}

/** No real page comes near; tokens multiply with themes when they are resolved. */
const MAX_TOKENS = 10_000;

export function extractCssTokens({ styles }: Page): TokenScope[] {
  const scopes: TokenScope[] = [];
  let count = 0;
  for (const { css } of styles) {
    for (const { selector, body } of innermostRules(removeCssComments(css))) {
      const selectors = themeScopeSelectors(selector);
      if (selectors.length === 0) continue;
      const tokens = new Map(
        partsOf(body, ';')
          .map(tokenOf)
          .filter((token) => token !== undefined),
      );
      if (tokens.size === 0) continue;
      count += tokens.size;
      if (count > MAX_TOKENS) return scopes;
      const themeKeys = new Set(selectors.filter((text) => !isDefaultScope(text)));
      scopes.push({ selectors, tokens, isDefault: selectors.some(isDefaultScope), themeKeys });
    }
  }
  return scopes;
}

/**
 * Drops the blocks that only define tokens and have a default indigo as the accent: there it is the
 * design system's own choice. Under any other name it stays, to be reported.
 */
export function stripTokenBlocksFromCss(css: string): string {
  const text = removeCssComments(css);
  let kept = '';
  let position = 0;
  for (const { selector, body, start, end } of innermostRules(text)) {
    // The other token blocks hold nothing to report, so they may as well stay.
    if (!DEFAULT_INDIGO.test(body)) continue;
    if (themeScopeSelectors(selector).length === 0 || !isPureTokenBlock(body)) continue;
    kept += text.slice(position, start);
    position = end;
  }
  return kept + text.slice(position);
}

function isPureTokenBlock(body: string): boolean {
  const declarations = partsOf(body, ';');
  return (
    declarations.length > 0 &&
    declarations.every(
      (text) => /^(--[\w-]+|color-scheme)\s*:/i.test(text) && !declarationLaundersIndigo(text),
    )
  );
}

function declarationLaundersIndigo(declaration: string): boolean {
  const [name, value] = tokenOf(declaration) ?? ['', ''];
  return name.toLowerCase() !== '--accent' && DEFAULT_INDIGO.test(value);
}
