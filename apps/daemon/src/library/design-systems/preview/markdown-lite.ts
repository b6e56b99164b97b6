/*
 * Renders Markdown to HTML in one pass over the lines. The loop decides what needs more than one
 * line, namely code fences and tables, and hands other lines one by one to a `Blocks` object,
 * which collects the output and remembers which list, quote or code block is open. `finish` has to
 * come last, as it closes what the text left open.
 */
import { escapeHtml } from '@vantrel/platform/html';
import { inline } from './markdown-inline.ts';
import { isTableSeparator, looksLikeTableHeader, renderTable } from './markdown-table.ts';

/** Enough Markdown to read a `DESIGN.md` by; markup in the text is shown, not used. */
export function renderMarkdownLite(markdown: string): string {
  const lines = markdown.split(/\r?\n/);
  const page = new Blocks();
  for (let at = 0; at < lines.length; at++) {
    const line = (lines[at] ?? '').trimEnd();
    const next = lines[at + 1];
    // Tested before `inCode`, since the same mark opens and closes a block. Whatever follows the
    // backticks on that line is dropped.
    if (line.startsWith('```')) {
      page.toggleCode();
    } else if (page.inCode) {
      // Takes the line as it was, not `line`, so that spaces at the end of code are kept.
      page.emit(escapeHtml(lines[at]));
    } else if (line === '') {
      page.closeBlocks();
    } else if (next !== undefined && looksLikeTableHeader(line) && isTableSeparator(next)) {
      const rows = tableRows(lines.slice(at + 2));
      page.closeBlocks();
      page.emit(renderTable(line, next, rows));
      // Skips the separator and the rows; the loop's own step takes the header. With the header at
      // 4 and two rows, `at` becomes 7 and the loop goes on at 8.
      at += 1 + rows.length;
    } else {
      page.addLine(line);
    }
  }
  return page.finish();
}

/**
 * The table ends at the first line without a bar, a blank one included, or with the text.
 */
function tableRows(lines: string[]): string[] {
  const end = lines.findIndex((line) => !line.includes('|'));
  return lines.slice(0, end < 0 ? undefined : end).map((line) => line.trimEnd());
}

/** The emitted lines and the blocks that are still open. */
class Blocks {
  inCode = false;
  readonly #out: string[] = [];
  #list: 'ul' | 'ol' | undefined;
  #inQuote = false;

  emit(html: string): void {
    this.#out.push(html);
  }

  toggleCode(): void {
    this.closeBlocks();
    this.emit(this.inCode ? '</code></pre>' : '<pre><code>');
    this.inCode = !this.inCode;
  }

  closeBlocks(): void {
    this.#openList(undefined);
    this.#closeQuote();
  }

  /**
   * A list and a quote are never open together: each branch closes the other kind, or both, before
   * it emits. Five or more hashes make no heading here and end up as a paragraph.
   */
  addLine(line: string): void {
    const [, marks, heading] = /^(#{1,4})\s+(.+)$/.exec(line) ?? [];
    const quoted = /^>\s?(.*)$/.exec(line)?.[1];
    if (marks && heading) {
      this.closeBlocks();
      this.emit(`<h${marks.length}>${inline(heading)}</h${marks.length}>`);
    } else if (/^([-*_])\1{2,}\s*$/.test(line)) {
      this.closeBlocks();
      this.emit('<hr />');
    } else if (quoted !== undefined) {
      // A bare ">" gives an empty string, which still counts as quoted; hence the test against
      // undefined above.
      this.#openList(undefined);
      if (!this.#inQuote) this.emit('<blockquote>');
      this.#inQuote = true;
      this.emit(`<p>${inline(quoted)}</p>`);
    } else {
      this.#closeQuote();
      this.#addItemOrParagraph(line);
    }
  }

  finish(): string {
    this.closeBlocks();
    // A fence that is never closed would otherwise take in the rest of the page.
    if (this.inCode) this.emit('</code></pre>');
    return this.#out.join('\n');
  }

  #addItemOrParagraph(line: string): void {
    const bullet = /^[-*]\s+(.+)$/.exec(line)?.[1];
    const item = bullet ?? /^\d+\.\s+(.+)$/.exec(line)?.[1];
    if (item === undefined) {
      this.#openList(undefined);
      this.emit(`<p>${inline(line)}</p>`);
    } else {
      this.#openList(bullet === undefined ? 'ol' : 'ul');
      this.emit(`<li>${inline(item)}</li>`);
    }
  }

  /**
   * Does nothing when the wanted kind is already open, so neighbouring items share one list. Going
   * from "- a" to "1. b" emits "</ul>" and then "<ol>"; undefined just closes.
   */
  #openList(kind: 'ul' | 'ol' | undefined): void {
    if (this.#list === kind) return;
    if (this.#list) this.emit(`</${this.#list}>`);
    if (kind) this.emit(`<${kind}>`);
    this.#list = kind;
  }

  #closeQuote(): void {
    if (this.#inQuote) this.emit('</blockquote>');
    this.#inQuote = false;
  }
}
