/*
 * Recognises Markdown tables and renders them as HTML. Callers test a line and its successor with
 * the two checks first, then pass both to `renderTable` with the rows below; header, separator and
 * rows are split into cells by the same function, so their columns line up.
 */
import { inline } from './markdown-inline.ts';

/** At least two cells. */
export function looksLikeTableHeader(line: string): boolean {
  return rowText(line).includes('|');
}

export function isTableSeparator(line: string): boolean {
  // The bar is asked for because a plain "---" would pass the cell test, though it is a rule.
  return line.includes('|') && splitTableRow(line).every((cell) => /^:?-+:?$/.test(cell));
}

export function splitTableRow(line: string): string[] {
  return rowText(line)
    .split('|')
    .map((cell) => cell.trim());
}

/** The row without the bars at its ends. */
const rowText = (line: string): string => line.trim().replace(/^\|/, '').replace(/\|$/, '');

type Alignment = 'center' | 'right' | undefined;

/**
 * ":-:" gives center and "--:" right. ":--" and "---" give no attribute, which leaves the cell to
 * the style sheet.
 */
function alignmentOf(separatorCell = ''): Alignment {
  if (!separatorCell.endsWith(':')) return undefined;
  return separatorCell.startsWith(':') ? 'center' : 'right';
}

export function renderTable(header: string, separator: string, rows: readonly string[]): string {
  const titles = splitTableRow(header);
  const separators = splitTableRow(separator);
  // Counted by the header's columns: a separator that is too short leaves the rest unaligned, and
  // surplus cells of a row are still shown, without alignment.
  const alignments = titles.map((_, column) => alignmentOf(separators[column]));
  const rowOf = (tag: 'th' | 'td', cells: readonly string[]): string => {
    const html = cells.map((cell, column) => {
      const alignment = alignments[column];
      return `<${tag}${alignment ? ` align="${alignment}"` : ''}>${inline(cell)}</${tag}>`;
    });
    return `<tr>${html.join('')}</tr>`;
  };
  return [
    '<div class="table-wrap"><table>',
    `<thead>${rowOf('th', titles)}</thead>`,
    `<tbody>${rows.map((row) => rowOf('td', splitTableRow(row))).join('')}</tbody>`,
    '</table></div>',
  ].join('');
}
