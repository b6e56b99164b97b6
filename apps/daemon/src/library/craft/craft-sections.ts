/*
 * Reads Markdown rule books from one folder, either joined into one text for a skill or listed
 * with label and size. Both ways go through `readCraftSection`, and both skip a file that can't be
 * read, so one bad file doesn't spoil the rest.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { unlessMissing } from '@vantrel/platform/files';
import { folderEntries } from '../folders/folder-entries.ts';

/**
 * Allows neither dots nor slashes, so a slug that passes can't lead out of the folder when it
 * becomes part of a path.
 */
export const SLUG_RE = /^[a-z0-9][a-z0-9-]*$/;

export interface LoadedCraft {
  body: string;
  /** The slugs that contributed, in the order asked for. */
  sections: string[];
}

/** Joins the rule books that a skill asks for; those that can't be had are left out. */
export async function loadCraftSections(
  craftDir: string | undefined,
  requested: unknown,
): Promise<LoadedCraft> {
  const loaded: LoadedCraft = { body: '', sections: [] };
  if (!craftDir || !Array.isArray(requested)) return loaded;
  const names = requested.filter((name) => typeof name === 'string');
  // A set keeps the order of first mention, so `type, Color, color` gives `type` and then `color`.
  const slugs = new Set(names.map((name) => name.trim().toLowerCase()));
  const texts: string[] = [];
  for (const slug of slugs) {
    if (!SLUG_RE.test(slug)) continue;
    const text = (await readCraftSection(craftDir, slug).catch(() => undefined))?.trim();
    // Also skips a file of mere whitespace, which would otherwise leave a heading with nothing
    // below.
    if (!text) continue;
    texts.push(`### ${slug}\n\n${text}`);
    loaded.sections.push(slug);
  }
  return { ...loaded, body: texts.join('\n\n---\n\n') };
}

export interface CraftEntry {
  id: string;
  label: string;
  bytes: number;
}

export async function listCraftSections(craftDir: string): Promise<CraftEntry[]> {
  const sections: CraftEntry[] = [];
  // A missing folder gives an empty list; other failures to read it reach the caller.
  for (const entry of (await unlessMissing(folderEntries(craftDir))) ?? []) {
    if (!entry.isFile() || !entry.name.endsWith('.md')) continue;
    const id = entry.name.slice(0, -'.md'.length);
    const text = await readCraftSection(craftDir, id).catch(() => undefined);
    if (text === undefined) continue;
    // Takes the first heading of the first level, wherever it stands; `## ` doesn't match.
    const heading = text.split('\n').find((line) => line.startsWith('# '));
    // An empty heading falls back to the id, as a missing one does.
    const label = heading?.replace(/^#+\s*/, '').trim() || id;
    sections.push({ id, label, bytes: Buffer.byteLength(text) });
  }
  return sections;
}

/** The whole text, or none when there is no such file. */
export const readCraftSection = (craftDir: string, slug: string): Promise<string | undefined> =>
  unlessMissing(readFile(join(craftDir, `${slug}.md`), 'utf8'));
