import { readdir, readFile, rm, stat } from 'node:fs/promises';
import { join } from 'node:path';
import type { MemoryType } from '@vantrel/contracts/protocol';
import { isMissing, unlessMissing, writeFileAtomically } from '@vantrel/platform/files';
import {
  deriveMemoryId,
  hasIdForm,
  isMemoryType,
  type MemoryEntry,
  type MemoryEntrySummary,
  renderEntryFile,
  summarize,
  textHash,
  withoutBody,
} from './entry.ts';
import { emitChange, type MemorySource } from './events.ts';
import { changeMemory, memoryDir } from './folder.ts';
import { DEFAULT_INDEX, ensureIndexHasEntry, removeIndexLine } from './index-text.ts';

const INDEX_FILE = 'MEMORY.md';
const MAX_ID_CHARS = 96;

/** Newest first. A file that can't be read or parsed is left out. */
export async function listMemoryEntries(dataDir: string): Promise<MemoryEntrySummary[]> {
  return (await readMemoryEntries(dataDir)).map(withoutBody);
}

/** The entries of the listing with their bodies. */
export async function readMemoryEntries(dataDir: string): Promise<MemoryEntry[]> {
  const folder = memoryDir(dataDir);
  const names = await readdir(folder).catch(() => []);
  const entries = await Promise.all(
    names
      .filter((name) => name.endsWith('.md'))
      .map((name) => name.slice(0, -'.md'.length))
      .filter(hasIdForm)
      .map((id) => readEntryFile(join(folder, `${id}.md`), id).catch(() => undefined)),
  );
  return entries
    .filter((entry) => entry !== undefined)
    .sort((left, right) => right.updatedAt - left.updatedAt);
}

/** Fails only for a file whose front matter can't be parsed. */
export function readMemoryEntry(dataDir: string, id: string): Promise<MemoryEntry | undefined> {
  return readEntry(memoryDir(dataDir), id);
}

export interface MemoryEntryInput {
  /** Without a valid one, the id is made from the entry's identity. */
  id?: string | undefined;
  name: string;
  description?: string;
  type: string;
  body?: string;
}

/** What an id is made from, and whether the file that has this id already is about the same. */
export interface EntryIdentity {
  text: string;
  isSame(existing: MemoryEntry): boolean;
}

export interface UpsertOptions {
  /** Announces nothing: the caller reports several entries at once. */
  silent?: boolean;
  source?: MemorySource;
  /** By default the name. */
  identity?: EntryIdentity;
}

/** Creates or replaces an entry and links it in the index. Gives it as it now reads. */
export async function upsertMemoryEntry(
  dataDir: string,
  input: MemoryEntryInput,
  { silent = false, source = 'manual', identity = identityOfName(input.name) }: UpsertOptions = {},
): Promise<MemoryEntry> {
  const { id: givenId, name, description = '', type, body = '' } = input;
  if (!name || !isMemoryType(type)) {
    throw new Error('memory entry requires `name` and a valid `type`');
  }
  return changeMemory(dataDir, async (folder) => {
    const id = hasIdForm(givenId) ? givenId : await idFor(folder, type, identity);
    const path = entryPath(folder, id);
    // The link goes first: one without an entry is harmless, an entry without one reaches no prompt.
    await changeIndex(folder, (index) => ensureIndexHasEntry(index, { id, name, description }));
    const file = renderEntryFile({ name, description, type, body });
    await writeFileAtomically(path, file, { finalNewline: true });
    const entry = await readEntry(folder, id);
    if (!entry) throw new Error('failed to read memory entry after write');
    if (!silent) emitChange({ kind: 'upsert', ...announced(entry), source });
    return entry;
  });
}

const announced = ({ id, name, description, type }: MemoryEntry) => ({
  id,
  name,
  description,
  type,
});

export function deleteMemoryEntry(dataDir: string, id: string): Promise<void> {
  return changeMemory(dataDir, async (folder) => {
    if (isEntryId(id)) await rm(entryPath(folder, id), { force: true });
    await changeIndex(folder, (index) => removeIndexLine(index, id));
    emitChange({ kind: 'delete', id });
  });
}

export function readMemoryIndex(dataDir: string): Promise<string> {
  return readIndex(memoryDir(dataDir)).catch(() => DEFAULT_INDEX);
}

export function writeMemoryIndex(dataDir: string, text: string): Promise<void> {
  return changeMemory(dataDir, async (folder) => {
    await writeFileAtomically(join(folder, INDEX_FILE), text);
    emitChange({ kind: 'index' });
  });
}

async function changeIndex(folder: string, change: (index: string) => string): Promise<void> {
  await writeFileAtomically(join(folder, INDEX_FILE), change(await readIndex(folder)));
}

/** Fails for an index that exists but can't be read: a change must not start from an empty one. */
async function readIndex(folder: string): Promise<string> {
  return (await unlessMissing(readFile(join(folder, INDEX_FILE), 'utf8'))) ?? DEFAULT_INDEX;
}

/** Short ids can't tell all facts apart: one that is taken by another fact gets a suffix. */
async function idFor(folder: string, type: MemoryType, identity: EntryIdentity): Promise<string> {
  const id = deriveMemoryId(type, identity.text);
  try {
    const existing = await readEntryFile(entryPath(folder, id), id);
    if (identity.isSame(existing)) return id;
  } catch (error) {
    if (isMissing(error)) return id;
  }
  return `${id}_${textHash(identity.text)}`;
}

function identityOfName(name: string): EntryIdentity {
  const key = (text: string) => text.trim().toLowerCase();
  return { text: name, isSame: (existing) => key(existing.name) === key(name) };
}

/** Ids that open an entry; longer ones are only listed. */
export const isEntryId = (id: string) => hasIdForm(id) && id.length <= MAX_ID_CHARS;

function entryPath(folder: string, id: string): string {
  if (!isEntryId(id)) throw new Error('invalid memory id');
  return join(folder, `${id}.md`);
}

async function readEntry(folder: string, id: string): Promise<MemoryEntry | undefined> {
  if (!isEntryId(id)) return undefined;
  try {
    return await readEntryFile(entryPath(folder, id), id);
  } catch (error) {
    if (error instanceof Error && 'code' in error) return undefined;
    throw error;
  }
}

async function readEntryFile(path: string, id: string): Promise<MemoryEntry> {
  const [text, { mtimeMs }] = await Promise.all([readFile(path, 'utf8'), stat(path)]);
  return summarize(id, text, mtimeMs);
}
