/*
 * Checks artifact manifests against fixed lists and size limits and turns accepted ones into the
 * record to store. Input from a client and text read back from a manifest file go through the same
 * validation, which returns the first error it meets as a message. Only after it succeeds is a new
 * record built from the known fields, so that unknown ones are dropped. A file without a manifest
 * can get one inferred from its name instead. Nothing here touches the disk or keeps state between
 * calls.
 */
import { extname } from 'node:path';
import type { ArtifactManifest } from '@vantrel/contracts/projects';
import { isRecord, parseJson, textOf } from '@vantrel/platform/records';

/**
 * Written into each record and demanded when one is read back, so raising it makes manifests
 * stored earlier come back as null.
 */
export const MANIFEST_VERSION = 1;
/**
 * Kind, renderer and exports are each checked against their own list and not against one another.
 */
export const ALLOWED_KINDS = ['html', 'deck', 'markdown-document', 'svg', 'react-component'];
export const ALLOWED_RENDERERS = ['html', 'deck-html', 'markdown', 'svg', 'react-component'];
export const ALLOWED_EXPORTS = ['html', 'pdf', 'pptx', 'zip', 'md', 'svg'];
export const ALLOWED_STATUS = ['complete', 'streaming', 'error'];

const MAX_TYPE_LENGTH = 64;
export const MAX_SUPPORTING_FILES = 500;
export const MAX_SUPPORTING_FILE_LENGTH = 1024;
export const MAX_TITLE_LENGTH = 500;
export const MAX_SOURCE_SKILL_ID_LENGTH = 256;
export const MAX_DESIGN_SYSTEM_ID_LENGTH = 256;
export const MAX_METADATA_BYTES = 65_536;
/** The longest path that the file systems take. */
export const MAX_ENTRY_LENGTH = 4096;

/**
 * A null value with `ok` means that no manifest was given, which callers must tell apart from a
 * checked one.
 */
export type ManifestValidation =
  { ok: true; value: ArtifactManifest | null } | { ok: false; error: string };

/** Checks a manifest as a client sent it, for the file named `entry`. No manifest is valid too. */
export function validateArtifactManifestInput(
  manifest: unknown,
  entry: unknown,
): ManifestValidation {
  if (manifest === undefined || manifest === null) return { ok: true, value: null };
  if (!isRecord(manifest)) return { ok: false, error: 'artifactManifest must be an object' };
  // `??` stops at the first check that returns a message, so the order decides which of several
  // problems is reported. A null `designSystemId` counts as absent, whereas a null `title` or
  // `sourceSkillId` is refused as not being a string.
  const error =
    choiceError(manifest['kind'], 'kind', ALLOWED_KINDS) ??
    choiceError(manifest['renderer'], 'renderer', ALLOWED_RENDERERS) ??
    exportsError(manifest['exports']) ??
    statusError(manifest['status']) ??
    supportingFilesError(manifest['supportingFiles']) ??
    optionalTextError(manifest, 'title', MAX_TITLE_LENGTH, {}) ??
    optionalTextError(manifest, 'sourceSkillId', MAX_SOURCE_SKILL_ID_LENGTH, {
      allowEmpty: true,
    }) ??
    (manifest['designSystemId'] === null
      ? null
      : optionalTextError(manifest, 'designSystemId', MAX_DESIGN_SYSTEM_ID_LENGTH, {
          allowEmpty: true,
        })) ??
    metadataError(manifest['metadata']);
  if (error !== null) return { ok: false, error };
  if (typeof entry !== 'string' || entry === '' || entry.length > MAX_ENTRY_LENGTH) {
    return { ok: false, error: `artifact entry exceeds max length (${MAX_ENTRY_LENGTH})` };
  }
  return { ok: true, value: sanitizeManifest(manifest, entry) };
}

