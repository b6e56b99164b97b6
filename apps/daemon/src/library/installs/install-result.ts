/*
 * Holds the result type and small helpers that the installers share, so that refusals are returned
 * as values instead of thrown.
 */
import { stat } from 'node:fs/promises';

export type InstallResult = { ok: true; dir: string } | { ok: false; error: string };

/** The file that a folder must hold at its top. */
export type Manifest = 'SKILL.md' | 'DESIGN.md';

export const refused = (error: string): InstallResult => ({ ok: false, error });

export function alreadyInstalled(manifest: Manifest, name: string): InstallResult {
  const kind = manifest === 'SKILL.md' ? 'skill' : 'design system';
  return refused(`A ${kind} named "${name}" is already installed`);
}

/**
 * `stat` follows links, so a link to a file counts; a failing lookup counts as no file.
 */
export const isFile = async (path: string): Promise<boolean> =>
  (await stat(path).catch(() => undefined))?.isFile() ?? false;
