/*
 * Builds the upload handlers of the daemon from multer, which is imported on demand. Each
 * configuration pairs a storage with its limits; the disk storages take folder and cleaned name
 * from `UploadFolders` and reserve a file name before multer writes. Only `handleProjectUpload`
 * answers failures itself through `sendMulterError`; the other handlers pass them to `next`, so
 * their routes must deal with them.
 */
import { randomInt } from 'node:crypto';
import { open, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { errorCode, failureMessage } from '@vantrel/platform/failure-text';
import { loadOnce } from '@vantrel/platform/on-demand';
import type { Request, RequestHandler, Response } from 'express';
import type { Multer, Options, StorageEngine } from 'multer';
import { sendApiError } from './responses.ts';

const MEBIBYTE = 1024 * 1024;
export const PLUGIN_UPLOAD_MAX_BYTES = 50 * MEBIBYTE;

/** What the upload parser needs of the project files. */
export interface UploadFolders {
  uploadDir: string;
  /** The folder of the project that a request names; a failure refuses the upload. */
  projectFolder(projectId: string): Promise<string>;
  decodeMultipartFilename(name: string): string;
  sanitizeName(name: string): string;
}

/** A configured parser; the parser library is loaded with the first upload. */
export interface UploadConfiguration {
  single(field: string): RequestHandler;
  array(field: string, maxFiles: number): RequestHandler;
}

export interface Uploads {
  upload: UploadConfiguration;
  importUpload: UploadConfiguration;
  pluginUpload: UploadConfiguration;
  handleProjectUpload: RequestHandler;
}

export function createUploads(folders: UploadFolders): Uploads {
  // For files that are kept in the shared upload folder. The random part stands in each name from
  // the start, as uploads of many requests meet there.
  const temporary = (fileSize: number) =>
    configuration((multer) => ({
      storage: diskStorage(
        multer,
        folders,
        () => Promise.resolve(folders.uploadDir),
        (name) => `${Date.now()}-${randomBase36(6)}-${name}`,
      ),
      limits: { fileSize },
    }));
  const projectUpload = configuration((multer) => ({
    storage: diskStorage(
      multer,
      folders,
      (request) => folders.projectFolder(String(request.params['id'])),
      (name, taken) => {
        // The first try has just the time in front, as in `<time>-a.png`. Two files of one name in
        // the same millisecond collide, and then the random part is added.
        const time = Date.now().toString(36);
        return taken ? `${time}-${randomBase36(4)}-${name}` : `${time}-${name}`;
      },
    ),
    limits: { fileSize: 200 * MEBIBYTE },
  }));
  // Made once and used for each request. A thirteenth file is refused by multer as an unexpected
  // one, not by a file count limit.
  const parseProjectUpload = projectUpload.array('files', 12);
  return {
    upload: temporary(20 * MEBIBYTE),
    importUpload: temporary(100 * MEBIBYTE),
    pluginUpload: configuration((multer) => ({
      storage: multer.memoryStorage(),
      limits: { fileSize: PLUGIN_UPLOAD_MAX_BYTES, files: 500, fieldSize: 2 * MEBIBYTE },
    })),
    // The parser gets its own callback in place of `next`, so a failure is answered here and does
    // not reach the error handlers of the app.
    handleProjectUpload(request, response, next) {
      parseProjectUpload(request, response, (failure?: unknown) => {
        if (failure) sendMulterError(response, failure);
        else next();
      });
    },
  };
}

type MulterModule = typeof import('multer');

function configuration(optionsFor: (multer: MulterModule) => Options): UploadConfiguration {
  const parser = loadOnce(async () => {
    const { default: multer } = await import('multer');
    return multer(optionsFor(multer));
  });
  // Routes are set up synchronously while the parser arrives later. This wrapper is a handler at
  // once, and waits for the parser when a request comes.
  const step = (handlerOf: (loaded: Multer) => RequestHandler): RequestHandler => {
    return async (request, response, next) => {
      handlerOf(await parser())(request, response, next);
    };
  };
  return {
    single: (field) => step((loaded) => loaded.single(field)),
    array: (field, maxFiles) => step((loaded) => loaded.array(field, maxFiles)),
  };
}

/** Names each file by `nameFor` and reserves the name, so that no upload replaces a file. */
function diskStorage(
  multer: MulterModule,
  folders: UploadFolders,
  folderOf: (request: Request) => Promise<string>,
  nameFor: (cleanName: string, taken: boolean) => string,
): StorageEngine {
  return multer.diskStorage({
    destination(request, _file, done) {
      folderOf(request).then(
        (folder) => done(null, folder),
        (failure: Error) => done(failure, ''),
      );
    },
    // Multer does not hand the chosen folder to this callback, so it is asked for a second time.
    filename(request, file, done) {
      // Changes the file object itself, so later handlers see the decoded name too.
      file.originalname = folders.decodeMultipartFilename(file.originalname);
      const cleanName = folders.sanitizeName(file.originalname);
      folderOf(request)
        .then(async (folder) => {
          // Leaves an empty file under the name, which multer then opens and overwrites with the
          // upload.
          const name = await reserveName(folder, (taken) => nameFor(cleanName, taken));
          // The parser drops the upload of a client that has left, and knows of no file yet.
          if (file.stream.destroyed) await rm(join(folder, name), { force: true });
          return name;
        })
        .then(
          (name) => done(null, name),
          (failure: Error) => done(failure, ''),
        );
    },
  });
}

/**
 * Tries until a name is free. `nameFor` must vary its result once `taken` is true, or the loop
 * would not end.
 */
async function reserveName(folder: string, nameFor: (taken: boolean) => string): Promise<string> {
  for (let taken = false; ; taken = true) {
    const name = nameFor(taken);
    try {
      // The flag `wx` creates the file or fails if it exists, in one step. A separate check
      // beforehand would let two parallel uploads pick the same name.
      await (await open(join(folder, name), 'wx')).close();
      return name;
    } catch (error) {
      // Other failures, such as a missing folder, would recur with any name, so they end the loop.
      if (errorCode(error) !== 'EEXIST') throw error;
    }
  }
}

/**
 * Draws one digit at a time from 0 to 35, so the length is exact: 35 becomes `z`.
 */
const randomBase36 = (length: number) =>
  Array.from({ length }, () => randomInt(36).toString(36)).join('');

/**
 * Keyed by the codes of multer; each entry holds the status, the API code and the message.
 */
const UPLOAD_FAILURES: Record<string, [number, string, string]> = {
  LIMIT_FILE_SIZE: [413, 'PAYLOAD_TOO_LARGE', 'file too large'],
  LIMIT_FILE_COUNT: [400, 'BAD_REQUEST', 'too many files'],
  LIMIT_UNEXPECTED_FILE: [400, 'BAD_REQUEST', 'unexpected file field'],
  LIMIT_PART_COUNT: [400, 'BAD_REQUEST', 'too many form parts'],
  LIMIT_FIELD_KEY: [400, 'BAD_REQUEST', 'field name too long'],
  LIMIT_FIELD_VALUE: [400, 'BAD_REQUEST', 'field value too long'],
  LIMIT_FIELD_COUNT: [400, 'BAD_REQUEST', 'too many form fields'],
  MISSING_FIELD_NAME: [400, 'BAD_REQUEST', 'missing field name'],
};

/** Answers a failed upload: the parser's own refusals are the client's fault, the rest is ours. */
export function sendMulterError(response: Response, failure: unknown): void {
  // The cause goes to the log only, while the client gets a general text.
  if (!(failure instanceof Error) || failure.name !== 'MulterError') {
    console.warn(`[uploads] nothing received: ${failureMessage(failure)}`);
    sendApiError(response, 500, 'INTERNAL_ERROR', 'upload failed');
    return;
  }
  const parserCode = errorCode(failure) ?? '';
  // A parser code that the table lacks still counts as a bad request.
  const [status, code, message] = UPLOAD_FAILURES[parserCode] ?? [
    400,
    'BAD_REQUEST',
    'upload failed',
  ];
  sendApiError(response, status, code, message, {
    details: { legacyCode: parserCode || 'UPLOAD_ERROR' },
  });
}
