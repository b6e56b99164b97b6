import type { AgentOutput } from '../types.ts';

/** Cuts text into trimmed, non-empty lines; `flush` gives the last one, which has no line end. */
export function createLineReader(onLine: (line: string) => void): AgentOutput {
  let pending = '';
  const take = () => {
    const line = pending.trim();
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
      pending += text.slice(start);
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
