import { promisify } from 'node:util';
import { inflateRaw } from 'node:zlib';

export interface ZipEntry {
  /** As stored: not yet a safe path. */
  name: string;
  isDirectory: boolean;
  /** Declared unpacked size. */
  size: number;
  compressedSize: number;
  /** 0 when the archive has none; the file type is in the bits 0xF000. */
  unixMode: number;
  /**
   * Unpacks this entry. Output is cut off at the declared size, or at `maxBytes` when none is
   * declared, so a small archive cannot unpack into more than it says. `path` names the entry in
   * errors.
   */
  read(maxBytes: number, path?: string): Promise<Buffer>;
}

/** An entry holds more than it declares or than the caller takes. */
export class ZipEntrySizeError extends Error {}

interface DirectoryHeader {
  name: string;
  method: number;
  compressedSize: number;
  size: number;
  localOffset: number;
}

const EOCD_SIG = 0x06054b50;
const CENTRAL_SIG = 0x02014b50;
const LOCAL_SIG = 0x04034b50;
const EOCD_BYTES = 22;
const LONGEST_COMMENT = 0xffff;
const STORED = 0;
const DEFLATED = 8;

const inflate = promisify(inflateRaw);

/**
 * Lists an archive's entries after checking the whole directory; nothing is unpacked yet. Names
 * and totals are for the caller to check. ZIP64 and multi-part archives are not read.
 */
export function readZip(bytes: Uint8Array): ZipEntry[] {
  const archive = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength);
  const end = findEndRecord(archive);
  const count = archive.readUInt16LE(end + 10);
  const directorySize = archive.readUInt32LE(end + 12);
  let offset = archive.readUInt32LE(end + 16);
  if (offset + directorySize > archive.length) throw new Error('invalid zip central directory');

  const entries: ZipEntry[] = [];
  for (let index = 0; index < count; index++) {
    if (offset + 46 > archive.length || archive.readUInt32LE(offset) !== CENTRAL_SIG) {
      throw new Error('invalid zip central directory entry');
    }
    if (archive.readUInt16LE(offset + 8) & 1) {
      throw new Error('encrypted zip entries are not supported');
    }
    const method = archive.readUInt16LE(offset + 10);
    if (method !== STORED && method !== DEFLATED) {
      throw new Error(`unsupported zip compression method: ${method}`);
    }
    const nameEnd = offset + 46 + archive.readUInt16LE(offset + 28);
    if (nameEnd > archive.length) throw new Error('invalid zip central directory entry');
    const header: DirectoryHeader = {
      name: archive.toString('utf8', offset + 46, nameEnd),
      method,
      compressedSize: archive.readUInt32LE(offset + 20),
      size: archive.readUInt32LE(offset + 24),
      localOffset: archive.readUInt32LE(offset + 42),
    };
    entries.push({
      name: header.name,
      isDirectory: header.name.endsWith('/'),
      size: header.size,
      compressedSize: header.compressedSize,
      unixMode: archive.readUInt16LE(offset + 40),
      read: (maxBytes, path = header.name) => readEntry(archive, header, maxBytes, path),
    });
    offset = nameEnd + archive.readUInt16LE(offset + 30) + archive.readUInt16LE(offset + 32);
  }
  return entries;
}

function findEndRecord(archive: Buffer): number {
  const last = archive.length - EOCD_BYTES;
  for (let offset = last; offset >= Math.max(0, last - LONGEST_COMMENT); offset--) {
    if (archive.readUInt32LE(offset) === EOCD_SIG) return offset;
  }
  throw new Error('invalid zip: missing central directory');
}

async function readEntry(
  archive: Buffer,
  header: DirectoryHeader,
  maxBytes: number,
  path: string,
): Promise<Buffer> {
  if (header.size > maxBytes) throw new ZipEntrySizeError(`zip file too large: ${path}`);
  const packed = packedData(archive, header);
  const body =
    header.method === STORED || packed.length === 0
      ? packed
      : await inflateWithin(packed, header.size || maxBytes, path);
  if (body.length > maxBytes) throw new ZipEntrySizeError(`zip file too large: ${path}`);
  if (header.size > 0 && body.length !== header.size) {
    throw new ZipEntrySizeError(`zip entry size mismatch: ${path}`);
  }
  return body;
}

function packedData(archive: Buffer, { name, localOffset, compressedSize }: DirectoryHeader) {
  if (localOffset + 30 > archive.length || archive.readUInt32LE(localOffset) !== LOCAL_SIG) {
    throw new Error(`invalid zip local header: ${name}`);
  }
  const start =
    localOffset +
    30 +
    archive.readUInt16LE(localOffset + 26) +
    archive.readUInt16LE(localOffset + 28);
  if (start + compressedSize > archive.length) {
    throw new Error(`zip entry exceeds archive: ${name}`);
  }
  return archive.subarray(start, start + compressedSize);
}

async function inflateWithin(packed: Buffer, limit: number, path: string): Promise<Buffer> {
  try {
    return await inflate(packed, { maxOutputLength: Math.max(limit, 1) });
  } catch (error) {
    if (error instanceof RangeError) {
      throw new ZipEntrySizeError(`zip entry unpacks to more than ${limit} bytes: ${path}`);
    }
    throw error;
  }
}
