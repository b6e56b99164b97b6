import { errorCode, failureMessage } from '@vantrel/platform/failure-text';
import { isRecord, parseJson, textOf } from '@vantrel/platform/records';
import { exitCodeOf, exitWithMessage, exitWithStructuredError } from './exit.ts';
import { type HttpAnswer, sendRequest } from './http-request.ts';

export type Reply = Record<string, unknown>;

export interface DaemonClient {
  /** Without a final slash. */
  url: string;
  /** Sends a request, with a JSON body when there is one; fails with `DaemonUnreachable`. */
  request: (method: string, path: string, body?: unknown, accept?: string) => Promise<HttpAnswer>;
}

export class DaemonUnreachable extends Error {}

export function createDaemonClient(url: string): DaemonClient {
  return {
    url,
    async request(method, path, body, accept = '*/*') {
      const isJson = body !== undefined;
      const headers = { accept, ...(isJson && { 'content-type': 'application/json' }) };
      try {
        return await sendRequest(url + path, {
          method,
          headers,
          ...(isJson && { body: JSON.stringify(body) }),
        });
      } catch (error) {
        throw new DaemonUnreachable(`Cannot reach daemon at ${url}: ${connectionFailure(error)}`, {
          cause: error,
        });
      }
    },
  };
}

/** For a host with several addresses, the error has a code but no message. */
function connectionFailure(error: unknown): string {
  return (error instanceof Error && error.message) || errorCode(error) || failureMessage(error);
}

/** A route's path with its parameters encoded, each as one segment. */
export function route(texts: TemplateStringsArray, ...parameters: string[]): string {
  return String.raw({ raw: texts }, ...parameters.map(encodeSegment));
}

/** URLs resolve dot segments: deleting the file ".." would ask for the deletion of its project. */
export function encodeSegment(segment: string): string {
  if (segment === '.' || segment === '..') exitWithMessage(2, `invalid name: ${segment}`);
  return encodeURIComponent(segment);
}

/** The JSON object that a successful reply holds. */
export async function readReply(response: HttpAnswer): Promise<Reply> {
  const reply = parseJson(await response.text());
  if (isRecord(reply)) return reply;
  throw new Error(`unexpected reply from ${response.url}: is this a Vantrel daemon?`);
}

/** Ends the command with the daemon's own error code when it is a known one, else the fallback. */
export async function structuredHttpFailure(
  response: HttpAnswer,
  fallbackCode = 'daemon-not-running',
): Promise<never> {
  const text = await response.text();
  const body = parseJson(text);
  const error = isRecord(body) && isRecord(body['error']) ? body['error'] : {};
  const code = textOf(error['code']) ?? '';
  const isKnown = exitCodeOf(code) !== undefined;
  const unexplained = isKnown ? `HTTP ${response.status}` : `HTTP ${response.status}: ${text}`;
  return exitWithStructuredError({
    code: isKnown ? code : fallbackCode,
    message: textOf(error['message']) ?? unexplained,
    data: error['data'],
  });
}

/** Sends a request whose failures end the command with a structured error. */
export async function ask(
  daemon: DaemonClient,
  fallbackCode: string,
  ...request: Parameters<DaemonClient['request']>
): Promise<HttpAnswer> {
  const response = await daemon.request(...request);
  return response.ok ? response : structuredHttpFailure(response, fallbackCode);
}
