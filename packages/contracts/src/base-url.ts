/** `forbidden` marks a well-formed address whose host may not be reached. */
export type BaseUrlCheck =
  | { parsed: URL; error?: undefined; forbidden?: undefined }
  | { error: string; forbidden?: true; parsed?: undefined };

/**
 * Decides whether a model provider's base URL may be used. Hosts are judged as written: names are
 * not resolved, this machine is always allowed. Never throws.
 */
export function validateBaseUrl(baseUrl: unknown): BaseUrlCheck {
  const parsed = parseUrl(baseUrl);
  if (!parsed) return { error: 'Invalid baseUrl' };
  if (parsed.protocol !== 'http:' && parsed.protocol !== 'https:') {
    return { error: 'Only http/https allowed' };
  }
  const host = parsed.hostname.toLowerCase();
  if (!isLoopbackApiHost(host) && isBlockedExternalApiHostname(host)) {
    return { error: 'Internal IPs blocked', forbidden: true };
  }
  return { parsed };
}

export function isLoopbackApiHost(host: string): boolean {
  const name = normalizeBracketedIpv6(host);
  return name === 'localhost' || name === '::1' || isLoopbackIpv4(ipv4MappedToDotted(name) ?? name);
}

/** Whether the host is a literal address of a private, shared, link-local or reserved range. */
export function isBlockedExternalApiHostname(host: string): boolean {
  const name = normalizeBracketedIpv6(host);
  return (
    name === '::' ||
    UNIQUE_LOCAL_IPV6.test(name) ||
    LINK_LOCAL_IPV6.test(name) ||
    isBlockedIpv4(ipv4MappedToDotted(name) ?? name)
  );
}

const UNIQUE_LOCAL_IPV6 = /^f[cd][0-9a-f]{2}:/i;
const LINK_LOCAL_IPV6 = /^fe[89ab][0-9a-f]:/i;
const IPV4_MAPPED_PREFIX = '::ffff:';

function parseUrl(value: unknown): URL | undefined {
  try {
    return new URL(withoutTrailing(String(value), '/'));
  } catch {
    // Not an absolute URL, or a value that has no text form.
    return undefined;
  }
}

export function normalizeBracketedIpv6(host: string): string {
  const bare = host.startsWith('[') && host.endsWith(']') ? host.slice(1, -1) : host;
  return withoutTrailing(bare.toLowerCase(), '.');
}

/** A leading zero doesn't mean octal here: "010" is ten. */
export function parseIpv4(text: string): [number, number, number, number] | undefined {
  const parts = text.split('.');
  if (!parts.every((part) => /^[0-9]{1,3}$/.test(part))) return undefined;
  const [a, b, c, d, ...rest] = parts.map(Number);
  if (a === undefined || b === undefined || c === undefined || d === undefined) return undefined;
  return rest.length === 0 && Math.max(a, b, c, d) <= 255 ? [a, b, c, d] : undefined;
}

/** The IPv4 address inside an IPv4-mapped IPv6 one, which URL parsers write as two hex groups. */
export function ipv4MappedToDotted(host: string): string | undefined {
  const name = normalizeBracketedIpv6(host);
  if (!name.startsWith(IPV4_MAPPED_PREFIX)) return undefined;
  const rest = name.slice(IPV4_MAPPED_PREFIX.length);
  if (parseIpv4(rest)) return rest;
  const groups = /^([0-9a-f]{1,4}):([0-9a-f]{1,4})$/.exec(rest)?.slice(1);
  return groups
    ?.map((group) => Number.parseInt(group, 16))
    .flatMap((group) => [group >> 8, group & 0xff])
    .join('.');
}

function isLoopbackIpv4(text: string): boolean {
  return parseIpv4(text)?.[0] === 127;
}

function isBlockedIpv4(text: string): boolean {
  const address = parseIpv4(text);
  if (!address) return false;
  const [a, b] = address;
  return (
    a === 0 ||
    a === 10 ||
    (a === 100 && b >= 64 && b <= 127) ||
    (a === 169 && b === 254) ||
    (a === 172 && b >= 16 && b <= 31) ||
    (a === 192 && b === 168) ||
    a >= 224
  );
}

/** A loop, because a pattern anchored at the end takes quadratic time on long runs. */
function withoutTrailing(text: string, character: string): string {
  let end = text.length;
  while (end > 0 && text[end - 1] === character) end -= 1;
  return text.slice(0, end);
}
