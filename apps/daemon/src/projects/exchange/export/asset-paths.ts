/** Stands for the project while references are resolved; no request ever goes there. */
const PROJECT_ORIGIN = 'https://project.invalid';
const LEADS_ELSEWHERE = /^(?:https?:|data:|blob:|mailto:|tel:|#|\/)/i;

/** The project-relative path that a reference in the file `ownerFileName` leads to. */
export function resolveAssetPath(reference: string, ownerFileName: string): string | undefined {
  if (LEADS_ELSEWHERE.test(reference)) return undefined;
  const folder = ownerFileName.split('/').slice(0, -1).map(encodeURIComponent);
  const url = URL.parse(reference, `${[PROJECT_ORIGIN, ...folder].join('/')}/`);
  if (url?.origin !== PROJECT_ORIGIN) return undefined;
  try {
    return decodeURIComponent(url.pathname.replace(/^\/+/, ''));
  } catch {
    // A malformed percent escape names no file.
    return undefined;
  }
}
