import { readdir, readlink, realpath, stat } from 'node:fs/promises';
import { dirname, join, normalize, resolve } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { isInside } from '@vantrel/platform/files';
import { inTurn } from '@vantrel/platform/in-turn';
import { runCommand } from '@vantrel/platform/processes';
import { inScratchFolder, moveFolder } from '../folders/scratch-folder.ts';
import {
  alreadyInstalled,
  type InstallResult,
  isFile,
  type Manifest,
  refused,
} from './install-result.ts';

const GITHUB_URL_RE = /^https:\/\/github\.com\/[a-zA-Z0-9_.-]+\/[a-zA-Z0-9_.-]+\/?$/;
const SAFE_NAME_RE = /^[a-zA-Z0-9_.-]+$/;
const MAX_NAME_LENGTH = 64;
const CLONE_TIMEOUT_MS = 60_000;
const MAX_GIT_OUTPUT_BYTES = 256 * 1024;

/** The folder that a repository is installed into. */
export function sanitizeRepoName(url: string, now = Date.now()): string {
  const name =
    url
      .replace(/\/+$/, '')
      .split('/')
      .at(-1)
      ?.replace(/\.git$/, '') ?? '';
  return SAFE_NAME_RE.test(name) ? name.slice(0, MAX_NAME_LENGTH) : `skill-${now}`;
}

export async function installFromGithub2(
  url: unknown,
  userDir: string,
  manifest: Manifest,
  shippedNames: readonly string[] = [],
): Promise<InstallResult> {
  if (typeof url !== 'string' || !GITHUB_URL_RE.test(url)) {
    return refused('Invalid GitHub URL. Expected https://github.com/<owner>/<repo>');
  }
  const name = sanitizeRepoName(url);
  const destination = join(userDir, name);
  if (shippedNames.includes(name) || (await isFolder(destination))) {
    return alreadyInstalled(manifest, name);
  }
  // Not below the user's library, where a half-made clone would be listed.
  return inScratchFolder(dirname(userDir), async (folder) => {
    const clone = join(folder, name);
    const problem = (await cloneRepository(url, clone)) ?? (await checkClone(clone, manifest));
    if (problem) return refused(problem);
    return inTurn(`library ${userDir}`, async () => {
      if (await isFolder(destination)) return alreadyInstalled(manifest, name);
      await moveFolder(clone, destination);
      return { ok: true, dir: destination };
    });
  });
}

/** Gives what went wrong, if anything did. */
async function cloneRepository(url: string, destination: string): Promise<string | undefined> {
  const result = await runCommand('git', ['clone', '--depth', '1', url, destination], {
    // Nobody is there to type a password, and the messages are read below.
    env: { ...process.env, GIT_TERMINAL_PROMPT: '0', LC_ALL: 'C' },
    timeoutMs: CLONE_TIMEOUT_MS,
    maxOutputBytes: MAX_GIT_OUTPUT_BYTES,
  });
  if (result.code === 0 && !result.error) return undefined;
  const reason = result.error
    ? failureMessage(result.error)
    : result.timedOut
      ? `no answer within ${CLONE_TIMEOUT_MS / 1000} seconds`
      : gitFailure(result.stderr);
  return `git clone failed: Error: ${reason || 'git ended without a message'}`;
}

/** The line of git's error output that says why; the first ones only tell what it tried. */
export function gitFailure(stderr: string): string {
  const lines = stderr
    .split(/[\r\n]+/)
    .map((line) => line.trim())
    .filter(Boolean);
  return lines.find((line) => /^(?:fatal|error):/.test(line)) ?? lines.at(-1) ?? '';
}

async function checkClone(clone: string, manifest: Manifest): Promise<string | undefined> {
  if (!(await isFile(join(clone, manifest)))) {
    return `Repository does not contain a ${manifest} file`;
  }
  return (await holdsLinkOutside(await realpath(clone)))
    ? 'Repository contains links that leave its folder'
    : undefined;
}

/** A link that leads out would hand any file of the user to agents and pages. */
async function holdsLinkOutside(folder: string): Promise<boolean> {
  const entries = await readdir(folder, { recursive: true, withFileTypes: true });
  for (const entry of entries) {
    if (!entry.isSymbolicLink()) continue;
    const link = join(entry.parentPath, entry.name);
    const target = await realpath(link).catch(() => missingTarget(link));
    if (target === undefined || !isInside(folder, target)) return true;
  }
  return false;
}

/**
 * Where a link leads that finds nothing yet. None for a way back up behind a name, which may be a
 * link itself.
 */
async function missingTarget(link: string): Promise<string | undefined> {
  const target = await readlink(link);
  return normalize(target) === target ? resolve(dirname(link), target) : undefined;
}

const isFolder = async (path: string) =>
  (await stat(path).catch(() => undefined))?.isDirectory() ?? false;
