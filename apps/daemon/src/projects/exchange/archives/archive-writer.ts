import { open } from 'node:fs/promises';
import { buffer } from 'node:stream/consumers';
import { finished } from 'node:stream/promises';
import { unlessMissing } from '@vantrel/platform/files';

/** Larger files go in piece by piece: their checksum alone would hold up the daemon. */
const LARGEST_WHOLE_FILE = 8 * 1024 * 1024;
/** The earliest date that ZIP can hold. */
const UNDATED = new Date(1980, 0, 1);

export type ArchiveWriter = {
  /** False, with nothing added, when the file has vanished. */
  addFile: (path: string, name: string, mtime: number) => Promise<boolean>;
  addText: (name: string, text: string) => void;
  finish: () => Promise<Buffer>;
};

export async function createArchive(): Promise<ArchiveWriter> {
  const { ZipFile } = await import('yazl');
  const zip = new ZipFile();
  const bytes = buffer(zip.outputStream);
  return {
    addFile: async (path, name, mtime) => {
      const file = await unlessMissing(open(path));
      if (!file) return false;
      const options = { mtime: new Date(mtime), compressionLevel: 6 };
      try {
        if ((await file.stat()).size <= LARGEST_WHOLE_FILE) {
          zip.addBuffer(await file.readFile(), name, options);
        } else {
          const content = file.createReadStream({ autoClose: false });
          zip.addReadStream(content, name, options);
          await finished(content);
        }
      } finally {
        await file.close();
      }
      return true;
    },
    addText: (name, text) =>
      zip.addBuffer(Buffer.from(text), name, {
        mtime: UNDATED,
        forceDosTimestamp: true,
        compressionLevel: 6,
      }),
    finish: () => {
      zip.end();
      return bytes;
    },
  };
}
