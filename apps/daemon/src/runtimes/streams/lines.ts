import type { AgentOutput } from '../types.ts';

/** A longer line is no message but a program gone wild; the platform's texts end at 512 Mi. */
const MAX_LINE_CHARS = 64 * 1024 * 1024;

/**
 * Cuts text into trimmed, non-empty lines; `flush` gives the last one, which has no line end. Lines
 * without measure are dropped.
 */
function createLineReader(onLine: (line: string) => void): AgentOutput {
  let pending = '';
  const take = () => {
    const line = pending.length > MAX_LINE_CHARS ? '' : pending.trim();
    pending = '';
    if (line) onLine(line);
  };
  return {
    feed(text) {
      let start = 0;
      for (let end = text.indexOf('\n'); end !== -1; end = text.indexOf('\n', start)) {
        pending += text.slice(start, end);
        start = end + 1;
        take();
      }
      if (pending.length <= MAX_LINE_CHARS) pending += text.slice(start);
    },
    flush: take,
  };
}

/** Reads one JSON value a line; a line that can't be read goes to `onOther`. */
export function createJsonLineReader(
  onValue: (value: unknown, line: string) => void,
  onOther: (line: string) => void,
): AgentOutput {
  return createLineReader((line) => {
    try {
      onValue(JSON.parse(line), line);
    } catch {
      onOther(line);
    }
  });
}
