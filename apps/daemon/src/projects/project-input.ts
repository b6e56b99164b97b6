/*
 * Turns what a client sent for a project into a record to insert or a patch to apply, or into a
 * refusal whose code and message fit an API answer. Most bad fields come back as refusals, but a
 * clearable text of the wrong type throws, so callers have to handle both. Creation refuses the
 * keys that belong to an import by their mere presence, while a patch compares them with the
 * stored metadata. Nothing is written here, and the check of linked folders is passed in.
 */
import type { Project, ProjectMetadata } from '@vantrel/contracts/projects';
import { isRecord } from '@vantrel/platform/records';
import type { NewProject, ProjectPatch } from '../store/projects.ts';
import { isSafeId } from './files/paths.ts';
import type { LinkedDirsCheck } from './linked-dirs.ts';

export interface ProjectRefusal {
  code: 'BAD_REQUEST' | 'INVALID_LINKED_DIR';
  message: string;
}

type LinkedDirsValidator = (dirs: unknown) => LinkedDirsCheck;

/**
 * Inclusive, and counted in UTF-16 units: 5000 plain letters pass, 5001 don't, and an emoji can
 * take two or more.
 */
const MAX_CUSTOM_INSTRUCTIONS_LENGTH = 5000;

/** Checks what a client sent for a new project. */
export function newProjectFrom(
  input: Record<string, unknown>,
  now: number,
  validateLinkedDirs: LinkedDirsValidator,
): { refusal: ProjectRefusal } | { project: NewProject } {
  const { id, name, metadata, customInstructions = null, skipDiscoveryBrief } = input;
  if (!isSafeId(id)) return refuse('invalid project id');
  if (typeof name !== 'string' || !name.trim()) return refuse('name required');
  // The key's presence decides, not its value, so even `baseDir: null` is refused.
  for (const key of ['baseDir', 'fromTrustedPicker']) {
    if (isRecord(metadata) && Object.hasOwn(metadata, key)) return refuse(setByImportOnly(key));
  }
  if (!isInstructions(customInstructions)) return refuse(instructionsError(customInstructions));
  if (skipDiscoveryBrief !== undefined && typeof skipDiscoveryBrief !== 'boolean') {
    return refuse('skipDiscoveryBrief must be a boolean');
  }
  return {
    project: {
      id,
      name: name.trim(),
      skillId: clearableText(input, 'skillId') ?? null,
      designSystemId: clearableText(input, 'designSystemId') ?? null,
      pendingPrompt: clearableText(input, 'pendingPrompt') || null,
      metadata: initialMetadata(metadata, skipDiscoveryBrief === true, validateLinkedDirs),
      customInstructions,
      createdAt: now,
      updatedAt: now,
    },
  };
}

function initialMetadata(
  given: unknown,
  skipDiscoveryBrief: boolean,
  validateLinkedDirs: LinkedDirsValidator,
): ProjectMetadata | null {
  // The flag alone can still make metadata: with nothing given, true yields `{ skipDiscoveryBrief:
  // true }` and false yields null.
  if (!isRecord(given)) return skipDiscoveryBrief ? { skipDiscoveryBrief } : null;
  // A list that fails stays as it is: every run checks it again, and the folders may come back.
  const linked = Array.isArray(given['linkedDirs']) && validateLinkedDirs(given['linkedDirs']);
  // Later spreads win, so the validator's form of the folder list replaces the one sent.
  return {
    ...given,
    ...(skipDiscoveryBrief && { skipDiscoveryBrief }),
    ...(linked && 'dirs' in linked && { linkedDirs: linked.dirs }),
  };
}

