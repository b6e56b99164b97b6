/*
 * Adds three POST routes to the router it is given. Uploads are received by middleware, and the
 * handler merely reports them, while saving and linting share answeringHtml, which checks the body
 * and turns failures into error replies. Both of those hand it just the work that differs.
 */
import { failureText } from '@vantrel/platform/failure-text';
import { recordOf, textOf } from '@vantrel/platform/records';
import type { RequestHandler, Router } from 'express';
import type { RouteContext } from '../../../context.ts';
import { sendTextError } from '../../../http/responses.ts';
import { saveArtifact } from './saved-artifacts.ts';

type ArtifactRoutesContext = Pick<RouteContext, 'uploads' | 'paths' | 'artifacts'>;

export function registerProjectArtifactRoutes(
  app: Router,
  { uploads, paths, artifacts }: ArtifactRoutesContext,
): void {
  // The middleware runs first and takes at most eight files from the field "images"; with more,
  // the handler is not reached.
  app.post('/api/upload', uploads.upload.array('images', 8), (request, response) => {
    // The property is typed as a list or as an object keyed by field, and may be absent; anything
    // but a list is answered with no files.
    const uploaded = Array.isArray(request.files) ? request.files : [];
    const files = uploaded.map(({ originalname, path, size }) => ({
      name: originalname,
      path,
      size,
    }));
    response.json({ files });
  });

  app.post(
    '/api/artifacts/save',
    answeringHtml(async (html, { identifier, title }) => {
      // With || an empty identifier also gives way to the title, and an empty title to the fixed
      // word.
      const slug = artifacts.sanitizeSlug(identifier || title || 'artifact');
      const saved = await saveArtifact(paths.ARTIFACTS_DIR, slug, html);
      // Linting follows the write, so findings are reported but do not keep a page from being
      // saved.
      return { ...saved, lint: artifacts.lintArtifact(html) };
    }),
  );

  app.post(
    '/api/artifacts/lint',
    answeringHtml(async (html) => {
      const findings = artifacts.lintArtifact(html);
      return { findings, agentMessage: artifacts.renderFindingsForAgent(findings) };
    }),
  );
}

/** Answers what `work` makes of the body's `html`. */
function answeringHtml(
  work: (html: string, body: Record<string, unknown>) => Promise<object>,
): RequestHandler {
  // A missing or empty html ends in a 400 before the work starts. The await sits inside the try,
  // so a rejected promise is answered with a 500.
  return async (request, response) => {
    const body = recordOf(request.body);
    const html = textOf(body['html']);
    if (!html) return sendTextError(response, 400, 'html required');
    try {
      response.json(await work(html, body));
    } catch (error) {
      sendTextError(response, 500, failureText(error));
    }
  };
}
