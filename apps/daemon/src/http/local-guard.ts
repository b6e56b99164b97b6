/*
 * Lets a request through only if its peer address, its Host header and, when present, its Origin
 * header all name this machine. The validator does the checks and returns a result without
 * touching the response; the middleware turns that result into a 403 or into CORS headers for the
 * route behind it.
 */
import type { Request, RequestHandler } from 'express';
import {
  isLoopbackHostname2,
  isLoopbackPeerAddress,
  localOriginFromHeader,
  normalizeLocalAuthority,
} from './origins.ts';
import { sendApiError } from './responses.ts';

export type LocalRequestCheck =
  { ok: true; origin?: string } | { ok: false; message: string; details: Record<string, string> };

export function validateLocalDaemonRequest(
  request: Pick<Request, 'headers' | 'socket'>,
): LocalRequestCheck {
  if (!isLoopbackPeerAddress(request.socket.remoteAddress)) {
    return refusal('request peer must be a loopback address', { peer: 'remoteAddress' });
  }
  // The peer alone is not enough, since a browser on this machine also connects from loopback when
  // a foreign name resolves here. The port is not compared.
  const authority = normalizeLocalAuthority(request.headers.host);
  if (!authority || !isLoopbackHostname2(authority.hostname)) {
    return refusal('request host must be a loopback daemon address', { header: 'host' });
  }
  // Programs other than browsers usually send no Origin, so its absence is no ground for refusal.
  if (request.headers.origin === undefined) return { ok: true };
  const origin = localOriginFromHeader(request.headers.origin);
  if (!origin) {
    return refusal('request origin must be a loopback daemon origin', { header: 'origin' });
  }
  return { ok: true, origin };
}

const refusal = (message: string, details: Record<string, string>): LocalRequestCheck => ({
  ok: false,
  message,
  details,
});

/** Stands before routes that only a client on the same machine may call. */
export const requireLocalDaemonRequest: RequestHandler = (request, response, next) => {
  const check = validateLocalDaemonRequest(request);
  if (!check.ok) {
    sendApiError(response, 403, 'FORBIDDEN', check.message, { details: check.details });
    return;
  }
  // The allowed origin echoes the one of the request, so a cache must keep the answers for
  // different origins apart.
  response.set('Vary', 'Origin');
  if (check.origin) response.set('Access-Control-Allow-Origin', check.origin);
  response.set('Access-Control-Allow-Methods', 'GET, POST, OPTIONS');
  response.set('Access-Control-Allow-Headers', 'Content-Type');
  response.set('Access-Control-Max-Age', '600');
  next();
};
