import { mkdir, readFile, writeFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { readZip, type ZipEntry } from '@vantrel/platform/zip-reader';
import { resolveSafe, validateProjectPath } from '../../files/paths.ts';

const MEBIBYTE = 1024 * 1024;
const MAX_FILES = 5000;
const MAX_FILE_BYTES = 25 * MEBIBYTE;
const MAX_TOTAL_BYTES = 100 * MEBIBYTE;

export interface ImportedDesign {
  /** The page to open first. */
  entryFile: string;
  /** Project-relative paths in the archive's order. */
  files: string[];
}

interface UnpackedFile {
  path: string;
  body: Buffer;
}

/** Unpacks a design archive into a new folder. The whole archive is checked before the first write. */
export async function importClaudeDesignZip(
  archivePath: string,
  projectFolder: string,
): Promise<ImportedDesign> {
  const unpacked = await unpackFiles(readZip(await readFile(archivePath)));
  const files = unpacked.map(({ path }) => path);
  const entryFile = chooseEntryFile(files);
  await writeFiles(projectFolder, unpacked);
  return { entryFile, files };
}

async function unpackFiles(entries: readonly ZipEntry[]): Promise<UnpackedFile[]> {
  const files: UnpackedFile[] = [];
  let total = 0;
  for (const entry of entries) {
    if (entry.isDirectory) continue;
    if (files.length >= MAX_FILES) throw new Error('zip contains too many files');
    const path = sanitizeZipPath(entry.name);
    if (isLink(entry)) throw new Error(`links in a zip are not supported: ${path}`);
    if (AGENT_SETTINGS.test(path)) continue;
    const body = await entry.read(MAX_FILE_BYTES, path);
    total += body.length;
    if (total > MAX_TOTAL_BYTES) throw new Error('zip is too large');
    files.push({ path, body });
  }
  if (files.length === 0) throw new Error('zip contains no files');
  return files;
}

export function sanitizeZipPath(
  name: string,
  platform: NodeJS.Platform = process.platform,
): string {
  if (name.includes('\0')) throw new Error('invalid zip file name');
  if (/^([A-Za-z]:|\/)/.test(name)) throw new Error('absolute zip paths are not allowed');
  const path = validateProjectPath(name);
  // Windows refuses these, or, for a colon, puts the content where no listing shows it.
  return platform === 'win32' ? path.replace(/[<>:"|?*]/g, '_') : path;
}

/**
 * Left out: what is hidden is no part of a design, but agents take their settings from there, and
 * run the commands that these name as soon as they start.
 */
const AGENT_SETTINGS = /(?:^|\/)(?:\.|(?:opencode|kilo)\.jsonc?$)/i;

const isLink = ({ unixMode }: ZipEntry) => (unixMode & 0xf000) === 0xa000;

function chooseEntryFile(paths: readonly string[]): string {
  const pages = paths.filter((path) => /\.html?$/i.test(path));
  const entryFile =
    pages.findLast((path) => path.toLowerCase() === 'index.html') ??
    pages.find((path) => !path.includes('/')) ??
    pages[0];
  if (entryFile === undefined) throw new Error('zip does not contain an HTML file');
  return entryFile;
}

/** One after another: of a path that the archive names twice, the later file stays, and whole. */
async function writeFiles(folder: string, files: readonly UnpackedFile[]): Promise<void> {
  const created = new Set<string>();
  for (const { path, body } of files) {
    const target = resolveSafe(folder, path);
    const parent = dirname(target);
    if (!created.has(parent)) await mkdir(parent, { recursive: true });
    created.add(parent);
    await writeFile(target, body);
  }
}