/** The record to store, of a manifest that passed the validation. */
export function sanitizeManifest(
  manifest: Record<string, unknown>,
  entry: string,
): ArtifactManifest {
  // One clock reading serves both timestamps, so they are equal in a manifest that brings no
  // `createdAt`.
  const now = new Date().toISOString();
  const { status, supportingFiles, createdAt, sourceSkillId, designSystemId, metadata } = manifest;
  // The entry comes from the argument even when the manifest carries its own. Spreading `false`
  // adds nothing, so an optional field that is missing or of the wrong type leaves no key at all,
  // not one set to undefined.
  return {
    version: MANIFEST_VERSION,
    kind: String(manifest['kind']),
    title: textOf(manifest['title']) ?? entry,
    entry,
    renderer: String(manifest['renderer']),
    status: typeof status === 'string' && ALLOWED_STATUS.includes(status) ? status : 'complete',
    exports: textsIn(manifest['exports']),
    ...(Array.isArray(supportingFiles) && {
      supportingFiles: textsIn(supportingFiles).map((path) => path.replaceAll('\\', '/')),
    }),
    createdAt: typeof createdAt === 'string' ? createdAt : now,
    updatedAt: now,
    ...(typeof sourceSkillId === 'string' && { sourceSkillId }),
    ...(typeof designSystemId === 'string' && { designSystemId }),
    ...(isRecord(metadata) && { metadata }),
  };
}

/** A manifest file's text as a record; null when it is not a valid manifest of this version. */
export function parsePersistedManifest(
  text: string,
  fallbackEntry: string,
): ArtifactManifest | null {
  const stored = parseJson(text);
  // The version has to be compared here, because the shared validation does not look at it.
  if (!isRecord(stored) || stored['version'] !== MANIFEST_VERSION) return null;
  const checked = validateArtifactManifestInput(stored, textOf(stored['entry']) ?? fallbackEntry);
  if (!checked.ok || !checked.value) return null;
  // Sanitizing stamps `updatedAt` with the current time. Putting the stored value back keeps a
  // mere read from looking like a change.
  const { updatedAt } = stored;
  return typeof updatedAt === 'string' ? { ...checked.value, updatedAt } : checked.value;
}

/** What a file without a manifest of its own is shown as; null when it is no artifact. */
export function inferLegacyManifest(name: string): ArtifactManifest | null {
  // Lower case is for the lookup only: `Deck.HTML` is recognised as a deck, while title and entry
  // keep their spelling.
  const presentation = presentationOf(name.toLowerCase());
  if (!presentation) return null;
  const [kind, renderer, exports] = presentation;
  return {
    version: MANIFEST_VERSION,
    kind,
    title: name,
    entry: name,
    renderer,
    status: 'complete',
    exports,
    metadata: { inferred: true },
  };
}

function presentationOf(
  name: string,
): [kind: string, renderer: string, exports: string[]] | undefined {
  const extension = extname(name);
  // Must come before the general html case, which would take the same names. The words are looked
  // for in the whole name, folders included, so `slides/intro.html` is a deck and `about.html` a
  // plain page.
  if (extension === '.html' && /deck|slides|pitch/.test(name)) {
    return ['deck', 'deck-html', ['html', 'pdf', 'pptx', 'zip']];
  }
  if (extension === '.html' || extension === '.htm')
    return ['html', 'html', ['html', 'pdf', 'zip']];
  if (extension === '.md') return ['markdown-document', 'markdown', ['md', 'html', 'pdf', 'zip']];
  if (extension === '.svg') return ['svg', 'svg', ['svg', 'zip']];
  return undefined;
}

/**
 * Returns the message, or null when the value fits, which lets the checks be chained with `??`.
 * The maximum itself still passes: with 64, a string of 64 UTF-16 units is accepted and one of 65
 * is not.
 */
export function validateBoundedString(
  value: unknown,
  field: string,
  maximum: number,
  { allowEmpty = false }: { allowEmpty?: boolean } = {},
): string | null {
  if (typeof value !== 'string') return `${field} must be a string`;
  if (value === '' && !allowEmpty) return `${field} is required`;
  return value.length > maximum ? `${field} exceeds max length (${maximum})` : null;
}

