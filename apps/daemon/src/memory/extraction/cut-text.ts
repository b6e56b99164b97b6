/** The first `length` UTF-16 units of a text, without half a character at the end. */
export function startOf(text: string, length: number): string {
  return text.slice(0, length).replace(/[\uD800-\uDBFF]$/, '');
}

/** At most `max` units; a shortened text ends in an ellipsis. */
export function truncate(text: string, max: number): string {
  return text.length <= max ? text : `${startOf(text, max - 1).trim()}…`;
}
