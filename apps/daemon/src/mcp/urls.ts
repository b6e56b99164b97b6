/** The URL that a text names, when it is a page or service of the web. */
export function webUrl(value: unknown): URL | undefined {
  const url = typeof value === 'string' ? URL.parse(value) : null;
  return url && (url.protocol === 'http:' || url.protocol === 'https:') ? url : undefined;
}

export function sameOrigin(one: string, other: string): boolean {
  const origin = webUrl(one)?.origin;
  return origin !== undefined && origin === webUrl(other)?.origin;
}
