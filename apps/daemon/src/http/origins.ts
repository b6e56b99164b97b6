/*
 * Parses Host headers, origins and peer addresses, and decides which of them count as local or
 * configured. The parsers return undefined for text they can't use, and the checks built on them
 * then answer false. Callers gather ports, bind host and extra origins into a `BrowserAccess`,
 * against which origin and host are tested separately.
 */
import { isIPv4 } from 'node:net';

/** The authority that a Host header names, as the URL standard reads it. */
export interface ParsedHost {
  /**
   * In lower case, with the brackets kept around an IPv6 address, as in `[::1]`.
   */
  hostname: string;
  /**
   * Leaves out port 80, the default of http: `localhost:80` gives `localhost` here and `80` as
   * `port`.
   */
  host: string;
  port: string;
}

export function parseHostHeader(header: string | undefined): ParsedHost | undefined {
  const value = header?.trim();
  if (!value) return undefined;
  const url = URL.parse(`http://${value}`);
  if (!url) return undefined;
  return { hostname: url.hostname, host: url.host, port: url.port || '80' };
}

export function isPrivateIpv4(host: string): boolean {
  const parts = host.split('.');
  // Exactly four decimal parts of at most 255 are needed, so a name such as `10.example.com` is
  // not taken for an address.
  if (parts.length !== 4 || !parts.every((part) => /^\d+$/.test(part) && Number(part) <= 255)) {
    return false;
  }
  const [first = 0, second = 0] = parts.map(Number);
  return (
    first === 10 ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 192 && second === 168) ||
    (first === 169 && second === 254)
  );
}

/**
 * IPv6 forms stand here with and without brackets, because `URL` keeps the brackets in `hostname`.
 */
const LOCAL_HOST_NAMES = new Set([
  'localhost',
  '127.0.0.1',
  '::1',
  '[::1]',
  '0.0.0.0',
  '::',
  '[::]',
]);

export function isLoopbackOrPrivateLanHost(hostname: string): boolean {
  const name = hostname.toLowerCase();
  return LOCAL_HOST_NAMES.has(name) || isPrivateIpv4(name);
}

/**
 * The `isIPv4` test matters: by the prefix alone, a name like `127.example.com` would count as
 * loopback.
 */
const isLoopbackAddress = (name: string) =>
  name === '::1' || name === '0:0:0:0:0:0:0:1' || (isIPv4(name) && name.startsWith('127.'));

export function isLoopbackHostname2(hostname: string): boolean {
  // Brackets and one final dot are dropped, so `[::1]` and `LOCALHOST.` both match.
  const name = hostname.toLowerCase().replace(/^\[/, '').replace(/\]$/, '').replace(/\.$/, '');
  return name === 'localhost' || isLoopbackAddress(name);
}

export function isLoopbackPeerAddress(address: string | undefined): boolean {
  // A missing address becomes the empty text, which is not loopback.
  const name = (address ?? '').trim().toLowerCase().replace(/^\[/, '').replace(/\]$/, '');
  return isLoopbackAddress(name.startsWith('::ffff:') ? name.slice('::ffff:'.length) : name);
}

/** The URL that a text names, when it is a page or service of the web. */
export function webUrl(value: unknown): URL | undefined {
  const url = typeof value === 'string' ? URL.parse(value) : null;
  return url?.protocol === 'http:' || url?.protocol === 'https:' ? url : undefined;
}

/**
 * Two texts that are no web URLs are not the same origin, even when they are equal.
 */
export function sameOrigin(one: string, other: string): boolean {
  const origin = webUrl(one)?.origin;
  return origin !== undefined && origin === webUrl(other)?.origin;
}

/** `VX_ALLOWED_ORIGINS`, each item reduced to its origin; a bad item is an error. */
export function configuredAllowedOrigins(env: NodeJS.ProcessEnv = process.env): string[] {
  return (env['VX_ALLOWED_ORIGINS'] ?? '')
    .split(',')
    .map((item) => item.trim())
    .filter((item) => item !== '')
    .map((item) => {
      const url = webUrl(item);
      if (!url) {
        throw new Error('VX_ALLOWED_ORIGINS only supports http:// and https:// origins');
      }
      return url.origin;
    });
}

