/*
 * Turns a file's name and bytes into titled sections of plain text. The kind comes from the name,
 * not from the content, and picks the parser. Office formats are first opened as an archive that
 * enforces the size limits, while a PDF goes straight to its converter. A refusal in either path
 * rejects the returned promise.
 */
import { posix } from 'node:path';
import { kindFor } from '../../files/mime.ts';
import { type PreviewSection, previewDocx, previewPptx } from './office.ts';
import { openOfficeArchive } from './office-archive.ts';
import { previewPdf } from './pdf.ts';
import { PreviewHttpError } from './preview-limits.ts';
import { previewXlsx } from './spreadsheet.ts';

export type DocumentPreview = { kind: string; title: string; sections: PreviewSection[] };

/** The plain text of a PDF or office document, for a user interface that can't render it. */
export async function buildDocumentPreview(file: {
  name: string;
  buffer: Uint8Array;
}): Promise<DocumentPreview> {
  const kind = kindFor(file.name);
  // The title is the last segment of the name: `a/Plan.docx` gives `Plan.docx`.
  return { kind, title: posix.basename(file.name), sections: await sectionsOf(kind, file.buffer) };
}

async function sectionsOf(kind: string, bytes: Uint8Array): Promise<PreviewSection[]> {
  switch (kind) {
    case 'pdf':
      return previewPdf(bytes);
    case 'document':
      return previewDocx(openOfficeArchive(bytes));
    case 'presentation':
      return previewPptx(openOfficeArchive(bytes));
    case 'spreadsheet':
      return previewXlsx(openOfficeArchive(bytes));
    default:
      throw new PreviewHttpError(415, 'unsupported preview type');
  }
}
