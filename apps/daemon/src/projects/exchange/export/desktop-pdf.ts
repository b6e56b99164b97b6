/*
 * Gathers what the desktop shell needs to print one project page as a PDF. The page is read from
 * the project, and its title, suggested file name and base address are derived from the request.
 * The printing itself is left to a function of the exporter type, which takes this input.
 */
import { posix } from 'node:path';
import type { ProjectMetadata } from '@vantrel/contracts/projects';
import { readProjectFile } from '../../files/operations.ts';
import { validateProjectPath } from '../../files/paths.ts';

/** The desktop shell refuses other members and empty texts. */
export interface DesktopPdfExportInput {
  /** Where the page's relative references load from. */
  baseHref: string;
  deck: boolean;
  defaultFilename: string;
  html: string;
  title: string;
}

/**
 * A cancelled dialog also counts as ok, so check for a path before using one.
 */
export type DesktopPdfExportResult =
  { ok: true; canceled: true } | { ok: true; path: string } | { ok: false; error: string };

/** Asks the user where to save, prints the page and writes the file. */
export type DesktopPdfExporter = (input: DesktopPdfExportInput) => Promise<DesktopPdfExportResult>;

export interface DesktopPdfExportRequest {
  daemonUrl: string;
  deck: boolean;
  fileName: string;
  projectId: string;
  projectsRoot: string;
  title?: string | undefined;
  metadata?: ProjectMetadata | null | undefined;
}

export async function buildDesktopPdfExportInput(
  request: DesktopPdfExportRequest,
): Promise<DesktopPdfExportInput> {
  const { daemonUrl, deck, fileName, projectId, projectsRoot, metadata } = request;
  const { buffer } = await readProjectFile(projectsRoot, projectId, fileName, metadata);
  const path = posix.parse(validateProjectPath(fileName));
  // Blank titles fall back to the file name without its extension, slides/intro.html giving
  // "intro", so the title is never empty.
  const title = request.title?.trim() || path.name || 'artifact';
  const raw = [
    daemonUrl.replace(/\/+$/, ''),
    'api',
    'projects',
    encodeURIComponent(projectId),
    'raw',
  ];
  // Folders are encoded one by one so that the slashes between them survive. A page at the
  // project's root has no folders, and its base then ends in /raw/. The final slash matters:
  // without it a browser would resolve references against the parent folder.
  const folders = path.dir.split('/').filter(Boolean).map(encodeURIComponent);
  return {
    baseHref: `${[...raw, ...folders].join('/')}/`,
    deck,
    defaultFilename: `${fileNameFrom(title)}.pdf`,
    html: buffer.toString('utf8'),
    title,
  };
}

/**
 * Each run of other characters becomes one hyphen, so "Q3 Größe!" gives Q3-Gr-e. A title without
 * any permitted character becomes "artifact".
 */
function fileNameFrom(title: string): string {
  const name = title.replace(/[^A-Za-z0-9_.-]+/g, '-').replace(/^-+|-+$/g, '');
  return name.slice(0, 60) || 'artifact';
}
