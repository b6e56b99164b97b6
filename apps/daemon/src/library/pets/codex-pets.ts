import { readFile, stat } from 'node:fs/promises';
import { homedir } from 'node:os';
import { basename, join, resolve } from 'node:path';
import { isInside } from '@vantrel/platform/files';
import { recordOf, textOf } from '@vantrel/platform/records';
import { folderEntries } from '../folders/folder-entries.ts';

export const SPRITESHEET_NAMES = ['spritesheet.webp', 'spritesheet.png', 'spritesheet.gif'];

export interface CodexPet {
  id: string;
  displayName: string;
  description: string;
  spritesheetUrl: string;
  spritesheetExt: string;
  /** When the spritesheet was written, in milliseconds since the epoch. */
  hatchedAt: number;
  bundled: boolean;
}

export interface Spritesheet {
  absPath: string;
  ext: string;
}

/** The user's pets live in the Codex home folder, whether or not it exists yet. */
export function resolveCodexPetsRoot(
  env: NodeJS.ProcessEnv = process.env,
  home: string = homedir(),
): string {
  return resolve(env['CODEX_HOME']?.trim() || join(home, '.codex'), 'pets');
}

export interface PetListingOptions {
  /** Goes in front of every spritesheet's path. */
  baseUrl?: string;
  bundledRoot?: string;
}

/** The user's pets and the built-in ones, newest first; the user's hide built-in ones of their id. */
export async function listCodexPets(
  { baseUrl = '', bundledRoot }: PetListingOptions = {},
  rootDir: string = resolveCodexPetsRoot(),
): Promise<{ pets: CodexPet[]; rootDir: string }> {
  const bundledIds = await readBundledIds(bundledRoot);
  const pets = new Map<string, CodexPet>();
  for (const root of bundledRoot ? [rootDir, bundledRoot] : [rootDir]) {
    for (const name of await petFolders(root)) {
      const id = sanitizeId(name);
      if (!id || pets.has(id)) continue;
      const pet = await readPet(join(root, name));
      if (!pet) continue;
      pets.set(id, {
        id,
        displayName: pet.displayName || prettyName(name),
        description: pet.description,
        spritesheetUrl: `${baseUrl}/api/codex-pets/${encodeURIComponent(id)}/spritesheet`,
        spritesheetExt: pet.sheet.ext,
        hatchedAt: await modifiedAt(pet.sheet.absPath),
        bundled: root === bundledRoot || bundledIds.has(id),
      });
    }
  }
  return { pets: [...pets.values()].sort((a, b) => b.hatchedAt - a.hatchedAt), rootDir };
}

/** The spritesheet of a requested pet: the user's own, else the built-in one. */
export async function readCodexPetSpritesheet(
  requestedId: string,
  { bundledRoot }: { bundledRoot?: string } = {},
  rootDir: string = resolveCodexPetsRoot(),
): Promise<Spritesheet | undefined> {
  const id = sanitizeId(requestedId);
  if (!id) return undefined;
  const own = await readPet(join(rootDir, id));
  const found = own ?? (bundledRoot ? await readPet(join(bundledRoot, id)) : undefined);
  return found?.sheet;
}

async function readBundledIds(root: string | undefined): Promise<Set<string>> {
  const names = root ? await petFolders(root) : [];
  return new Set(names.map(sanitizeId).filter((id) => id !== ''));
}

/** Links to folders are not followed. */
async function petFolders(root: string): Promise<string[]> {
  const entries = await folderEntries(root).catch(() => []);
  return entries.filter((entry) => entry.isDirectory()).map((entry) => entry.name);
}

async function readPet(dir: string) {
  const description = await readDescription(dir);
  const sheet = await pickSpritesheet(dir, description);
  if (!sheet) return undefined;
  const text = (key: string) => textOf(description[key])?.trim() ?? '';
  return { sheet, displayName: text('displayName'), description: text('description') };
}

/** A pet does without its `pet.json`. */
async function readDescription(dir: string): Promise<Record<string, unknown>> {
  try {
    const value: unknown = JSON.parse(await readFile(join(dir, 'pet.json'), 'utf8'));
    return recordOf(value);
  } catch {
    return {};
  }
}

async function pickSpritesheet(
  dir: string,
  description: Record<string, unknown>,
): Promise<Spritesheet | undefined> {
  const named = textOf(description['spritesheetPath'])?.trim();
  const declared = named ? resolve(dir, named) : undefined;
  const usual = SPRITESHEET_NAMES.map((name) => resolve(dir, name));
  const candidates = declared && isInside(dir, declared) ? [declared, ...usual] : usual;
  for (const absPath of candidates) {
    const found = await stat(absPath).catch(() => undefined);
    if (found?.isFile()) return { absPath, ext: extensionOf(basename(absPath)) };
  }
  return undefined;
}

const extensionOf = (name: string): string => /\.([^.]+)$/.exec(name)?.[1]?.toLowerCase() ?? 'png';

async function modifiedAt(path: string): Promise<number> {
  const found = await stat(path).catch(() => undefined);
  return Math.trunc(found?.mtimeMs ?? 0);
}

/** The id of a folder name or of a request; empty when nothing usable is left. */
export function sanitizeId(name: string): string {
  return name
    .replace(/[^A-Za-z0-9._-]/g, '')
    .replace(/\.+/g, '.')
    .replace(/^[._-]+|[._-]+$/g, '')
    .slice(0, 80);
}

/** "fuzzy_red-panda" as "Fuzzy Red Panda". */
export function prettyName(name: string): string {
  return name.replace(/[-_]+/g, ' ').replace(/\b\w/g, (letter) => letter.toUpperCase());
}
