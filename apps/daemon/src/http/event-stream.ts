import type { ServerResponse } from 'node:http';

export const SSE_KEEPALIVE_INTERVAL_MS = 25_000;

export interface SseWriter {
  /** Writes one frame; false when the client is gone. */
  send(event: string, payload: unknown, id?: number | string | null): boolean;
  writeKeepAlive(): boolean;
  cleanup(): void;
  end(): void;
}

export type CreateSseResponse = (
  response: ServerResponse,
  options?: { keepAliveIntervalMs?: number },
) => SseWriter;

/** Turns a response into a server-sent event stream; its headers go out at once. */
export const createSseResponse: CreateSseResponse = (response, options = {}) => {
  const { keepAliveIntervalMs = SSE_KEEPALIVE_INTERVAL_MS } = options;
  // setHeader, not express's `set`: that would add a charset to the content type.
  response.setHeader('Content-Type', 'text/event-stream');
  response.setHeader('Cache-Control', 'no-cache, no-transform');
  response.setHeader('Connection', 'keep-alive');
  response.setHeader('X-Accel-Buffering', 'no');
  response.flushHeaders();

  const isOpen = () => !response.destroyed && !response.writableEnded;
  let pending = '';
  const flush = () => {
    if (pending && isOpen()) response.write(pending);
    pending = '';
  };
  /** What is sent in one go leaves in one piece: a hurried agent's events come by the hundred. */
  const write = (text: string): boolean => {
    if (!isOpen()) return false;
    if (!pending) process.nextTick(flush);
    pending += text;
    return true;
  };
  const writeKeepAlive = () => write(': keepalive\n\n');
  const timer =
    keepAliveIntervalMs > 0 ? setInterval(writeKeepAlive, keepAliveIntervalMs).unref() : undefined;
  const cleanup = () => clearInterval(timer);
  response.on('close', cleanup);
  response.on('finish', cleanup);

  return {
    send: (event, payload, id) => write(eventFrame(event, payload, id)),
    writeKeepAlive,
    cleanup,
    end() {
      cleanup();
      flush();
      if (isOpen()) response.end();
    },
  };
};

function eventFrame(event: string, payload: unknown, id?: number | string | null): string {
  const idLine = id === undefined || id === null ? '' : `id: ${id}\n`;
  return `${idLine}event: ${event}\ndata: ${JSON.stringify(payload)}\n\n`;
}
