import type { IncomingMessage } from 'node:http';
import { text } from 'node:stream/consumers';
import { errorCode } from '@vantrel/platform/failure-text';
import { nodeHttp } from '@vantrel/platform/node-http';

export interface HttpAnswer {
  url: string;
  status: number;
  /** The request was met. */
  ok: boolean;
  /** As it arrives; breaks off with an error when the connection does. */
  body: AsyncIterable<Uint8Array>;
  /** The whole body, also when it is asked for again. */
  text: () => Promise<string>;
}

export interface HttpRequest {
  method: string;
  headers: Record<string, string>;
  body?: string;
}

/** In place of `fetch`, which takes longer to load than a command has to do. */
export async function sendRequest(url: string, request: HttpRequest): Promise<HttpAnswer> {
  const { method, headers, body } = request;
  const http = url.startsWith('https:') ? await import('node:https') : nodeHttp();
  const response = await new Promise<IncomingMessage>((resolve, reject) => {
    http.request(url, { method, headers }, resolve).on('error', reject).end(body);
  });
  const { statusCode: status = 0 } = response;
  let whole: Promise<string> | undefined;
  return {
    url,
    status,
    ok: status >= 200 && status < 300,
    body: response,
    text: () => {
      whole ??= text(response);
      return whole;
    },
  };
}

/** The connection ended before the answer did. */
export const isBrokenConnection = (error: unknown): boolean => errorCode(error) === 'ECONNRESET';
