import { buildBatchArchive } from './archives/batch-archive.ts';
import { buildProjectArchive } from './archives/project-archive.ts';
import { sanitizeArchiveFilename } from './export/archive-names.ts';
import { buildDesktopPdfExportInput } from './export/desktop-pdf.ts';

/** The part of the route context's group `exports` that is the same for every daemon. */
export const projectExports = {
  buildProjectArchive,
  buildBatchArchive,
  buildDesktopPdfExportInput,
  sanitizeArchiveFilename,
};
