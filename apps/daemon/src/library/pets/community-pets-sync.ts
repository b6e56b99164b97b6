/*
 * Downloads pets from the community catalogues into the user's pet folder. The selected catalogues
 * are listed one after the other into a map of tasks keyed by folder; the tasks are then worked
 * off side by side and add to one shared report. A catalogue or pet that fails is noted there and
 * does not stop the rest, whereas failing to create the pet folder rejects the call.
 */
import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { runWithConcurrency } from '@vantrel/platform/concurrency';
import { failureMessage } from '@vantrel/platform/failure-text';
import { fetchWithin } from '@vantrel/platform/fetch-within';
import { exists, writeFileAtomically, writeJsonAtomically } from '@vantrel/platform/files';
import { resolveCodexPetsRoot } from './codex-pets.ts';
import { listHatcheryPets, listPetSharePets, type PetTask, statusOf } from './pet-catalogues.ts';

const SHEET_LIMITS = { timeoutMs: 60_000, maxBytes: 32 * 1024 * 1024 };
/**
 * Limits the lines that failing pets add; `failed` still counts them. Catalogue errors skip this
 * check but take up room in the same list.
 */
const MAX_ERRORS = 10;

export interface PetSyncOptions {
  /** "all", "petshare" or "hatchery"; anything else selects no catalogue. */
  source?: string;
  /** Fetches pets again that are already there. */
  force?: boolean;
  /** The most pets taken from each catalogue. */
  limit?: number;
  concurrency?: number;
}

export interface PetSyncReport {
  wrote: number;
  skipped: number;
  failed: number;
  /**
   * Distinct folders after merging, so a pet found in both catalogues counts once.
   */
  total: number;
  rootDir: string;
  errors: string[];
}

/**
 * The order decides who keeps a folder name that both catalogues use: the earlier one.
 */
const CATALOGUES = [
  { source: 'petshare', setting: 'VX_PETSHARE_URL', list: listPetSharePets },
  { source: 'hatchery', setting: 'VX_HATCHERY_URL', list: listHatcheryPets },
] as const;

/** Fills the user's pet folder from the community catalogues. */
export async function syncCommunityPets(
  { source = 'all', force = false, limit, concurrency }: PetSyncOptions = {},
  env: NodeJS.ProcessEnv = process.env,
): Promise<PetSyncReport> {
  const rootDir = resolveCodexPetsRoot(env);
  const report: PetSyncReport = { wrote: 0, skipped: 0, failed: 0, total: 0, rootDir, errors: [] };
  await mkdir(rootDir, { recursive: true });

  const tasks = new Map<string, PetTask>();
  for (const catalogue of CATALOGUES) {
    if (source !== 'all' && source !== catalogue.source) continue;
    try {
      // Trailing slashes must go because `listPetSharePets` appends `/api/pets` to the address. A
      // blank setting ends up empty and is reported as not set.
      const address = env[catalogue.setting]?.trim().replace(/\/+$/, '');
      if (!address) throw new Error(`${catalogue.source}: set ${catalogue.setting} to use it`);
      for (const task of await catalogue.list(address, countOr(limit, Infinity))) {
        // Two tasks for one folder could write the same files at the same time.
        if (!tasks.has(task.folder)) tasks.set(task.folder, task);
      }
    } catch (error) {
      report.errors.push(failureMessage(error));
    }
  }

  report.total = tasks.size;
  await runWithConcurrency([...tasks.values()], countOr(concurrency, 6), async (task) => {
    try {
      // `writePet` returns the name of the counter to raise. The counter is read only after the
      // `await`, so tasks that finish in between are not lost.
      report[await writePet(task, rootDir, force)]++;
    } catch (error) {
      report.failed++;
      if (report.errors.length < MAX_ERRORS) {
        report.errors.push(`${task.folder}: ${failureMessage(error)}`);
      }
    }
  });
  return report;
}

/**
 * Zero, NaN and infinity give the fallback and anything else below 1 is raised to 1: a limit of 0
 * means no limit, -3 means one pet.
 */
const countOr = (value: number | undefined, fallback: number): number =>
  value && Number.isFinite(value) ? Math.max(1, value) : fallback;

async function writePet(
  { folder, manifest, spritesheetUrl, spritesheetExt }: PetTask,
  root: string,
  force: boolean,
): Promise<'wrote' | 'skipped'> {
  const dir = join(root, folder);
  const sheetFile = join(dir, `spritesheet.${spritesheetExt}`);
  const manifestFile = join(dir, 'pet.json');
  if (!force && (await exists(sheetFile)) && (await exists(manifestFile))) return 'skipped';
  await mkdir(dir, { recursive: true });
  const sheet = await downloadBinary(spritesheetUrl);
  // Both checks come before the first write, so a bad download leaves files from an earlier run as
  // they were.
  if (sheet.length < 16) {
    throw new Error(`${folder}: spritesheet too small (${sheet.length} bytes)`);
  }
  if (!isSpritesheet(sheet)) throw new Error(`${folder}: spritesheet is not webp/png/gif`);
  // The sheet goes before the manifest: a first run cut short between them leaves no `pet.json`,
  // and the next run fetches the pet again instead of skipping it.
  await writeFileAtomically(sheetFile, sheet);
  await writeJsonAtomically(manifestFile, manifest);
  return 'wrote';
}

async function downloadBinary(address: string): Promise<Uint8Array> {
  const response = await fetchWithin(address, {}, SHEET_LIMITS);
  if (!response.ok) throw new Error(`download ${address} failed: ${statusOf(response)}`);
  return response.bytes();
}

/** Goes by the first bytes: WebP, PNG or GIF. */
function isSpritesheet(bytes: Uint8Array): boolean {
  // Twelve bytes are what WebP needs: `RIFF`, a four-byte length, then `WEBP`. `latin1` gives one
  // character per byte, and the `s` flag lets `.` match a length byte that happens to be a line
  // feed.
  const start = Buffer.from(bytes.subarray(0, 12)).toString('latin1');
  return /^(?:RIFF.{4}WEBP|\x89PNG\r\n\x1a\n|GIF8[79]a)/s.test(start);
}
