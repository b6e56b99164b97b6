/*
 * Changes a project's files: writing, renaming, deleting and uploading. A single write comes
 * either as a multipart file, first parsed to a temporary path, or as JSON with the content in the
 * body, and both end in the same write function. Dropped files take another way: the upload
 * middleware has stored them before the handler runs, which then only reports what is there. Each
 * handler turns errors into its own choice of status codes, so the same bad path can give 500 on
 * writing and 400 on renaming.
 */
import { readFile, rm, stat } from 'node:fs/promises';
import { errorCode, failureMessage } from '@vantrel/platform/failure-text';
import { isMissing } from '@vantrel/platform/files';
import { recordOf, textOf } from '@vantrel/platform/records';
import type { RequestHandler, Router } from 'express';
import type { RouteContext } from '../context.ts';
import { refuseFile } from './file-answers.ts';
import { ArtifactRegressionError } from './files/stub-guard.ts';

type FileWritingContext = Pick<
  RouteContext,
  'db' | 'http' | 'paths' | 'uploads' | 'projectStore' | 'projectFiles' | 'artifacts'
>;

export function registerFileWritingRoutes(
  app: Router,
  { db, http, paths, uploads, projectStore, projectFiles, artifacts }: FileWritingContext,
): void {
  const { sendApiError, sendMulterError } = http;
  const projectsRoot = paths.PROJECTS_DIR;
  const metadataOf = (id: string) => projectStore.getProject(db, id)?.metadata;
  // Accepts one file, in the field named file. A body that isn't multipart passes through
  // untouched, which lets JSON use the same route.
  const parseUpload = uploads.upload.single('file');
  // Calls the parser with its own callback, so that a failed upload gets an API error and doesn't
  // fall through to Express's error handling.
  const receiveFile: RequestHandler<{ id: string }> = (request, response, next) =>
    parseUpload(request, response, (failure?: unknown) => {
      if (failure) sendMulterError(response, failure);
      else next();
    });

  app.post('/api/projects/:id/files', receiveFile, async (request, response) => {
    const { id } = request.params;
    const body = recordOf(request.body);
    const { name, content, encoding, artifactManifest } = body;
    try {
      const upload = request.file;
      if (upload) {
        // The name field comes before the file's own name. Sanitizing flattens it, so a/b.txt is
        // stored as a_b.txt, while a JSON name below keeps its folders.
        const flatName = projectFiles.sanitizeName(textOf(name) ?? upload.originalname);
        const bytes = await readFile(upload.path);
        const file = await write(id, flatName, bytes);
        // The bytes are stored by now, so failing to remove the temporary file must not turn the
        // answer into an error.
        await rm(upload.path, { force: true }).catch(() => {});
        return response.json({ file });
      }
      if (typeof name !== 'string' || typeof content !== 'string') {
        return sendApiError(response, 400, 'BAD_REQUEST', 'name and content required');
      }
      // Checked before anything is written, so a bad manifest leaves no file behind.
      const manifest = artifacts.validateArtifactManifestInput(artifactManifest, name);
      if (!manifest.ok) {
        const message = `invalid artifactManifest: ${manifest.error}`;
        return sendApiError(response, 400, 'BAD_REQUEST', message);
      }
      // Any encoding other than base64, or none, means that the content is plain text.
      const bytes = Buffer.from(content, encoding === 'base64' ? 'base64' : 'utf8');
      response.json({ file: await write(id, name, bytes, artifactManifest) });
    } catch (error) {
      // Has to come before the general answer below, which would hide the sizes and names that the
      // client needs to explain the refusal.
      if (error instanceof ArtifactRegressionError) {
        const { identifier, newSize, priorSize, priorName } = error;
        const details = { identifier, newSize, priorSize, priorName };
        return sendApiError(response, 422, 'ARTIFACT_REGRESSION', error.message, { details });
      }
      // The cause goes to the log only. The client gets a fixed text.
      console.warn(`[projects] no file written in ${id}: ${failureMessage(error)}`);
      sendApiError(response, 500, 'INTERNAL_ERROR', 'upload failed');
    }
  });

  // Uploads pass no manifest, so the option is undefined for them.
  function write(id: string, name: string, bytes: Uint8Array, artifactManifest?: unknown) {
    const options = { artifactManifest };
    return projectFiles.writeProjectFile(projectsRoot, id, name, bytes, options, metadataOf(id));
  }

  app.post('/api/projects/:id/files/rename', async (request, response) => {
    const { id } = request.params;
    const { from, to } = recordOf(request.body);
    if (typeof from !== 'string' || typeof to !== 'string') {
      return sendApiError(response, 400, 'BAD_REQUEST', 'from and to required');
    }
    try {
      const metadata = metadataOf(id);
      response.json(await projectFiles.renameProjectFile(projectsRoot, id, from, to, metadata));
    } catch (error) {
      const message = failureMessage(error);
      // The two expected failures come first: a source that is gone and a target that is taken.
      // Whatever remains, such as a path that is not allowed, counts as a bad request.
      if (isMissing(error)) sendApiError(response, 404, 'FILE_NOT_FOUND', message);
      else if (errorCode(error) === 'EEXIST') sendApiError(response, 409, 'CONFLICT', message);
      else sendApiError(response, 400, 'BAD_REQUEST', message);
    }
  });

  const remove: RequestHandler<{ id: string; path: string | string[] }> = async (
    request,
    response,
  ) => {
    const { id, path } = request.params;
    // The wildcard route gives an array of segments and the other a string. Both become one path,
    // as ['sub', 'a.html'] becomes sub/a.html.
    const name = typeof path === 'string' ? path : path.join('/');
    try {
      await projectFiles.deleteProjectFile(projectsRoot, id, name, metadataOf(id));
      response.json({ ok: true });
    } catch (error) {
      refuseFile(response, error);
    }
  };
  app.delete('/api/projects/:id/raw/*path', remove);
  // Matches one segment, so a file in a subfolder needs its slash encoded here.
  app.delete('/api/projects/:id/files/:path', remove);
}

/** Files that a user drops into a project. They keep their names behind the time of their arrival. */
export function registerProjectUploadRoutes(
  app: Router,
  { uploads }: Pick<RouteContext, 'uploads'>,
): void {
  app.post('/api/projects/:id/upload', uploads.handleProjectUpload, async (request, response) => {
    // The parser's type also allows an object of lists by field name, which counts as no files
    // here.
    const received = Array.isArray(request.files) ? request.files : [];
    const files = await Promise.all(
      received.map(async ({ path, filename, originalname }) => {
        const found = await stat(path).catch(() => undefined);
        // A file that has vanished since it was stored is left out. The empty list disappears in
        // flat() below, so [[a], [], [c]] is sent as [a, c], in the order of arrival.
        if (!found) return [];
        const { size, mtimeMs: mtime } = found;
        return [{ name: filename, path: filename, size, mtime, originalName: originalname }];
      }),
    );
    response.json({ files: files.flat() });
  });
}
