/*
 * Turns a workbook into one section per sheet, with a line for each row that has values. Shared
 * strings are read first because cells refer to them by index. The workbook and its relationships
 * then give the sheets' names and parts, and numbered worksheet parts serve when that yields none.
 * A part that can't be read counts as empty, but too much text in total refuses the workbook.
 */
import { type PreviewSection, section } from './office.ts';
import { numberedParts, type OfficeArchive } from './office-archive.ts';
import { MAX_UNCOMPRESSED_PREVIEW_BYTES, tooLargeError } from './preview-limits.ts';
import { decodeXml, elementsOf, joinedText, parseAttrs, tagPattern, tagsOf } from './xml-text.ts';

/**
 * `tagPattern` wants a blank, `/` or `>` after the name, so `sheet` doesn't match `<sheets>` and
 * `c` doesn't match `<col>`.
 */
const SHARED_STRING = tagPattern('si');
const RELATIONSHIP = tagPattern('Relationship');
const SHEET = tagPattern('sheet');
const ROW = tagPattern('row');
const CELL = tagPattern('c');

type Sheet = { name: string; part: string };

export async function previewXlsx(archive: OfficeArchive): Promise<PreviewSection[]> {
  const strings = await readSharedStrings(archive);
  const named = await readWorkbook(archive);
  const sheets = named.length > 0 ? named : unnamedSheets(archive);
  const sections: PreviewSection[] = [];
  // Cells share strings: a small file can name a long one a million times.
  let budget = MAX_UNCOMPRESSED_PREVIEW_BYTES;
  for (const { name, part } of sheets) {
    const lines: string[] = [];
    for (const values of extractWorksheetRows(await readPartLeniently(archive, part), strings)) {
      // Counted in characters over all sheets, before the row is joined and kept. Fifty rows that
      // each name a string of 1 MiB characters use up the budget exactly, and the next one is
      // refused.
      budget -= values.reduce((sum, value) => sum + value.length, 0);
      if (budget < 0) throw tooLargeError();
      lines.push(values.join(' | '));
    }
    sections.push(section(name, lines, 'No readable cell values found.'));
  }
  return sections.length > 0 ? sections : [section('Spreadsheet', [], 'No readable sheets found.')];
}

/** One broken part of a workbook counts as empty; the others are still worth showing. */
function readPartLeniently(archive: OfficeArchive, part: string): Promise<string> {
  return archive.readPart(part).catch(() => '');
}

async function readSharedStrings(archive: OfficeArchive): Promise<string[]> {
  const xml = await readPartLeniently(archive, 'xl/sharedStrings.xml');
  return Array.from(elementsOf(xml, SHARED_STRING), ({ content }) => joinedText(content));
}

async function readWorkbook(archive: OfficeArchive): Promise<Sheet[]> {
  const workbook = await readPartLeniently(archive, 'xl/workbook.xml');
  const relationships = await readPartLeniently(archive, 'xl/_rels/workbook.xml.rels');
  const targets = new Map(
    tagsOf(relationships, RELATIONSHIP).map((tag) => [tag.get('Id'), tag.get('Target')]),
  );
  const sheets: Sheet[] = [];
  for (const tag of tagsOf(workbook, SHEET)) {
    const id = tag.get('r:id');
    const target = id && targets.get(id);
    // A sheet that leads to no part takes no number either: the fallback name counts the sheets
    // kept so far.
    if (!target) continue;
    const name = tag.get('name') || `Sheet ${sheets.length + 1}`;
    // Targets may start at the root or at `xl/`: `/xl/worksheets/one.xml` and `worksheets/one.xml`
    // both become `xl/worksheets/one.xml`, the form in which the part is looked up.
    sheets.push({ name, part: `xl/${target.replace(/^\/?xl\//, '')}` });
  }
  return sheets;
}

function unnamedSheets(archive: OfficeArchive): Sheet[] {
  return numberedParts(archive, /^xl\/worksheets\/sheet\d+\.xml$/i).map((part, index) => ({
    name: `Sheet ${index + 1}`,
    part,
  }));
}

/** The values of each row that has any; empty cells are left out. */
function* extractWorksheetRows(xml: string, strings: readonly string[]): Generator<string[]> {
  for (const row of elementsOf(xml, ROW)) {
    const values = Array.from(elementsOf(row.content, CELL), ({ attributes, content }) =>
      content === '' ? '' : cellValue(parseAttrs(attributes).get('t'), content, strings).trim(),
    ).filter(Boolean);
    if (values.length > 0) yield values;
  }
}

function cellValue(type: string | undefined, content: string, strings: readonly string[]): string {
  if (type === 'inlineStr') return joinedText(content);
  const value = firstValue(content);
  if (type !== 's') return decodeXml(value);
  // `Number('')` is 0, so without this check an empty value would show the first shared string. An
  // index past the end gives an empty value.
  return value.trim() === '' ? '' : (strings[Number(value)] ?? '');
}

/**
 * Looks for the bare tags, which passes over a formula in front: `<f>1+1</f><v>2</v>` gives `2`.
 * An unclosed `<v>` gives nothing.
 */
function firstValue(cell: string): string {
  const start = cell.indexOf('<v>');
  const end = start < 0 ? -1 : cell.indexOf('</v>', start);
  return end < 0 ? '' : cell.slice(start + '<v>'.length, end);
}
