/**
 * How the rules look at a page. Everything here, and every pattern of the rules, takes time linear
 * in the page's length: a pattern that may run on to a missing end would try it from every start.
 */

export type StyleBlock = {
  css: string;
  /** Where the CSS stands in the page. */
  start: number;
  end: number;
};

export type Page = { text: string; styles: StyleBlock[] };

export type CssRule = { selector: string; body: string; start: number; end: number };

export function readPage(html: string): Page {
  const text = removeBetween(html, '<!--', '-->');
  return { text, styles: styleBlocksOf(text) };
}

/** Drops each stretch from `open` to the nearest `close`; one that never closes stays. */
function removeBetween(text: string, open: string, close: string): string {
  let kept = '';
  let position = 0;
  for (;;) {
    const start = text.indexOf(open, position);
    const end = start < 0 ? -1 : text.indexOf(close, start + open.length);
    if (end < 0) return kept + text.slice(position);
    kept += text.slice(position, start);
    position = end + close.length;
  }
}

export function removeCssComments(css: string): string {
  return removeBetween(css, '/*', '*/');
}

function styleBlocksOf(text: string): StyleBlock[] {
  const blocks: StyleBlock[] = [];
  const open = /<style/gi;
  const close = /<\/style>/gi;
  while (open.test(text)) {
    const start = text.indexOf('>', open.lastIndex) + 1;
    close.lastIndex = start;
    const closing = start > 0 ? close.exec(text) : null;
    if (!closing) break;
    blocks.push({ css: text.slice(start, closing.index), start, end: closing.index });
    open.lastIndex = close.lastIndex;
  }
  return blocks;
}

/** The page with the CSS of every style block put through a function. */
export function mapStyles({ text, styles }: Page, map: (css: string) => string): string {
  let mapped = '';
  let position = 0;
  for (const { css, start, end } of styles) {
    mapped += text.slice(position, start) + map(css);
    position = end;
  }
  return mapped + text.slice(position);
}

/** The rules without rules inside, those of at-rules included; a selector is all since a brace. */
export function* innermostRules(css: string): Generator<CssRule> {
  let afterBrace = 0;
  let opening: { start: number; brace: number } | undefined;
  for (const { 0: brace, index } of css.matchAll(/[{}]/g)) {
    if (brace === '{') {
      opening = { start: afterBrace, brace: index };
    } else if (opening) {
      const selector = css.slice(opening.start, opening.brace);
      const body = css.slice(opening.brace + 1, index);
      yield { selector, body, start: opening.start, end: index + 1 };
      opening = undefined;
    }
    afterBrace = index + 1;
  }
}

/** The stretches between two separators in which the pattern, itself free of them, is found. */
export function* stretchesWith(
  text: string,
  separator: string,
  pattern: RegExp,
): Generator<string> {
  const finder = new RegExp(pattern, `${pattern.flags}g`);
  for (let found = finder.exec(text); found; found = finder.exec(text)) {
    const next = text.indexOf(separator, finder.lastIndex);
    const end = next < 0 ? text.length : next;
    yield text.slice(text.lastIndexOf(separator, found.index) + 1, end);
    finder.lastIndex = end;
  }
}

/** The stretches that begin so, each up to the next `close`. */
export function stretchesFrom(text: string, start: RegExp, close: string): string[] {
  const finder = new RegExp(start, `${start.flags}g`);
  const stretches: string[] = [];
  for (let found = finder.exec(text); found; found = finder.exec(text)) {
    const end = text.indexOf(close, finder.lastIndex);
    if (end < 0) break;
    stretches.push(text.slice(found.index, end + 1));
    finder.lastIndex = end + 1;
  }
  return stretches;
}
