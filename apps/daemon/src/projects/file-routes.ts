/*
 * Serves what reads a project's files: the listing, the search, raw content, previews and whole
 * files. Handlers look up the project's metadata on each request and pass it on with the projects
 * root, from which the file functions find the folder. Errors thrown on the way become API errors,
 * with a missing file told apart where a single file is asked for. Raw content also supports byte
 * ranges and holds private files back from sandboxed pages. The routes that write are registered
 * last, on the same router.
 */
import { failureMessage, failureText } from '@vantrel/platform/failure-text';
import { isMissing } from '@vantrel/platform/files';
import type { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { PreviewHttpError } from './documents/preview/preview-limits.ts';
import { isMedia, isPrivateFile, refuseFile, sendMedia, sendWholeFile } from './file-answers.ts';
import { registerFileWritingRoutes } from './file-writing-routes.ts';
import { codedError } from './files/paths.ts';

type ProjectFileRoutesContext = Pick<
  RouteContext,
  'db' | 'http' | 'paths' | 'uploads' | 'projectStore' | 'projectFiles' | 'documents' | 'artifacts'
>;

export function registerProjectFileRoutes(app: Router, context: ProjectFileRoutesContext): void {
  const { db, http, paths, projectFiles, documents } = context;
  const { sendApiError } = http;
  const projectsRoot = paths.PROJECTS_DIR;
  // Undefined for an id that the store doesn't know. The file functions are still called then.
  const metadataOf = (id: string) => context.projectStore.getProject(db, id)?.metadata;
  // The wildcard arrives as decoded segments, so ['sub', 'my-page.html'] becomes sub/my-page.html.
  const locate = (id: string, segments: string[] = []) =>
    projectFiles.resolveProjectFilePath(projectsRoot, id, segments.join('/'), metadataOf(id));

  app.get('/api/projects/:id/files', async (request, response) => {
    const { id } = request.params;
    try {
      // Without since this is NaN, which listFiles treats as no filter.
      const options = { since: Number(request.query['since']), metadata: metadataOf(id) };
      response.json({ files: await projectFiles.listFiles(projectsRoot, id, options) });
    } catch (error) {
      sendApiError(response, 400, 'BAD_REQUEST', failureText(error));
    }
  });

  app.get('/api/projects/:id/search', async (request, response) => {
    const { id } = request.params;
    const { q, pattern, max } = request.query;
    const query = String(q ?? '');
    if (!query) return sendApiError(response, 400, 'BAD_REQUEST', 'q query parameter is required');
    try {
      // A missing max reaches the search as NaN, not as undefined.
      const matches = await projectFiles.searchProjectFiles(projectsRoot, id, query, {
        pattern: pattern === undefined ? null : String(pattern),
        max: Number(max),
        metadata: metadataOf(id),
      });
      response.json({ query, matches });
    } catch (error) {
      sendApiError(response, 400, 'BAD_REQUEST', failureText(error));
    }
  });

  app.options('/api/projects/:id/raw/{*path}', (_request, response) => {
    response.status(204).end();
  });

  app.get('/api/projects/:id/raw/{*path}', async (request, response) => {
    const { id, path = [] } = request.params;
    const isSandboxed = request.headers.origin === 'null';
    // Set before any check, so that a sandboxed page can read refusals as well.
    if (isSandboxed) response.setHeader('Access-Control-Allow-Origin', '*');
    const refusePrivate = (name: string) => {
      // The code makes refuseFile answer 404, as for a file that doesn't exist.
      if (isSandboxed && isPrivateFile(name)) throw codedError('ENOENT', 'no such file');
    };
    try {
      // Before the disk is touched: the answer must not tell whether there is such a file.
      refusePrivate(path.join('/'));
      const file = await locate(id, path);
      // By its real name: a link leads there too, and on Windows a short name such as "MCP~1.JSO".
      refusePrivate(file.name);
      if (isMedia(file)) await sendMedia(request, response, file);
      else await sendWholeFile(response, file);
    } catch (error) {
      refuseFile(response, error);
    }
  });

  // Must stay ahead of the wildcard route below, which would take a_b.txt/preview for the path of
  // a file. The name is one segment, so a slash in it has to be encoded.
  app.get('/api/projects/:id/files/:name/preview', async (request, response) => {
    const { id, name } = request.params;
    try {
      const file = await projectFiles.readProjectFile(projectsRoot, id, name, metadataOf(id));
      response.json(await documents.buildDocumentPreview(file));
    } catch (error) {
      const other = isMissing(error) ? 404 : 400;
      // A preview error brings its own status, such as 415. Other errors give 404 for a missing
      // file and 400 for the rest.
      const status = error instanceof PreviewHttpError ? error.statusCode : other;
      const code = status === 404 ? 'FILE_NOT_FOUND' : 'BAD_REQUEST';
      sendApiError(response, status, code, failureMessage(error));
    }
  });

  // Sends audio and video whole too, without regard to a Range header.
  app.get('/api/projects/:id/files/{*path}', async (request, response) => {
    try {
      await sendWholeFile(response, await locate(request.params.id, request.params.path));
    } catch (error) {
      refuseFile(response, error);
    }
  });

  registerFileWritingRoutes(app, context);
}
