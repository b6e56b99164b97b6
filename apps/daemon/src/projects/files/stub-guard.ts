import { lstat, readdir, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord, textOf } from '@vantrel/platform/records';
import { artifactManifestNameFor } from './manifest-files.ts';

export const STUB_GUARDED_MANIFEST_KINDS: readonly string[] = ['html', 'deck'];

/** Stands in a file name for an identifier without a letter or digit that a slug can keep. */
const EMPTY_SLUG_FALLBACK_NAME = 'artifact';

export type ArtifactStubGuardConfig = {
  mode: 'warn' | 'reject' | 'off';
  /** The least share of the largest earlier version that a new body must keep. */
  minRetainedRatio: number;
  /** Earlier versions smaller than this are not worth guarding. */
  minPriorBytes: number;
};

export const DEFAULT_ARTIFACT_STUB_GUARD_CONFIG: ArtifactStubGuardConfig = {
  mode: 'warn',
  minRetainedRatio: 0.2,
  minPriorBytes: 4096,
};

export type PriorArtifact = { name: string; size: number };

export type StubGuardWarning = {
  code: 'ARTIFACT_REGRESSION';
  message: string;
  identifier: string;
  newSize: number;
  priorSize: number;
  priorName: string;
};

export type StubGuardOutcome =
  { outcome: 'pass' } | { outcome: 'warn' | 'reject'; warning: StubGuardWarning };

/** A write that was refused because it would replace a designed artifact by a placeholder. */
export class ArtifactRegressionError extends Error {
  readonly code = 'ARTIFACT_REGRESSION';
  readonly identifier: string;
  readonly newSize: number;
  readonly priorSize: number;
  readonly priorName: string;

  constructor(warning: StubGuardWarning) {
    super(warning.message);
    this.name = 'ArtifactRegressionError';
    this.identifier = warning.identifier;
    this.newSize = warning.newSize;
    this.priorSize = warning.priorSize;
    this.priorName = warning.priorName;
  }
}

export function readArtifactStubGuardConfigFromEnv(
  env: NodeJS.ProcessEnv = process.env,
): ArtifactStubGuardConfig {
  const defaults = DEFAULT_ARTIFACT_STUB_GUARD_CONFIG;
  const mode = env['VX_ARTIFACT_STUB_GUARD']?.toLowerCase();
  const ratio = Number(env['VX_ARTIFACT_STUB_GUARD_MIN_RATIO']);
  const bytes = Number(env['VX_ARTIFACT_STUB_GUARD_MIN_PRIOR_BYTES']);
  return {
    mode: mode === 'warn' || mode === 'reject' || mode === 'off' ? mode : defaults.mode,
    minRetainedRatio: ratio > 0 && ratio <= 1 ? ratio : defaults.minRetainedRatio,
    minPriorBytes: Number.isInteger(bytes) && bytes > 0 ? bytes : defaults.minPriorBytes,
  };
}

/** Compares a new body with the earlier versions of the artifact in its folder. Never raises. */
export async function evaluateArtifactStubGuard({
  scanDir,
  identifier,
  newSize,
  config,
}: {
  scanDir: string;
  identifier: string;
  newSize: number;
  config: ArtifactStubGuardConfig;
}): Promise<StubGuardOutcome> {
  if (config.mode === 'off' || !identifier) return { outcome: 'pass' };
  const priors = await findPriorArtifactSiblings(scanDir, identifier);
  return classifyArtifactStubGuard(priors, identifier, newSize, config);
}

export function classifyArtifactStubGuard(
  priors: readonly PriorArtifact[],
  identifier: string,
  newSize: number,
  config: ArtifactStubGuardConfig,
): StubGuardOutcome {
  if (config.mode === 'off' || !identifier) return { outcome: 'pass' };
  const [first, ...others] = priors;
  if (!first) return { outcome: 'pass' };
  const largest = others.reduce((best, prior) => (prior.size > best.size ? prior : best), first);
  if (largest.size < config.minPriorBytes || newSize >= largest.size * config.minRetainedRatio) {
    return { outcome: 'pass' };
  }
  return { outcome: config.mode, warning: buildWarning(identifier, newSize, largest) };
}

export function buildWarning(
  identifier: string,
  newSize: number,
  prior: PriorArtifact,
): StubGuardWarning {
  return {
    code: 'ARTIFACT_REGRESSION',
    message:
      `New artifact body for identifier "${identifier}" is ${newSize} bytes, but the largest ` +
      `prior sibling "${prior.name}" is ${prior.size} bytes. This pattern usually means the agent ` +
      'emitted a placeholder instead of the full document. Set VX_ARTIFACT_STUB_GUARD=warn to ' +
      'record the warning without rejecting, or =off to disable the guard entirely.',
    identifier,
    newSize,
    priorSize: prior.size,
    priorName: prior.name,
  };
}

/** Earlier versions of the artifact, the file about to be overwritten among them. */
export async function findPriorArtifactSiblings(
  folder: string,
  identifier: string,
): Promise<PriorArtifact[]> {
  if (!identifier) return [];
  const tokens = [identifier, slugifyArtifactIdentifier(identifier) || EMPTY_SLUG_FALLBACK_NAME];
  const versionName = new RegExp(`^(${tokens.map(RegExp.escape).join('|')})(-\\d+)?\\.html?$`);
  // What can't be read is no earlier version: the guard must not fail a write.
  const entries = await readdir(folder, { withFileTypes: true }).catch(() => []);
  const priors: PriorArtifact[] = [];
  for (const entry of entries) {
    if (!entry.isFile() || !versionName.test(entry.name)) continue;
    const stored = await readSidecarIdentifier(folder, entry.name);
    const candidates = stored === null ? legacyCandidateIdentifiers(entry.name) : [stored];
    if (!candidates.some((candidate) => artifactIdentifiersMatch(identifier, candidate))) continue;
    const found = await lstat(join(folder, entry.name)).catch(() => undefined);
    if (found) priors.push({ name: entry.name, size: found.size });
  }
  return priors;
}

export async function readSidecarIdentifier(
  folder: string,
  fileName: string,
): Promise<string | null> {
  try {
    const text = await readFile(join(folder, artifactManifestNameFor(fileName)), 'utf8');
    const manifest: unknown = JSON.parse(text);
    const metadata = isRecord(manifest) ? manifest['metadata'] : undefined;
    return (isRecord(metadata) && textOf(metadata['identifier'])) || null;
  } catch {
    return null; // without a readable manifest the file's name has to tell
  }
}

/** What a file without a manifest may be a version of: "page-2.html" of "page-2" or of "page". */
export function legacyCandidateIdentifiers(fileName: string): string[] {
  const names = [fileName.replace(/\.html?$/, ''), fileName.replace(/-\d+\.html?$/, '')];
  return [...new Set(names)].filter((name) => name !== '' && name !== fileName);
}

/** Two spellings match only through a slug: "Landing Page" is landing-page, not "LANDING PAGE". */
export function artifactIdentifiersMatch(identifier: string, candidate: string): boolean {
  if (identifier === candidate) return true;
  const slug = slugifyArtifactIdentifier(identifier);
  if (!slug || slug !== slugifyArtifactIdentifier(candidate)) return false;
  return identifier === slug || candidate === slug;
}

export function slugifyArtifactIdentifier(identifier: string): string {
  return identifier
    .toLowerCase()
    .replace(/[^a-z0-9_-]+/g, '-')
    .replace(/^-+/, '')
    .replace(/(?<!-)-+$/, '')
    .slice(0, 60);
}
