import { MEMORY_TYPES, type MemoryType } from '@vantrel/contracts/protocol';
import { parseFrontmatter, parseYamlSubset } from '@vantrel/platform/front-matter';

export interface MemoryEntrySummary {
  id: string;
  name: string;
  description: string;
  type: MemoryType;
  /** When the file changed last, in epoch milliseconds. */
  updatedAt: number;
}

export interface MemoryEntry extends MemoryEntrySummary {
  body: string;
}

export function isMemoryType(value: unknown): value is MemoryType {
  return MEMORY_TYPES.some((type) => type === value);
}

/** The form of an id. "memory" is none: its file would be the index where letter case is ignored. */
export function hasIdForm(value: unknown): value is string {
  return typeof value === 'string' && /^[a-z0-9_]+$/.test(value) && value !== 'memory';
}

export function deriveMemoryId(type: MemoryType, name: string): string {
  const slug = name
    .toLowerCase()
    .replace(/[^a-z0-9]+/g, '_')
    .replace(/^_|_$/g, '')
    .slice(0, 48);
  return slug ? `${type}_${slug}` : `${type}_n${textHash(name)}`;
}

/** FNV-1a over the UTF-16 units, in base 36. */
export function textHash(text: string): string {
  let hash = 2_166_136_261;
  for (let at = 0; at < text.length; at++) {
    hash = Math.imul(hash ^ text.charCodeAt(at), 16_777_619) >>> 0;
  }
  return hash.toString(36);
}

/** Titles and descriptions stand on one line, in the entry's file and in the index. */
export function onOneLine(text: string): string {
  return text.replace(/\r\n|[\n\r\u2028\u2029]/g, ' ').trim();
}

export interface EntryText {
  name: string;
  description: string;
  type: MemoryType;
  body: string;
}

export function renderEntryFile({ name, description, type, body }: EntryText): string {
  return [
    '---',
    `name: ${frontMatterValue(onOneLine(name))}`,
    `description: ${frontMatterValue(onOneLine(description))}`,
    `type: ${type}`,
    '---',
    '',
    body.trimStart(),
  ].join('\n');
}

/** As it stands where that reads back as the same text, else quoted. */
function frontMatterValue(text: string): string {
  const plain = text === '' || parseYamlSubset(`value: ${text}`)['value'] === text;
  return plain ? text : `"${text.replace(/["\\]/g, '\\$&')}"`;
}

export function summarize(id: string, file: string, updatedAt: number): MemoryEntry {
  const { data, body } = parseFrontmatter(file);
  const { name, description, type } = data;
  return {
    id,
    name: typeof name === 'string' && name !== '' ? name : id,
    description: typeof description === 'string' ? description : '',
    type: isMemoryType(type) ? type : 'user',
    updatedAt,
    body: body.trimStart(),
  };
}

export function withoutBody({ body: _, ...summary }: MemoryEntry): MemoryEntrySummary {
  return summary;
}
