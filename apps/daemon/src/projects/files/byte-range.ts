/** Both offsets are included. */
export type ByteRange = { start: number; end: number };

/** Null means that the whole file is to be served. */
export function parseByteRange(
  header: string | undefined,
  size: number,
): ByteRange | 'unsatisfiable' | null {
  if (!header?.startsWith('bytes=')) return null;
  const range = header.slice('bytes='.length).trim();
  const dash = range.indexOf('-');
  if (range.includes(',') || dash < 0) return null;
  const first = range.slice(0, dash);
  const last = range.slice(dash + 1);

  if (first === '') {
    // Counts from the end: -200 of 1000 bytes gives 800 to 999, and a length beyond the size
    // starts at 0. A length of zero is unsatisfiable.
    const length = wholeNumber(last);
    return length ? { start: Math.max(0, size - length), end: size - 1 } : 'unsatisfiable';
  }
  const start = wholeNumber(first);
  if (start === undefined) return null;
  if (start >= size) return 'unsatisfiable';
  if (last === '') return { start, end: size - 1 };
  const end = wholeNumber(last);
  if (end === undefined || end < start) return null;
  // An end past the file is cut back: 990-2000 of 1000 bytes gives 990 to 999.
  return { start, end: Math.min(end, size - 1) };
}

function wholeNumber(text: string): number | undefined {
  // Tested first because Number('') would be 0.
  return /^\d+$/.test(text) ? Number(text) : undefined;
}
