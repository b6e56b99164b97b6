import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { createLimiter } from '@vantrel/platform/concurrency';
import { runCommand } from '@vantrel/platform/processes';
import { type PreviewSection, section } from './office.ts';
import { assertPreviewInputSize } from './preview-limits.ts';

const MAX_PDF_PREVIEW_CONCURRENCY = 2;
const CONVERSION = { timeoutMs: 5000, maxOutputBytes: 2 * 1024 * 1024 };
const UNAVAILABLE_LINE = 'Text preview is unavailable. Use Open or Download to inspect the PDF.';

const pdfPreviewQueue = createLimiter(MAX_PDF_PREVIEW_CONCURRENCY);

/** The text of a PDF in its layout, when the machine has `pdftotext`. */
export function previewPdf(bytes: Uint8Array): Promise<PreviewSection[]> {
  return pdfPreviewQueue(async () => {
    assertPreviewInputSize(bytes);
    const folder = await mkdtemp(join(tmpdir(), 'vx-preview-'));
    try {
      const input = join(folder, 'input.pdf');
      await writeFile(input, bytes, { flag: 'wx' });
      const result = await runCommand('pdftotext', ['-layout', input, '-'], CONVERSION);
      const isComplete = result.code === 0 && !result.timedOut && !result.overflowed;
      return [section('PDF', isComplete ? textLines(result.stdout) : [UNAVAILABLE_LINE])];
    } finally {
      // Nobody waits for it, and the system clears its temporary folder too.
      void rm(folder, { recursive: true, force: true }).catch(() => {});
    }
  });
}

/** Blanks in front carry the layout; a form feed only marks a new page. */
function textLines(text: string): string[] {
  return text
    .replaceAll('\f', '')
    .split('\n')
    .map((line) => line.trimEnd())
    .filter(Boolean);
}