/**
 * Throws on an item that is no URL, so it expects origins that were already checked.
 */
export const configuredAllowedHosts = (origins: readonly string[]): string[] =>
  origins.map((origin) => new URL(origin).host);

export function allowedBrowserPorts(port: number, env: NodeJS.ProcessEnv = process.env): number[] {
  const ports = port === 0 ? [] : [port];
  // An unset or non-numeric value gives NaN, which the next line skips like 0. Ports 7456 and 3000
  // give `[7456, 3000]`, equal ones a single entry.
  const webPort = Number(env['VX_WEB_PORT']);
  if (webPort && webPort !== port) ports.push(webPort);
  return ports;
}

/** Where a daemon may be reached, as the origin checks need it. */
export interface BrowserAccess {
  ports: readonly number[];
  bindHost: string;
  extraOrigins: readonly string[];
}

/**
 * Pairs each port with each of the four names: two ports give eight entries.
 */
const explicitHosts = ({ ports, bindHost }: BrowserAccess) =>
  ports.flatMap((port) =>
    ['127.0.0.1', 'localhost', '[::1]', bindHost].map((host) => `${host}:${port}`),
  );

export function isAllowedBrowserOrigin(
  origin: string,
  hostHeader: string | undefined,
  access: BrowserAccess,
): boolean {
  // A configured origin passes whatever the Host header says.
  if (access.extraOrigins.includes(origin)) return true;
  const url = webUrl(origin);
  if (!url) return false;
  const host = parseHostHeader(hostHeader);
  if (!host) return false;
  const named = explicitHosts(access);
  if (named.some((item) => origin === `http://${item}` || origin === `https://${item}`))
    return true;
  // `URL` leaves `port` empty for the default of the scheme, so 80 or 443 is put back before
  // comparing.
  const port = Number(url.port || (url.protocol === 'https:' ? 443 : 80));
  // A LAN address can't be listed beforehand, so it must equal the name in the Host header. The
  // ports of the two may differ: a page on 3000 may call 7456.
  return (
    access.ports.includes(port) &&
    url.hostname === host.hostname &&
    isLoopbackOrPrivateLanHost(url.hostname)
  );
}

export function isAllowedBrowserHost(
  hostHeader: string | undefined,
  access: BrowserAccess,
  extraHosts: readonly string[] = [],
): boolean {
  const host = parseHostHeader(hostHeader);
  if (!host) return false;
  // The two lists differ in form: extra hosts omit a default port, explicit ones name their port
  // in full.
  if (
    extraHosts.includes(host.host) ||
    explicitHosts(access).includes(`${host.hostname}:${host.port}`)
  ) {
    return true;
  }
  return access.ports.includes(Number(host.port)) && isLoopbackOrPrivateLanHost(host.hostname);
}

/** The authority of a Host header in lower case, or none when it is no plain authority. */
export function normalizeLocalAuthority(value: string | undefined): ParsedHost | undefined {
  const text = value?.trim();
  // Refused before parsing, since `URL` would read `user@localhost` as the host `localhost`.
  if (!text || /[\s/@,]/.test(text)) return undefined;
  const url = URL.parse(`http://${text}`);
  if (!url || url.username || url.password || url.pathname !== '/') return undefined;
  // `host` is rebuilt from this name below, so `localhost.:7456` becomes `localhost:7456`.
  const hostname = url.hostname.toLowerCase().replace(/\.$/, '');
  return {
    hostname,
    host: url.port ? `${hostname}:${url.port}` : hostname,
    port: url.port || '80',
  };
}

/** The origin that an Origin header names, when that is a page of this machine. */
export function localOriginFromHeader(value: string): string | undefined {
  const text = value.trim();
  if (!text || text === 'null' || text.includes(',')) return undefined;
  const url = webUrl(text);
  if (!url) return undefined;
  // `URL` gives a bare origin the path `/`, so that one is accepted; anything beyond an origin is
  // not.
  const plain = url.pathname === '/' && !url.search && !url.hash && !url.username && !url.password;
  return plain && isLoopbackHostname2(url.hostname) ? url.origin : undefined;
}
