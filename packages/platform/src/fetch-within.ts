/** Far above any honest answer; a packed body can unfold to a thousand times what was sent. */
const MAX_BODY_BYTES = 32 * 1024 * 1024;

export interface FetchLimits {
  timeoutMs: number;
  /** By default 32 MiB. */
  maxBytes?: number;
  signal?: AbortSignal;
}

export interface FetchedResponse {
  status: number;
  headers: Headers;
  ok: boolean;
  bytes(): Uint8Array;
  text(): string;
  json(): unknown;
}

export class BodyTooLargeError extends Error {
  readonly maxBytes: number;
  constructor(maxBytes: number) {
    super(`response body is larger than ${maxBytes} bytes`);
    this.name = 'BodyTooLargeError';
    this.maxBytes = maxBytes;
  }
}

/**
 * Fetches a URL and its whole body. The time limit covers both; when it passes, the failure is the
 * platform's own `TimeoutError`. A body over `maxBytes` fails with `BodyTooLargeError`.
 */
export async function fetchWithin(
  url: string | URL,
  init: RequestInit,
  { timeoutMs, maxBytes, signal }: FetchLimits,
): Promise<FetchedResponse> {
  const limit = new AbortController();
  const timer = setTimeout(
    () => limit.abort(new DOMException(`no full answer within ${timeoutMs} ms`, 'TimeoutError')),
    timeoutMs,
  );
  const signals = [limit.signal, signal, init.signal].filter((each) => each != null);
  try {
    const response = await globalThis.fetch(url, { ...init, signal: AbortSignal.any(signals) });
    const body = await readBody(response, maxBytes);
    return {
      status: response.status,
      headers: response.headers,
      ok: response.ok,
      bytes: () => body,
      text: () => new TextDecoder().decode(body),
      json: () => JSON.parse(new TextDecoder().decode(body)),
    };
  } finally {
    clearTimeout(timer);
  }
}

/** A response's text, for callers that look at the response first. Fails like `fetchWithin`. */
export async function bodyText(response: Response): Promise<string> {
  return new TextDecoder().decode(await readBody(response));
}

async function readBody(response: Response, maxBytes = MAX_BODY_BYTES): Promise<Uint8Array> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  // Leaving the loop early cancels the stream, and with it the transfer.
  for await (const chunk of response.body ?? []) {
    size += chunk.byteLength;
    if (size > maxBytes) throw new BodyTooLargeError(maxBytes);
    chunks.push(chunk);
  }
  return Buffer.concat(chunks, size);
}
