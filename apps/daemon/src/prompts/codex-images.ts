import { lstatSync, mkdirSync, realpathSync } from 'node:fs';
import { basename, dirname, join, resolve } from 'node:path';
import type { ProjectMetadata } from '@vantrel/contracts/projects';
import {
  renderCodexImagegenOverride,
  shouldRenderCodexImagegenOverride,
} from '@vantrel/contracts/prompts/codex-imagegen';
import { RULE_SEPARATOR } from '@vantrel/contracts/prompts/markdown';
import { failureMessage } from '@vantrel/platform/failure-text';
import { isInside, isMissing } from '@vantrel/platform/files';
import { resolveUserScopedHome } from '@vantrel/platform/home';
import { IMAGE_MODELS } from '../media/models.ts';

/** Where Codex puts the images that it draws itself; nothing for a run that won't have it draw. */
export function resolveCodexGeneratedImagesDir(
  agentId: string,
  metadata: ProjectMetadata | undefined,
  env: Readonly<Record<string, string | undefined>>,
  home: string,
): string | undefined {
  if (!shouldRenderCodexImagegenOverride(agentId, metadata, IMAGE_MODELS)) return undefined;
  const given = env['CODEX_HOME']?.trim() || '~/.codex';
  return join(resolve(resolveUserScopedHome(given, home) ?? given), 'generated_images');
}

/** The folders that no agent may write into, each also by its real path. */
export function collectProtectedDirRoots(folders: readonly string[]): string[] {
  const roots = folders.filter((folder) => folder.trim()).map((folder) => resolve(folder));
  return [...new Set(roots.flatMap((root) => [root, realPathOf(root) ?? root]))];
}

function realPathOf(path: string): string | undefined {
  try {
    return realpathSync(path);
  } catch {
    // What doesn't exist has one name only.
    return undefined;
  }
}

/**
 * Creates the folder and gives its real path. Codex may write there, so one that leads into a
 * protected folder is refused; the log says why.
 */
export function validateCodexGeneratedImagesDir(
  folder: string | undefined,
  { protectedDirs }: { protectedDirs: readonly string[] },
): string | undefined {
  if (!folder) return undefined;
  try {
    const opened = openFolder(resolve(folder), collectProtectedDirRoots(protectedDirs));
    if ('path' in opened) return opened.path;
    console.warn(`[vx] codex generated_images allowlist skipped: ${opened.refusal}`);
  } catch (error) {
    console.warn(`[vx] codex generated_images allowlist mkdir failed: ${failureMessage(error)}`);
  }
  return undefined;
}

function openFolder(
  folder: string,
  protectedRoots: readonly string[],
): { path: string } | { refusal: string } {
  const trespass = (path: string, relation: 'is' | 'resolves') => {
    const root = protectedRoots.find((candidate) => isInside(candidate, path));
    return root && `${path} ${relation} inside protected root ${root}`;
  };
  const parent = dirname(folder);
  const refusal = trespass(folder, 'is') ?? notAFolder(folder) ?? trespass(parent, 'is');
  if (refusal) return { refusal };

  mkdirSync(parent, { recursive: true });
  const redirected = trespass(join(realpathSync(parent), basename(folder)), 'resolves');
  if (redirected) return { refusal: redirected };

  mkdirSync(folder, { recursive: true });
  // Another process may have put something else in its place.
  const path = realpathSync(folder);
  const replaced = notAFolder(folder) ?? trespass(path, 'resolves');
  return replaced ? { refusal: replaced } : { path };
}

function notAFolder(path: string): string | undefined {
  try {
    const found = lstatSync(path);
    if (found.isSymbolicLink()) return `${path} is a symlink`;
    return found.isDirectory() ? undefined : `${path} is not a directory`;
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
}

/** Tells Codex to draw the image itself, once it may read the folder that the image lands in. */
export function resolveGrantedCodexImagegenOverride(
  agentId: string,
  metadata: ProjectMetadata | undefined,
  codexGeneratedImagesDir: string | undefined,
): string {
  if (!codexGeneratedImagesDir) return '';
  // Whoever joins the sections puts the rule between them.
  return renderCodexImagegenOverride(agentId, metadata, IMAGE_MODELS).replace(RULE_SEPARATOR, '');
}
