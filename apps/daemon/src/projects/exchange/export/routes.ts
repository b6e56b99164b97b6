/*
 * Registers the HTTP routes that let a project leave the daemon: as an archive of a folder or of
 * chosen files, as a PDF printed by the desktop shell, or as one self-contained HTML page. The
 * handlers check the request, look up the project's metadata and pass the work on to the services
 * in the context. Archive and PDF failures go through `refuse`, while the page export answers
 * limit errors with 413 and leaves the rest to `refuseFile`.
 */
import { errorCode, failureMessage, failureText } from '@vantrel/platform/failure-text';
import { isMissing } from '@vantrel/platform/files';
import { recordOf, textOf } from '@vantrel/platform/records';
import type { Response, Router } from 'express';
import type { RouteContext } from '../../../context.ts';
import { refuseFile } from '../../file-answers.ts';
import { attachmentDisposition } from './archive-names.ts';
import { embedMedia } from './embed-media.ts';
import {
  InlineAssetsLimitError,
  inlineRelativeAssets,
  MAX_INLINE_OWNER_BYTES,
} from './inline-assets.ts';
import { projectAssetReader } from './project-assets.ts';

type ProjectExportRoutesContext = Pick<
  RouteContext,
  'db' | 'http' | 'paths' | 'projectStore' | 'exports' | 'projectFiles' | 'validation'
>;

export function registerProjectExportRoutes(
  app: Router,
  { db, http, paths, projectStore, exports, projectFiles, validation }: ProjectExportRoutesContext,
): void {
  const { sendApiError } = http;
  const projectsRoot = paths.PROJECTS_DIR;

  function sendArchive(response: Response, bytes: Buffer, name: string): void {
    // A name of which nothing remains after sanitizing falls back to `project.zip`.
    const fileName = `${exports.sanitizeArchiveFilename(name) || 'project'}.zip`;
    response.setHeader('Content-Type', 'application/zip');
    response.setHeader('Content-Disposition', attachmentDisposition(fileName));
    response.send(bytes);
  }

  // Failures are 404 or 400 here. A caller can pass its own verdict to have more kinds of error
  // count as not found.
  function refuse(response: Response, error: unknown, isNotFound = isMissing(error)): void {
    const message = failureMessage(error);
    if (isNotFound) sendApiError(response, 404, 'FILE_NOT_FOUND', message);
    else sendApiError(response, 400, 'BAD_REQUEST', message);
  }

  app.get('/api/projects/:id/archive', async (request, response) => {
    const { id } = request.params;
    const root = textOf(request.query['root']) ?? '';
    try {
      // May find no record, as a folder can exist without one; hence the optional access to
      // metadata and name below.
      const project = projectStore.getProject(db, id);
      const archive = await exports.buildProjectArchive(projectsRoot, id, root, project?.metadata);
      // The first name that isn't empty wins: the chosen folder's, the project's, then the id.
      sendArchive(response, archive.buffer, archive.baseName || project?.name || id);
    } catch (error) {
      // A root that names a file, such as `a.html`, is also answered with 404.
      refuse(response, error, isMissing(error) || errorCode(error) === 'ENOTDIR');
    }
  });

  app.post('/api/projects/:id/archive/batch', async (request, response) => {
    const { id } = request.params;
    const { files } = recordOf(request.body);
    // Only the list itself is checked here. `buildBatchArchive` judges the entries and fails as a
    // whole if one is ineligible.
    if (!Array.isArray(files) || files.length === 0) {
      return sendApiError(response, 400, 'BAD_REQUEST', 'files must be a non-empty array');
    }
    try {
      const project = projectStore.getProject(db, id);
      const archive = await exports.buildBatchArchive(projectsRoot, id, files, project?.metadata);
      sendArchive(response, archive.buffer, project?.name || id);
    } catch (error) {
      refuse(response, error);
    }
  });

  app.post('/api/projects/:id/export/pdf', async (request, response) => {
    const { id } = request.params;
    const { desktopPdfExporter } = exports;
    // The exporter is there only when the daemon was started with one.
    if (!desktopPdfExporter) {
      const message = 'desktop PDF export is only available in the desktop runtime';
      return sendApiError(response, 501, 'UPSTREAM_UNAVAILABLE', message);
    }
    const body = recordOf(request.body);
    const fileName = textOf(body['fileName']);
    if (!fileName) return sendApiError(response, 400, 'BAD_REQUEST', 'fileName required');
    try {
      const input = await exports.buildDesktopPdfExportInput({
        daemonUrl: exports.daemonUrlRef.current,
        deck: body['deck'] === true,
        fileName,
        projectId: id,
        projectsRoot,
        title: textOf(body['title']),
        metadata: projectStore.getProject(db, id)?.metadata,
      });
      response.json(await desktopPdfExporter(input));
    } catch (error) {
      refuse(response, error);
    }
  });

  app.get('/api/projects/:id/export/{*path}', async (request, response) => {
    // The wildcard arrives as an array of segments and is absent when nothing follows `export`.
    const { id, path = [] } = request.params;
    if (!validation.isSafeId(id)) {
      return sendApiError(response, 400, 'BAD_REQUEST', 'invalid project id');
    }
    // Accepts 1, true, yes and on, in any case and with white space around them.
    if (!/^\s*(?:1|true|yes|on)\s*$/i.test(textOf(request.query['inline']) ?? '')) {
      const message = "query parameter 'inline=1' is required";
      return sendApiError(response, 400, 'BAD_REQUEST', message);
    }
    // Also the base for the page's relative references later: from `pages/a.html`, `css/site.css`
    // means `pages/css/site.css`.
    const name = path.join('/');
    try {
      const metadata = projectStore.getProject(db, id)?.metadata;
      // Gives size and type without the content, so an unsuitable file is refused before it is
      // loaded.
      const { size, mime } = await projectFiles.resolveProjectFilePath(
        projectsRoot,
        id,
        name,
        metadata,
      );
      if (size > MAX_INLINE_OWNER_BYTES) {
        const message = `owner html ${size} bytes exceeds MAX_INLINE_OWNER_BYTES ${MAX_INLINE_OWNER_BYTES}`;
        return sendApiError(response, 413, 'PAYLOAD_TOO_LARGE', message);
      }
      // Compares only the beginning, as the type may carry a charset.
      if (!mime.startsWith('text/html')) {
        const message = 'export endpoint only supports HTML files';
        return sendApiError(response, 415, 'UNSUPPORTED_MEDIA_TYPE', message);
      }
      const { buffer } = await projectFiles.readProjectFile(projectsRoot, id, name, metadata);
      const openAsset = projectAssetReader(projectsRoot, id, metadata);
      const page = await inlineRelativeAssets(buffer.toString('utf8'), name, openAsset);
      // Has to follow the inlining: stylesheets are part of the page by then, so the images and
      // imports they refer to are embedded as well.
      const html = await embedMedia(page, name, openAsset);
      // Scripts in the page may run, but without `allow-same-origin` the browser gives it an
      // opaque origin, so they can't act as the daemon's own pages.
      response.setHeader('Content-Security-Policy', 'sandbox allow-scripts');
      response.setHeader('Content-Type', 'text/html; charset=utf-8');
      response.send(html);
    } catch (error) {
      // A page over a limit is the client's matter and gets 413 with the limit in the message.
      // Other errors, such as a missing file, are left to `refuseFile`.
      if (!(error instanceof InlineAssetsLimitError)) return refuseFile(response, error);
      sendApiError(response, 413, 'PAYLOAD_TOO_LARGE', failureText(error));
    }
  });
}
