import { failureMessage } from '@vantrel/platform/failure-text';
import type { ErrorRequestHandler, RequestHandler } from 'express';
import { isLocalSameOrigin } from '../http/gates.ts';
import { sendTextError } from '../http/responses.ts';
import type { LiveReference } from '../startup/daemon.ts';

/** Stands before routes that only the daemon's own pages and local programs may call. */
export const sameOriginOnly =
  (port: LiveReference<number>): RequestHandler =>
  (request, response, next) => {
    if (isLocalSameOrigin(request, port.current)) return next();
    sendTextError(response, 403, 'cross-origin request rejected');
  };

/** Stands behind the routes of a router and answers the message of what they throw. */
export const orMessage =
  (status: number): ErrorRequestHandler =>
  (error, _request, response, next) => {
    // An address that can't be decoded is the client's fault, which Express answers itself.
    if (response.headersSent || error instanceof URIError) return next(error);
    sendTextError(response, status, failureMessage(error));
  };
