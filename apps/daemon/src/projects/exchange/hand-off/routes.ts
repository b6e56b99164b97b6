/*
 * Serves the request that has a model write a project's `DESIGN.md`. The id, the body and the
 * existence of the project are checked in that order before the finalizer starts, and each failure
 * ends in its own API error. Errors thrown by the finalizer are mapped to a status by their kind,
 * after the request's key has been redacted from their text.
 */
import { failureMessage } from '@vantrel/platform/failure-text';
import { recordOf } from '@vantrel/platform/records';
import { redactSecrets2 } from '@vantrel/platform/secret-redaction';
import type { Response, Router } from 'express';
import type { RouteContext } from '../../../context.ts';
import { FinalizeUpstreamError } from './anthropic.ts';
import { FinalizePackageLockedError } from './finalize-design-package.ts';
import { finalizeRequestFrom } from './finalize-request.ts';

type FinalizeRoutesContext = Pick<
  RouteContext,
  'db' | 'http' | 'paths' | 'projectStore' | 'validation' | 'finalize'
>;

export function registerFinalizeRoutes(app: Router, context: FinalizeRoutesContext): void {
  const { db, http, paths, projectStore, validation, finalize } = context;
  const { sendApiError } = http;
  // The finalizer searches these in order, so for an id present in both, the first folder wins.
  const designSystemFolders = [paths.DESIGN_SYSTEMS_DIR, paths.USER_DESIGN_SYSTEMS_DIR];

  app.post('/api/projects/:id/finalize/anthropic', async (request, response) => {
    const { id } = request.params;
    if (!validation.isSafeId(id)) {
      return sendApiError(response, 400, 'BAD_REQUEST', 'invalid project id');
    }
    const body = recordOf(request.body);
    const checked = finalizeRequestFrom(body, validation.validateBaseUrl);
    if ('refusal' in checked) {
      const { status, code, message } = checked.refusal;
      return sendApiError(response, status, code, message);
    }
    if (!projectStore.getProject(db, id)) {
      return sendApiError(response, 404, 'PROJECT_NOT_FOUND', 'project not found');
    }

    const client = new AbortController();
    const giveUp = () => client.abort();
    // Fires when the client hangs up before the answer, and the signal then stops the model call.
    response.once('close', giveUp);
    try {
      const options = { ...checked, signal: client.signal };
      response.json(
        await finalize.finalizeDesignPackage(
          db,
          paths.PROJECTS_DIR,
          designSystemFolders,
          id,
          options,
        ),
      );
    } catch (error) {
      // The cleaning uses the trimmed key from the check, the same form that was sent to the
      // provider.
      refuse(response, error, (text) => redactSecrets2(text, [checked.apiKey]));
    } finally {
      response.off('close', giveUp);
    }
  });

  function refuse(response: Response, error: unknown, clean: (text: string) => string): void {
    const message = clean(failureMessage(error));
    if (error instanceof FinalizePackageLockedError) {
      sendApiError(response, 409, 'CONFLICT', message);
    } else if (error instanceof FinalizeUpstreamError) {
      // Only 401 and 429 keep their meaning for the client; a 400 or 503 from the provider, for
      // example, is told as 502.
      const [status, code] = UPSTREAM_REFUSALS[error.status] ?? [502, 'UPSTREAM_UNAVAILABLE'];
      const extras = error.rawText ? { details: clean(error.rawText) } : {};
      sendApiError(response, status, code, message, extras);
    } else if (error instanceof Error && error.name === 'AbortError') {
      // Both the time limit and a client that left end up here; in the second case nobody is there
      // to read the answer.
      sendApiError(response, 503, 'UPSTREAM_UNAVAILABLE', 'finalize timed out');
    } else {
      console.error(`[finalize/anthropic] ${message}`);
      sendApiError(response, 500, 'INTERNAL_ERROR', message);
    }
  }
}

const UPSTREAM_REFUSALS: Record<number, [status: number, code: string]> = {
  401: [401, 'UNAUTHORIZED'],
  429: [429, 'RATE_LIMITED'],
};