export function validateSupportingPath(value: unknown): string | null {
  if (typeof value !== 'string') return 'supportingFiles entries must be strings';
  if (value === '') return 'supportingFiles entries cannot be empty';
  if (value.length > MAX_SUPPORTING_FILE_LENGTH) {
    return `supportingFiles entries exceed max length (${MAX_SUPPORTING_FILE_LENGTH})`;
  }
  if (/^([A-Za-z]:|\/)/.test(value)) return 'supportingFiles cannot contain absolute paths';
  if (value.includes('\0')) return 'supportingFiles cannot contain null bytes';
  // Both separators split, since sanitizing later turns backslashes into slashes. Empty segments
  // are dropped, so `a//b` passes, but a value made of separators alone has none left and is
  // refused.
  const segments = value.split(/[/\\]/).filter(Boolean);
  // Two dots are refused anywhere in the value, even inside `a..b.png`. A single dot is refused
  // only as a whole segment, so `a.b/c` passes.
  return value.includes('..') || segments.length === 0 || segments.includes('.')
    ? 'supportingFiles cannot contain traversal segments'
    : null;
}

/**
 * The field is mandatory: when absent, it already fails the first check as not being a string.
 */
function choiceError(value: unknown, field: string, allowed: string[]): string | null {
  const error = validateBoundedString(value, `artifactManifest.${field}`, MAX_TYPE_LENGTH);
  if (error !== null) return error;
  return allowed.includes(String(value)) ? null : `artifactManifest.${field} is not allowed`;
}

/**
 * Duplicates pass, and they are stored in the order given.
 */
function exportsError(value: unknown): string | null {
  if (!Array.isArray(value) || value.length === 0) {
    return 'artifactManifest.exports must be a non-empty array';
  }
  for (const format of value) {
    if (typeof format !== 'string') return 'artifactManifest.exports must contain strings';
    if (!ALLOWED_EXPORTS.includes(format)) {
      return `artifactManifest.exports contains unsupported value: ${format}`;
    }
  }
  return null;
}

/**
 * May be absent, because sanitizing then fills in `complete`. Null is not absent and is refused.
 */
function statusError(value: unknown): string | null {
  if (value === undefined) return null;
  if (typeof value !== 'string') return 'artifactManifest.status must be a string';
  return ALLOWED_STATUS.includes(value) ? null : 'artifactManifest.status is not allowed';
}

function supportingFilesError(value: unknown): string | null {
  if (value === undefined) return null;
  if (!Array.isArray(value)) return 'artifactManifest.supportingFiles must be an array';
  // Counted before the loop, so that an oversized list is refused without looking at its paths. An
  // empty list is fine.
  if (value.length > MAX_SUPPORTING_FILES) {
    return `artifactManifest.supportingFiles exceeds max items (${MAX_SUPPORTING_FILES})`;
  }
  for (const path of value) {
    const error = validateSupportingPath(path);
    if (error !== null) return error;
  }
  return null;
}

function optionalTextError(
  manifest: Record<string, unknown>,
  field: string,
  maximum: number,
  options: { allowEmpty?: boolean },
): string | null {
  const value = manifest[field];
  if (value === undefined) return null;
  return validateBoundedString(value, `artifactManifest.${field}`, maximum, options);
}

/**
 * The limit applies to the JSON text in UTF-8 bytes, not characters: an `é` counts as two.
 */
function metadataError(value: unknown): string | null {
  if (value === undefined) return null;
  if (!isRecord(value)) return 'artifactManifest.metadata must be a plain object';
  const text = jsonTextOf(value);
  if (text === undefined) return 'artifactManifest.metadata must be JSON-serializable';
  return Buffer.byteLength(text) > MAX_METADATA_BYTES
    ? `artifactManifest.metadata exceeds max size (${MAX_METADATA_BYTES} bytes)`
    : null;
}

/**
 * `JSON.stringify` throws on a cycle or a BigInt, and gives undefined when a `toJSON` method does.
 * Both end as undefined here.
 */
function jsonTextOf(value: unknown): string | undefined {
  try {
    return JSON.stringify(value);
  } catch {
    return undefined;
  }
}

function textsIn(value: unknown): string[] {
  return Array.isArray(value) ? value.filter((item) => typeof item === 'string') : [];
}
