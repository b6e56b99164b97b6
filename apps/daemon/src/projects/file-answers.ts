import { once } from 'node:events';
import { createReadStream } from 'node:fs';
import { readFile } from 'node:fs/promises';
import { pipeline } from 'node:stream/promises';
import { failureText } from '@vantrel/platform/failure-text';
import { isMissing } from '@vantrel/platform/files';
import type { Request, Response } from 'express';
import { sendApiError } from '../http/responses.ts';
import { parseByteRange } from './files/byte-range.ts';
import type { ResolvedProjectFile } from './files/operations.ts';
import { validateProjectPath } from './files/paths.ts';

export async function sendWholeFile(response: Response, file: ResolvedProjectFile): Promise<void> {
  const bytes = await readFile(file.filePath);
  response.setHeader('Content-Type', file.mime);
  // A skill's pages may come from anybody; opened directly, they must not reach the API.
  if (/^\.vx-skills\//i.test(file.name)) {
    response.setHeader('Content-Security-Policy', 'sandbox allow-scripts');
  }
  response.send(bytes);
}

export const isMedia = ({ mime }: ResolvedProjectFile) => /^(?:audio|video)\//.test(mime);

/** Streams the part of an audio or video file that its player asks for. */
export async function sendMedia(
  request: Pick<Request, 'method' | 'headers'>,
  response: Response,
  { filePath, size, mime }: ResolvedProjectFile,
): Promise<void> {
  const headers = { 'Accept-Ranges': 'bytes', 'Content-Type': mime };
  const range = size > 0 ? parseByteRange(request.headers.range, size) : null;
  if (range === 'unsatisfiable') {
    response.writeHead(416, { ...headers, 'Content-Range': `bytes */${size}` }).end();
    return;
  }
  const { start, end } = range ?? { start: 0, end: size - 1 };
  const sendHead = () =>
    response.writeHead(range ? 206 : 200, {
      ...headers,
      'Content-Length': end - start + 1,
      ...(range && { 'Content-Range': `bytes ${start}-${end}/${size}` }),
    });
  if (size === 0 || request.method === 'HEAD') {
    sendHead().end();
    return;
  }
  const bytes = createReadStream(filePath, { start, end });
  try {
    await once(bytes, 'readable');
  } catch (error) {
    sendApiError(response, 500, 'STREAM_ERROR', failureText(error));
    return;
  }
  sendHead();
  // Past the head, a failure can only cut the connection, which the pipeline has done.
  await pipeline(bytes, response).catch(() => {});
}

/** Answers what kept a file from being read or removed. */
export function refuseFile(response: Response, error: unknown): void {
  if (isMissing(error)) sendApiError(response, 404, 'FILE_NOT_FOUND', failureText(error));
  else sendApiError(response, 400, 'BAD_REQUEST', failureText(error));
}

/**
 * True for files that are not part of a design, such as settings with access tokens. Sandboxed
 * pages, which anyone may have written, don't get them; the skills put into a project are theirs.
 */
export function isPrivateFile(name: string): boolean {
  const [first = '', ...rest] = validateProjectPath(name).split('/');
  const segments = first === '.vx-skills' ? rest : [first, ...rest];
  return segments.some((segment) => segment.startsWith('.'));
}
