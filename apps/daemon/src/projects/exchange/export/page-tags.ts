/** A start tag that a browser would act on. */
export interface PageTag {
  /** In lower case. */
  name: string;
  start: number;
  end: number;
  /** End of the text that belongs to a script, style or textarea; for others, of the tag. */
  contentEnd: number;
}

const TAG_OR_COMMENT = /<!--|<([a-z][^\s/>]*)/gi;
const RAW_TEXT = /^(?:script|style|textarea)$/;

/** The start tags of a page in order, without those that are only text in comments and scripts. */
export function* pageTags(html: string): Generator<PageTag> {
  const pattern = new RegExp(TAG_OR_COMMENT);
  for (let found = pattern.exec(html); found; found = pattern.exec(html)) {
    const name = found[1]?.toLowerCase();
    if (!name) {
      const end = html.indexOf('-->', found.index + 2);
      if (end < 0) return;
      pattern.lastIndex = end;
      continue;
    }
    const end = endOfTag(html, pattern.lastIndex);
    if (end < 0) return;
    const contentEnd = RAW_TEXT.test(name) ? startOfEndTag(html, name, end) : end;
    yield { name, start: found.index, end, contentEnd };
    pattern.lastIndex = contentEnd;
  }
}

/** A ">" in a quoted value doesn't end a tag. */
function endOfTag(html: string, from: number): number {
  const pattern = /=\s*(?:"[^"]*"|'[^']*')|>/g;
  pattern.lastIndex = from;
  for (let found = pattern.exec(html); found; found = pattern.exec(html)) {
    if (found[0] === '>') return pattern.lastIndex;
  }
  return -1;
}

function startOfEndTag(html: string, name: string, from: number): number {
  const pattern = new RegExp(`</${name}`, 'gi');
  pattern.lastIndex = from;
  return pattern.exec(html)?.index ?? html.length;
}

export interface Attribute {
  value: string;
  /** Offsets in the tag of the whole attribute, with the one white space before it. */
  start: number;
  end: number;
}

/** Finds an attribute that has a quoted value. */
export function attributeOf(tag: string, name: string): Attribute | undefined {
  const found = new RegExp(`\\s${name}\\s*=\\s*(?:"([^"]*)"|'([^']*)')`, 'i').exec(tag);
  if (!found) return undefined;
  const value = found[1] ?? found[2] ?? '';
  return { value, start: found.index, end: found.index + found[0].length };
}

export function hasBooleanAttribute(tag: string, name: string): boolean {
  const withoutValues = tag.replace(/"[^"]*"|'[^']*'/g, '""');
  return new RegExp(`\\s${name}(?=[\\s=>]|/>)`, 'i').test(withoutValues);
}
