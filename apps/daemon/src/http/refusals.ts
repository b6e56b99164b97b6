import { recordOf, textOf } from '@vantrel/platform/records';
import type { ErrorRequestHandler } from 'express';

/**
 * Stands behind all routes. The framework logs whatever reaches its error page whole: of a request
 * that can't be read, that is the body too, with the keys that may be in it. One line is enough there.
 */
export const logRefusalsBriefly: ErrorRequestHandler = (error, request, response, next) => {
  const refusal = refusalOf(error);
  if (!refusal) return next(error);
  const { status, reason } = refusal;
  response.status(status);
  next(`[http] ${request.method} ${request.path} answered ${status}: ${reason}`);
};

/** Nothing for a fault of the daemon's own. */
function refusalOf(error: unknown): { status: number; reason: string } | undefined {
  const { status, type, code, name } = recordOf(error);
  const reason = textOf(type) ?? textOf(code) ?? String(name);
  if (name === 'MulterError') return { status: 500, reason };
  const isRefusal = typeof status === 'number' && status >= 400 && status < 500;
  return isRefusal ? { status, reason } : undefined;
}
