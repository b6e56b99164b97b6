/*
 * Builds the Markdown about the user that goes into prompts. The configuration is read first, then
 * entries and index together; the index picks the entries, their type groups them, and each
 * becomes a bullet with its body indented beneath.
 */
import { MEMORY_TYPES } from '@vantrel/contracts/protocol';
import { readMemoryConfig } from './config.ts';
import type { MemoryEntry } from './entry.ts';
import { parseIndexLinkIds } from './index-text.ts';
import { isEntryId, readMemoryEntries, readMemoryIndex } from './store.ts';

/** What prompts say of the user: every entry that the index links. Empty when memory is off. */
export async function composeMemoryBody(dataDir: string): Promise<string> {
  const { enabled } = await readMemoryConfig(dataDir);
  if (!enabled) return '';
  const [entries, index] = await Promise.all([
    readMemoryEntries(dataDir),
    readMemoryIndex(dataDir),
  ]);
  const linked = parseIndexLinkIds(index);
  // The listing also holds ids of more than 96 characters, which can't be opened singly, so a link
  // alone isn't enough.
  return renderMemoryBlock(entries.filter(({ id }) => linked.has(id) && isEntryId(id)));
}

function renderMemoryBlock(entries: readonly MemoryEntry[]): string {
  // Sections follow the order of `MEMORY_TYPES`; within one, the newest entry stays first.
  return MEMORY_TYPES.map((type) => ({
    heading: `### ${type.charAt(0).toUpperCase()}${type.slice(1)}`,
    ofType: entries.filter((entry) => entry.type === type),
  }))
    .filter(({ ofType }) => ofType.length > 0)
    .map(({ heading, ofType }) => [heading, ...ofType.flatMap(linesOfEntry)].join('\n'))
    .join('\n\n');
}

function linesOfEntry({ name, description, body }: MemoryEntry): string[] {
  const text = body.trim();
  // A blank body drops the bullet too.
  if (!text) return [];
  return [
    `- **${name}** — ${description || '(no description)'}`,
    ...text.split(/\r?\n/).map((line) => `  ${line}`),
  ];
}
