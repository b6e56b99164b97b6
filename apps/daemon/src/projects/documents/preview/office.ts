/*
 * Reads the text of word-processing documents and slide decks into titled sections. A document
 * becomes one section with a line for each paragraph that holds text; a deck becomes one section
 * per slide with a line for each text run. Both build their results with `section`, which puts a
 * notice where there would be no lines.
 */
import { numberedParts, type OfficeArchive } from './office-archive.ts';
import { elementsOf, extractTextRuns, tagPattern } from './xml-text.ts';

export type PreviewSection = { title: string; lines: string[] };

const NO_TEXT_LINE = 'No readable text found.';

/** A section says so when nothing was found for it. */
export function section(title: string, lines: string[], emptyLine = NO_TEXT_LINE): PreviewSection {
  return { title, lines: lines.length > 0 ? lines : [emptyLine] };
}

export async function previewDocx(archive: OfficeArchive): Promise<PreviewSection[]> {
  const xml = await archive.readPart('word/document.xml');
  return [section('Document', extractParagraphs(xml))];
}

const PARAGRAPH = tagPattern('w:p');

function extractParagraphs(xml: string): string[] {
  return Array.from(elementsOf(xml, PARAGRAPH), ({ content }) =>
    extractTextRuns(content).join(' ').replace(/\s+/g, ' ').trim(),
  ).filter(Boolean);
}

export async function previewPptx(archive: OfficeArchive): Promise<PreviewSection[]> {
  const slides = numberedParts(archive, /^ppt\/slides\/slide\d+\.xml$/i);
  const sections: PreviewSection[] = [];
  // Slides are read one at a time because each read takes from the archive's common budget.
  for (const slide of slides) {
    const lines = extractTextRuns(await archive.readPart(slide));
    sections.push(section(`Slide ${sections.length + 1}`, lines));
  }
  return sections.length > 0
    ? sections
    : [section('Presentation', [], 'No readable slides found.')];
}
