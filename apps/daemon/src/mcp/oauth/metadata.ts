import { type FetchLimits, fetchWithin } from '@vantrel/platform/fetch-within';
import { isRecord, textOf } from '@vantrel/platform/records';
import { sameOrigin, webUrl } from '../../http/origins.ts';

/** A run's start waits for some of these requests. */
export const REQUEST_LIMITS: FetchLimits = { timeoutMs: 15_000, maxBytes: 1024 * 1024 };

/** What an MCP server says of its own protection. */
export interface ProtectedResource {
  authServer?: string | undefined;
  scope?: string | undefined;
  resource?: string | undefined;
}

export interface AuthServer {
  issuer: string;
  authorizationEndpoint: string;
  tokenEndpoint: string;
  registrationEndpoint?: string | undefined;
  scope?: string | undefined;
}

export async function discoverProtectedResource(
  serverUrl: string,
): Promise<ProtectedResource | undefined> {
  for (const url of wellKnownUrls(serverUrl, ['oauth-protected-resource'])) {
    const document = await fetchDocument(url);
    if (!document) continue;
    const servers = document['authorization_servers'];
    return {
      authServer: Array.isArray(servers) ? textOf(servers[0]) : undefined,
      scope: scopeOf(document),
      resource: textOf(document['resource']),
    };
  }
  return undefined;
}

export async function discoverAuthServer(issuer: string): Promise<AuthServer | undefined> {
  const names = ['oauth-authorization-server', 'openid-configuration'];
  for (const url of wellKnownUrls(issuer, names)) {
    const document = await fetchDocument(url);
    // The user's browser is sent to the first of these, so it must not be able to run anything.
    const authorizationEndpoint = webUrl(document?.['authorization_endpoint'])?.href;
    const tokenEndpoint = webUrl(document?.['token_endpoint'])?.href;
    if (!document || !authorizationEndpoint || !tokenEndpoint) continue;
    const named = textOf(document['issuer']);
    return {
      // Another service's name would bring that service's client secret to these endpoints.
      issuer: named && sameOrigin(named, url) ? named : issuer,
      authorizationEndpoint,
      tokenEndpoint,
      registrationEndpoint: webUrl(document['registration_endpoint'])?.href,
      scope: scopeOf(document),
    };
  }
  return undefined;
}

/** Where the documents of a service may lie: first those for its path, then those of its host. */
function wellKnownUrls(service: string, names: readonly string[]): Set<string> {
  const url = webUrl(service);
  if (!url) return new Set();
  const paths = [url.pathname.replace(/\/+$/, ''), ''];
  return new Set(
    paths.flatMap((path) => names.map((name) => `${url.origin}/.well-known/${name}${path}`)),
  );
}

/** A service without such a document is no failure. */
async function fetchDocument(url: string): Promise<Record<string, unknown> | undefined> {
  try {
    const headers = { accept: 'application/json' };
    const answer = await fetchWithin(url, { headers }, REQUEST_LIMITS);
    const document = answer.ok ? answer.json() : undefined;
    return isRecord(document) ? document : undefined;
  } catch {
    return undefined;
  }
}

function scopeOf({ scopes_supported: scopes }: Record<string, unknown>): string | undefined {
  return Array.isArray(scopes) ? textOf(scopes.join(' ')) : undefined;
}
