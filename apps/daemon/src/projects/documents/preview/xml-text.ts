/**
 * Takes texts out of the XML of office documents by pattern, in time linear in the XML's length
 * whatever it holds: these files come from anywhere.
 */

export type XmlElement = { attributes: string; content: string };

const ENTITIES: Readonly<Record<string, string>> = {
  lt: '<',
  gt: '>',
  amp: '&',
  quot: '"',
  apos: "'",
};

/** The opening tags of elements with exactly these names. */
export function tagPattern(...names: string[]): RegExp {
  return new RegExp(`<(${names.join('|')})(?=[\\s/>])([^<>]*)>`, 'g');
}

const TEXT = tagPattern('a:t', 'w:t', 't');

/** Every element with such an opening tag, up to its nearest closing tag. */
export function* elementsOf(xml: string, openingTag: RegExp): Generator<XmlElement> {
  // Where the next closing tag of each name stands, so that unclosed tags don't search it again.
  const closings = new Map<string, number>();
  let position = 0;
  for (;;) {
    // The pattern is shared: another search may have moved it since.
    openingTag.lastIndex = position;
    const tag = openingTag.exec(xml);
    if (!tag) return;
    const [, name = '', attributes = ''] = tag;
    const start = openingTag.lastIndex;
    position = start;
    if (attributes.endsWith('/')) {
      yield { attributes, content: '' };
      continue;
    }
    const closingTag = `</${name}>`;
    let end = closings.get(name) ?? 0;
    if (end >= 0 && end < start) {
      end = xml.indexOf(closingTag, start);
      closings.set(name, end);
    }
    if (end < 0) continue;
    position = end + closingTag.length;
    yield { attributes, content: xml.slice(start, end) };
  }
}

/** The attributes of every such opening tag. */
export function tagsOf(xml: string, openingTag: RegExp): Map<string, string>[] {
  openingTag.lastIndex = 0; // where `matchAll` starts
  return Array.from(xml.matchAll(openingTag), (tag) => parseAttrs(tag[2] ?? ''));
}

export function parseAttrs(tag: string): Map<string, string> {
  const pairs = tag.matchAll(/(?<![\w:-])([\w:-]+)="([^"]*)"/g);
  return new Map(Array.from(pairs, ([, name = '', value = '']) => [name, decodeXml(value)]));
}

/** What a reader sees of the text elements, one entry for each that holds anything. */
export function extractTextRuns(xml: string): string[] {
  return rawTextRuns(xml)
    .map((run) => run.trim())
    .filter(Boolean);
}

/** The text elements as one text; the blanks at their ends part its words. */
export function joinedText(xml: string): string {
  return rawTextRuns(xml).join('').trim();
}

function rawTextRuns(xml: string): string[] {
  return Array.from(elementsOf(xml, TEXT), ({ content }) => decodeXml(content));
}

/** References that XML does not define by itself stay as they are. */
export function decodeXml(text: string): string {
  if (!text.includes('&')) return text;
  return text.replace(
    /&(?:(lt|gt|amp|quot|apos)|#(\d{1,7})|#x([\da-f]{1,6}));/gi,
    (reference, name?: string, decimal?: string, hexadecimal?: string) => {
      if (name) return ENTITIES[name] ?? reference;
      const code = decimal ? Number(decimal) : Number.parseInt(hexadecimal ?? '', 16);
      const isCharacter = code > 0 && code <= 0x10ffff && !(code >= 0xd800 && code <= 0xdfff);
      return isCharacter ? String.fromCodePoint(code) : reference;
    },
  );
}
