export const AZURE_DEFAULT_API_VERSION = '2024-10-21';

/**
 * Appends a path to the base URL as a user typed it, after "/v1" unless the base names a version
 * itself. The base's query stays.
 */
export function appendVersionedApiPath(baseUrl: string, suffix: string): string {
  return withPath(baseUrl, (path) =>
    /\/v\d+(?:\/|$)/.test(path) ? path + suffix : `${path}/v1${suffix}`,
  ).href;
}

export interface AzureChatAddress {
  url: string;
  /** The base leads to Azure's versioned API, whose address names no deployment: the body must. */
  modelInBody: boolean;
  apiVersion: string | undefined;
}

/** Where a deployment's chat completions are; `model` is the deployment's name. */
export function azureChatAddress(
  baseUrl: string,
  model: string,
  apiVersion?: string,
): AzureChatAddress {
  const versioned = /\/openai\/v\d+(?:\/|$)/.test(withPath(baseUrl, (path) => path).pathname);
  const version = apiVersion?.trim() || (versioned ? undefined : AZURE_DEFAULT_API_VERSION);
  const deployment = versioned ? '' : `/openai/deployments/${pathSegment(model)}`;
  const url = withPath(baseUrl, (path) => `${path}${deployment}/chat/completions`);
  if (version) url.searchParams.set('api-version', version);
  else url.searchParams.delete('api-version');
  return { url: url.href, modelInBody: versioned, apiVersion: version };
}

/** `query` holds "alt" for streams, or the key where it isn't sent as a header. */
export function googleModelUrl(
  baseUrl: string,
  model: string,
  action: 'generateContent' | 'streamGenerateContent',
  query: Readonly<Record<string, string>> = {},
): string {
  return googleUrl(baseUrl, `/v1beta/models/${pathSegment(model)}:${action}`, query);
}

export function googleUrl(
  baseUrl: string,
  suffix: string,
  query: Readonly<Record<string, string>> = {},
): string {
  const url = withPath(baseUrl, (path) => path + suffix);
  for (const [name, value] of Object.entries(query)) url.searchParams.set(name, value);
  return url.href;
}

/** Users give Ollama's address with and without its "/api". */
export function ollamaChatUrl(baseUrl: string): string {
  return withPath(baseUrl, (path) => `${path.replace(/\/api$/, '')}/api/chat`).href;
}

/** The base URL with a new path, made from its own without trailing slashes. */
function withPath(baseUrl: string, change: (path: string) => string): URL {
  const url = new URL(baseUrl);
  let end = url.pathname.length;
  while (url.pathname[end - 1] === '/') end -= 1;
  url.pathname = change(url.pathname.slice(0, end));
  return url;
}

/** A lone surrogate can't be encoded; as a replacement character it names no model either. */
const pathSegment = (name: string) => encodeURIComponent(name.toWellFormed());
