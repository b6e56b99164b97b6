/*
 * Reads prompt templates from JSON files, one folder per surface, and turns them into checked and
 * trimmed `PromptTemplate` values. Listing and single reads share `readTemplateFile`, so the same
 * rules hold for both. Content that breaks a rule gives undefined, while an unreadable file or
 * broken JSON throws: the listing logs that and goes on, the single read answers undefined.
 * Nothing is cached, so an edited file counts from the next call.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord, recordOf, textOf } from '@vantrel/platform/records';
import { folderEntries } from '../folders/folder-entries.ts';

/**
 * These are also the folder names under the root, and their order is the order of the listing.
 */
export const SUPPORTED_SURFACES = ['image', 'video'] as const;
export type PromptTemplateSurface = (typeof SUPPORTED_SURFACES)[number];

export interface PromptTemplate {
  /**
   * Comes from the file's content and need not match its name, which is what `readPromptTemplate`
   * looks for.
   */
  id: string;
  surface: PromptTemplateSurface;
  title: string;
  summary: string;
  category: string;
  tags: string[];
  prompt: string;
  source: { repo: string; license: string; author?: string; url?: string };
  model?: string;
  aspect?: string;
  previewImageUrl?: string;
  previewVideoUrl?: string;
}

/**
 * Counted after trimming, so 19 letters between two spaces are refused.
 */
const MIN_PROMPT_LENGTH = 20;

export const isPromptTemplateSurface = (surface: string): surface is PromptTemplateSurface =>
  SUPPORTED_SURFACES.some((known) => known === surface);

/** True for ids that can stand in a file's name and nowhere else. */
const isSafeTemplateId = (id: string) => /^[A-Za-z0-9._-]{1,128}$/.test(id) && !/^\.+$/.test(id);

/** The templates that can be read, images first, by title; the others are left out with a warning. */
export async function listPromptTemplates(root: string): Promise<PromptTemplate[]> {
  const templates: PromptTemplate[] = [];
  for (const surface of SUPPORTED_SURFACES) {
    const folder = join(root, surface);
    const found: PromptTemplate[] = [];
    // A surface folder that cannot be read counts as empty, so the other one is still listed.
    for (const entry of await folderEntries(folder).catch(() => [])) {
      if (!entry.isFile() || !entry.name.endsWith('.json')) continue;
      const path = join(folder, entry.name);
      // Caught per file, so a broken one does not cost the rest of the folder.
      try {
        const template = await readTemplateFile(path, surface, entry.name);
        if (template) found.push(template);
      } catch (error) {
        console.warn(`prompt-templates: failed ${path}`, error);
      }
    }
    // Sorting within each surface, not over the whole list, keeps images ahead of videos.
    templates.push(...found.sort((one, other) => one.title.localeCompare(other.title)));
  }
  return templates;
}

export async function readPromptTemplate(
  root: string,
  surface: string,
  id: string,
): Promise<PromptTemplate | undefined> {
  // Both checks come before the path is built: the surface must be a known folder, and the id can
  // hold no slash and cannot be `..`.
  if (!isPromptTemplateSurface(surface) || !isSafeTemplateId(id)) return undefined;
  const file = `${id}.json`;
  return readTemplateFile(join(root, surface, file), surface, file).catch(() => undefined);
}

async function readTemplateFile(path: string, surface: PromptTemplateSurface, fileName: string) {
  return validateTemplate(JSON.parse(await readFile(path, 'utf8')), surface, fileName);
}

/**
 * Gives undefined for content it cannot accept. A value that is no object and a missing or blank
 * title pass silently; the other refusals are logged. Optional members of the wrong type are
 * dropped or get a default instead.
 */
export function validateTemplate(
  raw: unknown,
  expectedSurface: PromptTemplateSurface,
  fileName: string,
): PromptTemplate | undefined {
  const refuse = (reason: string) => {
    console.warn(`prompt-templates: ${fileName} ${reason}`);
    return undefined;
  };
  if (typeof raw !== 'object' || raw === null) return undefined;
  // A value that `isRecord` does not accept becomes `{}` and is refused for its missing id. `rest`
  // holds the members not named here, from which the optional texts are picked at the end.
  const { id, surface, title, prompt, source, summary, category, tags, ...rest } = isRecord(raw)
    ? raw
    : {};
  if (typeof id !== 'string' || !id) return refuse('missing id');
  // A file in the wrong folder is refused, so a template's surface agrees with the folder it was
  // found in.
  if (surface !== expectedSurface) {
    return refuse(`surface=${String(surface)} ≠ folder=${expectedSurface}`);
  }
  if (typeof title !== 'string' || !title.trim()) return undefined;
  if (typeof prompt !== 'string' || prompt.trim().length < MIN_PROMPT_LENGTH) {
    return refuse('prompt too short');
  }
  const { repo, license, ...credits } = recordOf(source);
  if (typeof repo !== 'string' || typeof license !== 'string') {
    return refuse('missing source.repo / license');
  }
  // Built member by member, so unknown members of the file do not get through.
  return {
    id,
    surface: expectedSurface,
    title: title.trim(),
    summary: textOf(summary)?.trim() ?? '',
    category: typeof category === 'string' ? category : 'General',
    tags: Array.isArray(tags) ? tags.filter((tag) => typeof tag === 'string') : [],
    prompt: prompt.trim(),
    source: { repo, license, ...textsOf(credits, ['author', 'url']) },
    ...textsOf(rest, ['model', 'aspect', 'previewImageUrl', 'previewVideoUrl']),
  };
}

/** The members that the record holds as texts. */
function textsOf<Key extends string>(
  record: Record<string, unknown>,
  keys: readonly Key[],
): Partial<Record<Key, string>> {
  const texts: Partial<Record<Key, string>> = {};
  for (const key of keys) {
    const value = record[key];
    // A key without a text is left off, not set to undefined: an `author` of 7 gives a source with
    // no `author` at all.
    if (typeof value === 'string') texts[key] = value;
  }
  return texts;
}
