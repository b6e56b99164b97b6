import { closeSync, openSync, readdirSync, readSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { existingDirectories, isExecutableFile, safeRealpath } from './file-checks.ts';
import { type Machine, thisMachine } from './machine.ts';

export interface CodexNativeSearch {
  path: string | null;
  /** Folders that the native program wants in front of its `PATH`. */
  childPathPrepend: string[];
  /**
   * Set only when no native program was found and the wrapper's head mentions Node or Codex; an
   * unreadable wrapper gives null.
   */
  diagnostic: string | null;
}

const WRAPPER_HEAD_BYTES = 64_000;

const TARGET_TRIPLES: Readonly<Record<string, string>> = {
  'darwin-arm64': 'aarch64-apple-darwin',
  'darwin-x64': 'x86_64-apple-darwin',
  'linux-arm64': 'aarch64-unknown-linux-musl',
  'linux-x64': 'x86_64-unknown-linux-musl',
  'win32-arm64': 'aarch64-pc-windows-msvc',
  'win32-x64': 'x86_64-pc-windows-msvc',
};

export const codexNativePackageSuffix = ({ platform, arch }: Machine) => `${platform}-${arch}`;

/**
 * A machine outside the table gets its suffix back, so `freebsd-x64` is searched as
 * `vendor/freebsd-x64` instead of failing.
 */
export function codexNativeTargetTriple(machine: Machine): string {
  const suffix = codexNativePackageSuffix(machine);
  return TARGET_TRIPLES[suffix] ?? suffix;
}

/** The native Codex behind its wrapper script, which may need a `node` that isn't on the path. */
export function tryResolveCodexNativeBinary(
  wrapperPath: string,
  machine: Machine = thisMachine(),
): CodexNativeSearch {
  for (const root of codexSearchRoots(wrapperPath)) {
    for (const { path, pathFolder } of codexNativeCandidates(root, machine)) {
      if (!isExecutableFile(path, machine.platform)) continue;
      return { path, childPathPrepend: existingDirectories([pathFolder]), diagnostic: null };
    }
  }
  const sought = `${codexNativePackageSuffix(machine)}/${codexNativeTargetTriple(machine)}`;
  const diagnostic = looksLikeCodexNodeWrapper(wrapperPath)
    ? `Codex native binary was not found for ${sought}; falling back to wrapper ${wrapperPath}. Set CODEX_BIN to a native Codex binary if this wrapper cannot launch from a GUI environment.`
    : null;
  return { path: null, childPathPrepend: [], diagnostic };
}

/** The ancestors of the path as it is written, then those of the file it leads to. */
export function codexSearchRoots(wrapperPath: string): string[] {
  // The set keeps the order of insertion, so the nearest folders of the written path come first
  // and ancestors shared with the real path are searched once.
  const roots = new Set<string>();
  for (const path of [wrapperPath, safeRealpath(wrapperPath)]) {
    if (path === null) continue;
    // The file system root is its own parent, which ends the climb; the root itself is not added.
    for (let folder = dirname(path); folder !== dirname(folder); folder = dirname(folder)) {
      roots.add(folder);
    }
  }
  return [...roots];
}

export function codexNativeCandidates(
  root: string,
  machine: Machine,
): { path: string; pathFolder: string }[] {
  const scope = join(root, 'node_modules', '@openai');
  const vendor = join('vendor', codexNativeTargetTriple(machine));
  // The package named for this machine is tried first, even when the folder can't be listed; the
  // set drops its second mention.
  const packages = new Set([
    `codex-${codexNativePackageSuffix(machine)}`,
    ...entriesOf(scope).filter((name) => name.startsWith('codex-')),
  ]);
  return [...packages].flatMap((name) =>
    [
      join(vendor, 'codex', 'codex'),
      join(vendor, 'codex', 'codex.exe'),
      'codex',
      join('bin', 'codex'),
      join('vendor', 'codex'),
      'codex.exe',
      join('bin', 'codex.exe'),
    ].map((program) => ({
      path: join(scope, name, program),
      pathFolder: join(scope, name, vendor, 'path'),
    })),
  );
}

/**
 * A root without this folder is an ordinary case and just adds no names.
 */
function entriesOf(folder: string): string[] {
  try {
    return readdirSync(folder);
  } catch {
    return [];
  }
}

export function looksLikeCodexNodeWrapper(path: string): boolean {
  let file: number | undefined;
  try {
    file = openSync(path, 'r');
    const head = Buffer.alloc(WRAPPER_HEAD_BYTES);
    const length = readSync(file, head, 0, head.length, 0);
    // Decodes only the bytes that were read, since a short file leaves the rest of the buffer
    // zero. A first line such as `#!/usr/bin/env node` is enough to match.
    return /node|@openai\/codex|codex-/i.test(head.toString('utf8', 0, length));
  } catch {
    return false;
  } finally {
    if (file !== undefined) closeSync(file);
  }
}
