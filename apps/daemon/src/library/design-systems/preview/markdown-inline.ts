/*
 * Turns the inline marks of one piece of Markdown text into HTML by a chain of replacements, each
 * working on the result of the one before.
 */
import { escapeHtml } from '@vantrel/platform/html';

/** Code, bold, emphasis and web links, in this order. */
export function inline(text: string): string {
  // Escaping has to come first: done later, it would also escape the tags that the other steps
  // insert. Bold goes before emphasis, which would otherwise meet the double stars.
  return escapeHtml(text)
    .replace(/`([^`]+)`/g, '<code>$1</code>')
    .replace(/\*\*([^*]+)\*\*/g, '<strong>$1</strong>')
    .replace(/(^|[^*])\*([^*\n]+)\*(?!\*)/g, '$1<em>$2</em>')
    .replace(/(^|[\s(])_([^_\n]+)_(?=[\s).,;:!?]|$)/g, '$1<em>$2</em>')
    .replace(
      /\[([^\]]{1,500})\]\((https?:\/\/[^)\s]{1,2000})\)/g,
      '<a href="$2" target="_blank" rel="noreferrer noopener">$1</a>',
    );
}
