/*
 * Reads the two community catalogues and turns their entries into `PetTask` values, one shape that
 * the sync can download and write whatever the source. Both listers fetch through `readList`,
 * which throws on a failed answer, so a list that breaks off on a later page yields no tasks at
 * all. Entries without a usable folder name are left out.
 */
import { type FetchedResponse, fetchWithin } from '@vantrel/platform/fetch-within';
import { nodeHttp } from '@vantrel/platform/node-http';
import { recordOf, recordsOf, textOf } from '@vantrel/platform/records';

const LIST_LIMITS = { timeoutMs: 30_000, maxBytes: 16 * 1024 * 1024 };
const PAGE_SIZE = 24;

/** One pet to fetch. */
export interface PetTask {
  source: 'petshare' | 'hatchery';
  /** The pet's folder in the user's pet folder. */
  folder: string;
  /** The content of its `pet.json`. */
  manifest: Record<string, unknown>;
  spritesheetUrl: string;
  /**
   * Taken from an address or path by `extOf`, not from the image's bytes, so it is `webp`, `png`
   * or `gif`.
   */
  spritesheetExt: string;
}

/** The catalogue that comes in pages; `base` is its address. */
export async function listPetSharePets(base: string, limit = Infinity): Promise<PetTask[]> {
  const tasks: PetTask[] = [];
  // Starting `totalPages` at 1 gets the first page asked for; each answer then replaces it. With 2
  // pages the loop reads 1 and 2 and ends at 3.
  for (let page = 1, totalPages = 1; page <= totalPages; page++) {
    const address = `${base}/api/pets?page=${page}&pageSize=${PAGE_SIZE}`;
    const list = await readList(address, `petshare list page ${page}`);
    for (const pet of list.pets) {
      const folder = sanitizeFolder(pet['id']);
      if (!folder) continue;
      tasks.push(petShareTask(base, folder, pet));
      // Tested after the push, so skipped entries do not use up the limit and no further page is
      // fetched once it is reached.
      if (tasks.length >= limit) return tasks;
    }
    totalPages = list.totalPages;
  }
  return tasks;
}

function petShareTask(base: string, folder: string, pet: Record<string, unknown>): PetTask {
  const sheet = textOf(pet['spritesheetUrl']) ?? '';
  // A path such as `/cat.png` gets the base in front, which must therefore come without a trailing
  // slash.
  const spritesheetUrl = sheet.startsWith('http') ? sheet : `${base}${sheet}`;
  // A declared path outranks the address: `sheet.gif` gives `gif` even if the address ends in
  // `.png`.
  const spritesheetExt = extOf(textOf(pet['spritesheetPath']) ?? spritesheetUrl);
  // `?? undefined` turns null into a member that JSON leaves out. `spritesheetPath` is the name
  // the sync saves the sheet under, not the catalogue's own path.
  const manifest = {
    id: pet['id'],
    displayName: pet['displayName'] ?? undefined,
    description: pet['description'] ?? '',
    spritesheetPath: `spritesheet.${spritesheetExt}`,
    author: pet['ownerName'] ?? undefined,
    tags: pet['tags'] ?? [],
    source: 'codex-pet-share',
    sourceUrl: `${base}/#/pets/${encodeURIComponent(String(pet['id']))}`,
  };
  return { source: 'petshare', folder, manifest, spritesheetUrl, spritesheetExt };
}

/** The catalogue that is one flat list, found at `address`. */
export async function listHatcheryPets(address: string, limit = Infinity): Promise<PetTask[]> {
  const tasks: PetTask[] = [];
  for (const pet of (await readList(address, 'hatchery list')).pets) {
    const id = pet['petManifestId'] ?? pet['id'];
    const folder = sanitizeFolder(id);
    const spritesheetUrl = textOf(pet['spritesheetUrl']);
    // The address is used as it stands, with no base put in front as in `petShareTask`, so an
    // entry without one is dropped.
    if (!folder || !spritesheetUrl) continue;
    const spritesheetExt = extOf(spritesheetUrl);
    const manifest = {
      id,
      displayName: pet['displayName'] ?? undefined,
      description: pet['description'] ?? '',
      spritesheetPath: `spritesheet.${spritesheetExt}`,
      author: pet['authorLabel'] ?? undefined,
      authorXUrl: pet['authorXUrl'] ?? undefined,
      source: 'hatchery',
      sourceUrl: pet['galleryUrl'] ?? undefined,
    };
    tasks.push({ source: 'hatchery', folder, manifest, spritesheetUrl, spritesheetExt });
    if (tasks.length >= limit) break;
  }
  return tasks;
}

async function readList(address: string, what: string) {
  const response = await fetchWithin(address, {}, LIST_LIMITS);
  if (!response.ok) throw new Error(`${what} failed: ${statusOf(response)}`);
  // Without a numeric `totalPages` the count is 1, and a paged catalogue ends after its first
  // page.
  const { pets, totalPages } = recordOf(response.json());
  return {
    pets: recordsOf(pets),
    totalPages: typeof totalPages === 'number' ? totalPages : 1,
  };
}

/**
 * A code without a standard text leaves just the number after the trim: "404 Not Found", but
 * "599".
 */
export const statusOf = ({ status }: FetchedResponse): string =>
  `${status} ${nodeHttp().STATUS_CODES[status] ?? ''}`.trim();

/** The folder name for a catalogue's id; empty when nothing usable is left. */
export function sanitizeFolder(id: unknown): string {
  // Lowercasing comes before the filter, which would turn capitals into dashes. With slashes
  // replaced and dots trimmed from the ends, the result is a single name and cannot be `..`.
  return String(id ?? '')
    .toLowerCase()
    .replace(/[^a-z0-9._-]+/g, '-')
    .replace(/-+/g, '-')
    .replace(/^[._-]+|[._-]+$/g, '')
    .slice(0, 80);
}

/** The image format that an address names; "webp" when it names none of the three. */
export function extOf(address: string): string {
  // Without a dot in the last part, `/a.b/sheet` gives the ending `b/sheet`, which falls through
  // to `webp`.
  const ending = /\.([^.]*)$/.exec(address.replace(/\?.*$/s, ''))?.[1]?.toLowerCase();
  return ending === 'png' || ending === 'gif' ? ending : 'webp';
}
