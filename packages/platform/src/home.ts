import { isAbsolute, join } from 'node:path';
import { trimmed } from './records.ts';

/** The path with a leading "~", "$HOME" or "${HOME}" replaced by the home folder. */
export function expandHomePrefix(path: string, home: string): string {
  return path.replace(/^(?:~|\$HOME|\$\{HOME\})(?=$|[/\\])/, () => home);
}

/** A folder setting as an absolute path: "~" and "~/x" lie in `home`; null for a relative path. */
export function resolveUserScopedHome(raw: unknown, home: string): string | null {
  const path = trimmed(raw);
  if (path === '~') return home;
  if (path.startsWith('~/') || path.startsWith('~\\')) return join(home, path.slice(2));
  return isAbsolute(path) ? path : null;
}