/** Checks a partial project that a client sent for the stored one. */
export function projectPatchFrom(
  input: Record<string, unknown>,
  stored: Project | null,
  validateLinkedDirs: LinkedDirsValidator,
): { refusal: ProjectRefusal } | { patch: ProjectPatch } {
  const { name, customInstructions, updatedAt } = input;
  // Metadata is judged first, so its refusal is the one reported when several fields are wrong.
  // Without a stored project the empty record stands in, which counts as not linked.
  const change = metadataChange(input['metadata'], stored?.metadata ?? {}, validateLinkedDirs);
  if ('refusal' in change) return change;
  if (customInstructions !== undefined && !isInstructions(customInstructions)) {
    return refuse(instructionsError(customInstructions));
  }
  if (name !== undefined && typeof name !== 'string') return refuse('name must be a string');
  // Undefined marks a field the client left out and null one it cleared, so the two must stay
  // distinct on their way to the store.
  return {
    patch: {
      name,
      skillId: clearableText(input, 'skillId'),
      designSystemId: clearableText(input, 'designSystemId'),
      pendingPrompt: clearableText(input, 'pendingPrompt'),
      metadata: change.metadata,
      customInstructions,
      updatedAt: typeof updatedAt === 'number' ? updatedAt : undefined,
    },
  };
}

/** New metadata replaces the old whole, but where a project's folder lies is settled by its import. */
function metadataChange(
  given: unknown,
  stored: ProjectMetadata,
  validateLinkedDirs: LinkedDirsValidator,
): { refusal: ProjectRefusal } | { metadata: ProjectMetadata | null | undefined } {
  // Metadata left out is no change, whereas null, or anything else that isn't a record, clears
  // everything except the keys of an import.
  if (given === undefined) return { metadata: undefined };
  const isLinked = Object.hasOwn(stored, 'baseDir');
  if (!isRecord(given)) return { metadata: isLinked ? importKeys(stored) : null };
  // A client may send back the value it was given: for a stored baseDir '/site', '/site' passes
  // and '/elsewhere' is a change. Leaving the key out isn't one either.
  const changes = (key: string) => Object.hasOwn(given, key) && given[key] !== stored[key];
  if (changes('fromTrustedPicker')) return refuse(setByImportOnly('fromTrustedPicker'));
  if (isLinked && changes('baseDir')) {
    return refuse('baseDir is immutable after import; use a new import to change it');
  }
  if (!isLinked && Object.hasOwn(given, 'baseDir')) return refuse(setByImportOnly('baseDir'));

  // The import's keys are spread last to restore what the client left out: `{ kind: 'deck' }` over
  // a stored `{ baseDir: '/site', importedFrom: 'folder' }` keeps all three.
  const metadata = isLinked ? { ...given, ...importKeys(stored) } : given;
  if (!metadata['linkedDirs']) return { metadata };
  const linked = validateLinkedDirs(metadata['linkedDirs']);
  if ('error' in linked) {
    return { refusal: { code: 'INVALID_LINKED_DIR', message: linked.error } };
  }
  // The list must pass the check either way, but a project from the trusted picker keeps it as
  // sent instead of taking the validator's form.
  const keepsLinks = stored['fromTrustedPicker'] === true;
  return { metadata: keepsLinks ? metadata : { ...metadata, linkedDirs: linked.dirs } };
}

function importKeys({ baseDir, importedFrom, fromTrustedPicker }: ProjectMetadata) {
  return {
    baseDir,
    ...(importedFrom === 'folder' && { importedFrom }),
    ...(fromTrustedPicker === true && { fromTrustedPicker }),
  };
}

const refuse = (message: string) => ({ refusal: { code: 'BAD_REQUEST' as const, message } });

const setByImportOnly = (key: string) => `${key} can only be set via POST /api/import/folder`;

const isInstructions = (value: unknown): value is string | null =>
  value === null || (typeof value === 'string' && value.length <= MAX_CUSTOM_INSTRUCTIONS_LENGTH);

/**
 * Meant for values that `isInstructions` has turned down: a text can only have failed by its
 * length, so the type alone picks the message.
 */
const instructionsError = (value: unknown) =>
  typeof value === 'string'
    ? 'customInstructions exceeds 5 000 character limit'
    : 'customInstructions must be a string or null';

/** Undefined when the field is absent. */
function clearableText(input: Record<string, unknown>, field: string): string | null | undefined {
  const value = input[field];
  if (value === undefined || value === null || typeof value === 'string') return value;
  throw new TypeError(`${field} must be a string or null`);
}
