import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { ProjectMetadata } from '@vantrel/contracts/projects';
import { listFiles } from './listing.ts';
import { isTextualMime } from './mime.ts';
import { resolveProjectDir } from './paths.ts';

const DEFAULT_MATCHES = 200;
const MAX_MATCHES = 1000;
const MAX_SNIPPET_LENGTH = 220;

export type ProjectSearchMatch = {
  file: string;
  /** From 1. */
  line: number;
  snippet: string;
};

export type SearchOptions = {
  max?: number;
  /** A project-relative name in which "*" stands for any run of characters, "/" included. */
  pattern?: string | null;
  metadata?: ProjectMetadata | null;
};

/** Finds the lines of a project's text files that hold the query, literally and in any case. */
export async function searchProjectFiles(
  projectsRoot: string,
  projectId: string,
  query: string,
  { max, pattern, metadata }: SearchOptions = {},
): Promise<ProjectSearchMatch[]> {
  const limit = Math.min(Number(max) || DEFAULT_MATCHES, MAX_MATCHES);
  const folder = resolveProjectDir(projectsRoot, projectId, metadata);
  const wanted = new RegExp(RegExp.escape(query), 'i');
  const matches: ProjectSearchMatch[] = [];
  for (const { name, mime } of await listFiles(projectsRoot, projectId, { metadata })) {
    if (!isTextualMime(mime) || (pattern && !matchesPattern(name, pattern))) continue;
    // A file that has vanished or can't be read holds no matches.
    const text = await readFile(join(folder, name), 'utf8').catch(() => '');
    for (const [index, line] of text.split('\n').entries()) {
      if (!wanted.test(line)) continue;
      matches.push({ file: name, line: index + 1, snippet: snippetOf(line) });
      if (matches.length >= limit) return matches;
    }
  }
  return matches;
}

/** In linear time, whatever the pattern: each literal piece is taken at its first place. */
export function matchesPattern(name: string, pattern: string): boolean {
  const [first = '', ...others] = pattern.split('*');
  const last = others.pop();
  if (last === undefined) return name === first;
  if (!name.startsWith(first)) return false;
  let position = first.length;
  for (const piece of others) {
    const found = name.indexOf(piece, position);
    if (found < 0) return false;
    position = found + piece.length;
  }
  return name.length - last.length >= position && name.endsWith(last);
}

function snippetOf(line: string): string {
  return line.length > MAX_SNIPPET_LENGTH ? `${line.slice(0, MAX_SNIPPET_LENGTH)}…` : line;
}
