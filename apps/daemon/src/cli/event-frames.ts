/**
 * Cuts a stream of bytes into events: decoded text gathers in a buffer, and each blank line
 * completes a frame.
 */
export interface EventFrame {
  event: string;
  data: unknown;
}

/** The server-sent events of a reply's body, as they arrive; frames without data are passed over. */
export async function* readEventFrames(
  body: AsyncIterable<Uint8Array>,
): AsyncGenerator<EventFrame> {
  const decoder = new TextDecoder();
  let buffer = '';
  for await (const bytes of body) {
    // In stream mode the decoder holds back a character whose bytes are split over two chunks.
    buffer += decoder.decode(bytes, { stream: true });
    const blocks = buffer.split('\n\n');
    // The last piece is unfinished: `data: 1\n\nda` yields one block and keeps `da`.
    buffer = blocks.pop() ?? '';
    for (const block of blocks) {
      const lines = block.split('\n');
      const data = fieldOf(lines, 'data: ');
      if (data === undefined) continue;
      yield { event: fieldOf(lines, 'event: ') ?? 'message', data: parsedOrText(data) };
    }
  }
}

const fieldOf = (lines: string[], prefix: string): string | undefined =>
  lines.find((line) => line.startsWith(prefix))?.slice(prefix.length);

function parsedOrText(data: string): unknown {
  try {
    return JSON.parse(data);
  } catch {
    return data;
  }
}
