import { createHash, timingSafeEqual } from 'node:crypto';
import type { Request, RequestHandler } from 'express';
import {
  allowedBrowserPorts,
  type BrowserAccess,
  configuredAllowedHosts,
  configuredAllowedOrigins,
  isAllowedBrowserHost,
  isAllowedBrowserOrigin,
  isLoopbackHostname2,
  isLoopbackOrPrivateLanHost,
  isLoopbackPeerAddress,
  parseHostHeader,
} from './origins.ts';
import { sendApiError, sendTextError } from './responses.ts';

const openProbePaths = new Set(['/api/health', '/api/version', '/api/daemon/status']);

/** A gate is mounted on "/api", which Express takes off `path`. */
const fullPath = (request: Request) => request.baseUrl + request.path;

const digest = (text: string) => createHash('sha256').update(text).digest();
const sameSecret = (one: string, other: string) => timingSafeEqual(digest(one), digest(other));

/** Asks peers on other machines for the bearer token. */
export function apiTokenGate(apiToken: string): RequestHandler {
  return (request, response, next) => {
    if (openProbePaths.has(fullPath(request))) return next();
    if (isLoopbackPeerAddress(request.socket.remoteAddress)) return next();
    const given = /^Bearer\s+(\S+)\s*$/i.exec(request.headers.authorization ?? '')?.[1];
    if (given && sameSecret(given, apiToken)) return next();
    sendApiError(
      response,
      401,
      'API_TOKEN_REQUIRED',
      'Authorization: Bearer <VX_API_TOKEN> required',
    );
  };
}

const LIVE_ARTIFACT_PREVIEW = /^\/api\/live-artifacts\/[^/]+\/preview$/;
const NULL_ORIGIN_READS = [
  /^\/api\/projects\/[^/]+\/raw\//,
  /^\/api\/codex-pets\/[^/]+\/spritesheet$/,
  /^\/api\/skills\/[^/]+\/assets\//,
];
const PORTLESS_LOOPBACK_ORIGIN = /^https?:\/\/(?:127\.0\.0\.1|localhost|\[::1\])$/;

export interface BrowserGateOptions {
  /** The port at the moment of the request: 0 until the server listens. */
  currentPort: () => number;
  bindHost: string;
  extraOrigins: readonly string[];
  env?: NodeJS.ProcessEnv;
}

/** Refuses what a browser sends on behalf of foreign pages. */
export function browserOriginGate(options: BrowserGateOptions): RequestHandler {
  const { currentPort, bindHost, extraOrigins, env = process.env } = options;
  const knownHosts = new Set([bindHost.toLowerCase()]);
  for (const host of configuredAllowedHosts(extraOrigins)) {
    const name = parseHostHeader(host)?.hostname;
    if (name) knownHosts.add(name);
  }
  /** A foreign name that resolves to this machine makes a page same-origin, so no `Origin` is sent. */
  const isForeignHost = (header: string | undefined) => {
    const hostname = parseHostHeader(header)?.hostname;
    if (!hostname) return true;
    return (
      !isLoopbackOrPrivateLanHost(hostname) &&
      !isLoopbackHostname2(hostname) &&
      !knownHosts.has(hostname)
    );
  };

  return (request, response, next) => {
    const path = fullPath(request);
    if (LIVE_ARTIFACT_PREVIEW.test(path)) return next();
    const { origin, host } = request.headers;
    const isRead = request.method === 'GET' || request.method === 'HEAD';
    if (!origin) {
      const rebound =
        isRead &&
        path !== '/api/mcp/oauth/callback' &&
        // Other machines need the token, which such a page doesn't have.
        isLoopbackPeerAddress(request.socket.remoteAddress) &&
        isForeignHost(host);
      if (!rebound) return next();
      sendTextError(response, 403, 'cross-origin request rejected');
      return;
    }
    if (origin === 'null') {
      if (request.method === 'GET' && NULL_ORIGIN_READS.some((read) => read.test(path))) {
        return next();
      }
      sendTextError(response, 403, 'Origin: null not allowed for this route');
      return;
    }
    const port = currentPort();
    if (port === 0) {
      sendTextError(response, 403, 'Server initializing');
      return;
    }
    const access: BrowserAccess = { ports: allowedBrowserPorts(port, env), bindHost, extraOrigins };
    if (isAllowedBrowserOrigin(origin, host, access)) return next();
    if (request.method === 'GET' && PORTLESS_LOOPBACK_ORIGIN.test(origin)) return next();
    sendTextError(response, 403, 'Cross-origin requests are not allowed');
  };
}

/** Stands before routes that only the daemon's own pages and local programs may call. */
export const sameOriginOnly =
  (port: { readonly current: number }): RequestHandler =>
  (request, response, next) => {
    if (isLocalSameOrigin(request, port.current)) return next();
    sendTextError(response, 403, 'cross-origin request rejected');
  };

/** True when a request comes from the daemon's own pages, or from no browser page at all. */
export function isLocalSameOrigin(
  request: Pick<Request, 'headers'>,
  port: number,
  env: NodeJS.ProcessEnv = process.env,
): boolean {
  const extraOrigins = configuredAllowedOrigins(env);
  const access: BrowserAccess = {
    ports: allowedBrowserPorts(port, env),
    bindHost: env['VX_BIND_HOST'] || '127.0.0.1',
    extraOrigins,
  };
  const { origin, host } = request.headers;
  if (!origin) return isAllowedBrowserHost(host, access);
  return (
    isAllowedBrowserHost(host, access, configuredAllowedHosts(extraOrigins)) &&
    isAllowedBrowserOrigin(origin, host, access)
  );
}
