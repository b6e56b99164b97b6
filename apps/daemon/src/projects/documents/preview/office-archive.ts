/*
 * Opens an office document held in memory as a ZIP and hands out its parts as text, within size
 * limits. Opening checks the size of the input and then the sizes its entries declare. Each read
 * draws on one budget for the whole archive, so the bytes actually unpacked count too. Reads have
 * to follow one another, because the budget shrinks only once a read is done.
 */
import { readZip, type ZipEntry, ZipEntrySizeError } from '@vantrel/platform/zip-reader';
import {
  assertPreviewInputSize,
  MAX_UNCOMPRESSED_PREVIEW_BYTES,
  MAX_XML_ENTRY_BYTES,
  PreviewHttpError,
  tooLargeError,
} from './preview-limits.ts';

/** An office document opened for one preview, with a limit on what may be unpacked of it. */
export type OfficeArchive = {
  partNames: string[];
  readPart: (name: string) => Promise<string>;
};

export function openOfficeArchive(bytes: Uint8Array): OfficeArchive {
  assertPreviewInputSize(bytes);
  const entries = readZip(bytes);
  assertZipPreviewSize(entries);
  // Of several entries with the same name the last one counts, and `partNames` lists the name
  // once.
  const byName = new Map(entries.map((entry) => [entry.name, entry]));
  let budget = MAX_UNCOMPRESSED_PREVIEW_BYTES;

  const readPart = async (name: string): Promise<string> => {
    const entry = byName.get(name);
    if (!entry) throw new Error(`missing ${name}`);
    // The smaller limit also decides the message. With 3 MiB of budget left, a part of 4 MiB makes
    // the document too large; with 20 MiB left, a part of 6 MiB is a section too large.
    const limit = Math.min(budget, MAX_XML_ENTRY_BYTES);
    const body = await entry.read(limit).catch((error: unknown) => {
      if (!(error instanceof ZipEntrySizeError)) throw error;
      throw limit < MAX_XML_ENTRY_BYTES
        ? tooLargeError()
        : new PreviewHttpError(413, 'document section too large to preview');
    });
    budget -= body.byteLength;
    return assertSafeXml(body.toString('utf8'));
  };
  return { partNames: [...byName.keys()], readPart };
}

function assertZipPreviewSize(entries: readonly ZipEntry[]): void {
  const declared = entries.reduce((sum, entry) => sum + entry.size, 0);
  if (declared > MAX_UNCOMPRESSED_PREVIEW_BYTES) throw tooLargeError();
}

function assertSafeXml(xml: string): string {
  if (/<!(DOCTYPE|ENTITY)\b/i.test(xml)) {
    throw new PreviewHttpError(415, 'unsupported XML entities');
  }
  return xml;
}

/** The parts with such a name, in the order of their numbers: slide2.xml before slide10.xml. */
export function numberedParts({ partNames }: OfficeArchive, name: RegExp): string[] {
  return partNames.filter((part) => name.test(part)).sort(numericPathSort);
}

/**
 * Equal numbers fall back to the name, so `slide02.xml` comes before `slide2.xml` whatever their
 * order in the archive.
 */
function numericPathSort(a: string, b: string): number {
  return numberOf(a) - numberOf(b) || (a < b ? -1 : 1);
}

function numberOf(path: string): number {
  return Number(/(\d+)\.xml$/i.exec(path)?.[1] ?? 0);
}
