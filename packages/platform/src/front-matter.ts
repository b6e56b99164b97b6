export type FrontmatterValue =
  FrontmatterMap | FrontmatterValue[] | string | number | boolean | null;

/** Has no prototype: `__proto__` and `constructor` are keys like any other. */
export interface FrontmatterMap {
  [key: string]: FrontmatterValue;
}

export interface ParsedFrontmatter {
  data: FrontmatterMap;
  body: string;
}

/** One open level of the block: lines indented deeper than `indent` belong to `container`. */
interface Level {
  indent: number;
  container: FrontmatterMap | FrontmatterValue[];
  /** Set when a key line without a value opened the level: its first list item makes it a list. */
  openedBy?: { map: FrontmatterMap; key: string };
}

const BLOCK = /^---\r?\n([\s\S]*?)\r?\n---\r?\n?([\s\S]*)$/;
const BLOCK_SCALARS = new Set(['|', '|-', '>', '>-']);

/** Splits a Markdown file into its leading metadata block, read as a subset of YAML, and its body. */
export function parseFrontmatter(file: string): ParsedFrontmatter {
  const text = file.startsWith('\uFEFF') ? file.slice(1) : file;
  const match = BLOCK.exec(text);
  if (!match) return { data: emptyMap(), body: text };
  return { data: parseYamlSubset(match[1] ?? ''), body: match[2] ?? '' };
}

export function parseYamlSubset(block: string): FrontmatterMap {
  const lines = block.split(/\r?\n/);
  const root = emptyMap();
  const levels: Level[] = [];
  let top: Level = { indent: -1, container: root };

  for (let at = 0; at < lines.length; at++) {
    const line = lines[at] ?? '';
    const text = line.trimStart();
    if (text === '' || text.startsWith('#')) continue;
    const indent = line.length - text.length;
    while (indent <= top.indent) top = levels.pop() ?? { indent: -1, container: root };

    if (text.startsWith('- ')) {
      const item = addItem(top, text.slice(2).trim());
      if (item) {
        levels.push(top);
        top = { indent, container: item };
      }
      continue;
    }

    const colon = text.indexOf(':');
    if (colon < 0 || indent + colon === 0) continue;
    const map = top.container;
    if (Array.isArray(map)) throw new Error('frontmatter object container expected');
    const key = text.slice(0, colon).trim();
    const value = text.slice(colon + 1).trimStart();
    if (value === '') {
      const opened = emptyMap();
      map[key] = opened;
      levels.push(top);
      top = { indent, container: opened, openedBy: { map, key } };
    } else if (BLOCK_SCALARS.has(value)) {
      const end = endOfBlockScalar(lines, at + 1, indent + 2);
      map[key] = lines
        .slice(at + 1, end)
        .map((content) => (content.trim() === '' ? '' : content.slice(indent + 2)))
        .join('\n')
        .trimEnd();
      at = end - 1;
    } else {
      map[key] = inlineValue(value);
    }
  }
  return root;
}

/** Adds a list item to a level; gives the item's own map when it can take further keys. */
function addItem(level: Level, text: string): FrontmatterMap | undefined {
  if (!Array.isArray(level.container)) {
    if (!level.openedBy) return undefined;
    level.container = [];
    level.openedBy.map[level.openedBy.key] = level.container;
  }
  const colon = text.indexOf(':');
  if (colon < 0 || isQuoted(text, '"') || isQuoted(text, "'")) {
    level.container.push(coerce(text));
    return undefined;
  }
  const item = emptyMap();
  const value = text.slice(colon + 1).trim();
  if (value !== '') item[text.slice(0, colon).trim()] = coerce(value);
  level.container.push(item);
  return item;
}

function endOfBlockScalar(lines: readonly string[], start: number, contentIndent: number): number {
  let end = start;
  for (; end < lines.length; end++) {
    const line = lines[end] ?? '';
    const text = line.trimStart();
    if (text !== '' && line.length - text.length < contentIndent) break;
  }
  return end;
}

function inlineValue(text: string): FrontmatterValue {
  if (!text.startsWith('[') || !text.endsWith(']')) return coerce(text);
  return text
    .slice(1, -1)
    .split(',')
    .map((piece) => coerce(piece))
    .filter((piece) => piece !== '');
}

/** The scalar that a value's text stands for. */
export function coerce(value = ''): string | number | boolean | null {
  const text = value.trim();
  if (isQuoted(text, '"')) return text.slice(1, -1).replace(/\\(["\\])/g, '$1');
  if (isQuoted(text, "'")) return text.slice(1, -1);
  if (text === 'true') return true;
  if (text === 'false') return false;
  if (text === 'null' || text === '~') return null;
  return /^-?(?:\d+|\d*\.\d+)$/.test(text) ? Number(text) : text;
}

function isQuoted(text: string, quote: string): boolean {
  return text.startsWith(quote) && text.endsWith(quote);
}

function emptyMap(): FrontmatterMap {
  return Object.create(null);
}
