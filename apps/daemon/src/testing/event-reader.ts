/**
 * Fetches a server-sent event stream and yields its events as they arrive. Text is gathered until
 * a blank line completes a frame, whose fields are then read, with the data parsed as JSON.
 */
export interface SentEvent {
  id?: string;
  event: string;
  // biome-ignore lint/suspicious/noExplicitAny: tests read the payload of the event they wait for
  data: any;
}

export async function* readEvents(url: string, init: RequestInit = {}): AsyncGenerator<SentEvent> {
  const response = await fetch(url, init);
  if (!response.ok || !response.body) {
    throw new Error(`${url} answered ${response.status}: ${await response.text()}`);
  }
  let buffer = '';
  for await (const text of response.body.pipeThrough(new TextDecoderStream())) {
    buffer += text;
    const frames = buffer.split('\n\n');
    // The last piece may be an unfinished frame, so it waits for more text: of "a\n\nb", b stays.
    buffer = frames.pop() ?? '';
    for (const frame of frames) {
      if (!frame.startsWith(':')) yield parseFrame(frame);
    }
  }
}

function parseFrame(frame: string): SentEvent {
  const fields = new Map(
    frame.split('\n').map((line) => {
      const colon = line.indexOf(': ');
      return [line.slice(0, colon), line.slice(colon + 2)] as const;
    }),
  );
  const id = fields.get('id');
  return {
    ...(id === undefined ? {} : { id }),
    event: fields.get('event') ?? '',
    data: JSON.parse(fields.get('data') ?? 'null'),
  };
}
