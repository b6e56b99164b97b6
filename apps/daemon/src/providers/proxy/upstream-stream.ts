import { parseJson } from '@vantrel/platform/records';

/** One frame of a server-sent event stream. */
export interface SseFrame {
  event: string;
  payload: string;
  /** The payload's JSON; none when it is empty, "[DONE]" or no JSON. */
  data?: unknown;
}

type Body = AsyncIterable<Uint8Array> | null;

/** No honest frame comes near; one that never ends would take all memory. */
const MAX_FRAME_CHARS = 16 * 1024 * 1024;

function refuseEndless(chars: number): void {
  if (chars > MAX_FRAME_CHARS) throw new Error('the provider sent a frame without an end');
}

/** Leaving the loop early ends the transfer. */
export async function* streamUpstreamSse(body: Body): AsyncGenerator<SseFrame> {
  let frame: string[] = [];
  let chars = 0;
  for await (const line of linesOf(body)) {
    if (line !== '') {
      frame.push(line);
      chars += line.length + 1;
      refuseEndless(chars);
    } else if (frame.length > 0) {
      yield collectSseFrame(frame);
      frame = [];
      chars = 0;
    }
  }
  if (frame.length > 0) yield collectSseFrame(frame);
}

/** Gives each line's JSON; a line that is none is skipped. */
export async function* streamUpstreamNdjson(body: Body): AsyncGenerator<unknown> {
  for await (const line of linesOf(body)) {
    const value = parseJson(line);
    if (value !== undefined) yield value;
  }
}

export function collectSseFrame(lines: readonly string[]): SseFrame {
  let event = 'message';
  const data: string[] = [];
  for (const line of lines) {
    if (line.startsWith('event:')) event = line.slice('event:'.length).trim();
    if (line.startsWith('data:')) data.push(line.slice('data:'.length).replace(/^ /, ''));
  }
  const payload = data.join('\n');
  return { event, payload, data: parseJson(payload) };
}

/** Lines without their ends; the last one needs none. Characters may be split over chunks. */
async function* linesOf(body: Body): AsyncGenerator<string> {
  const decoder = new TextDecoder();
  let pending = '';
  for await (const chunk of body ?? []) {
    const [first = '', ...others] = decoder.decode(chunk, { stream: true }).split('\n');
    pending += first;
    for (const next of others) {
      yield pending.replaceAll('\r', '');
      pending = next;
    }
    refuseEndless(pending.length);
  }
  yield (pending + decoder.decode()).replaceAll('\r', '');
}
