/*
 * Pins the rules for artifact manifests without touching the disk. Manifests that come in are
 * validated, completed and stamped, stored ones are read back unchanged or rejected as null, and
 * files without one get a manifest inferred from their names.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  inferLegacyManifest,
  parsePersistedManifest,
  validateArtifactManifestInput,
} from './manifests.ts';

/**
 * Passes validation as it stands, so a test that overrides one field knows which one caused the
 * error.
 */
const VALID = { kind: 'html', renderer: 'html', exports: ['html', 'zip'] };

test('the first fault of a manifest is reported', () => {
  // The order of the checks shows: 65 letters are no allowed kind either, yet the length is
  // reported. Of two unsupported exports, exe is named because it comes first. The bigint fails
  // because JSON can't hold it.
  const cases: [Record<string, unknown>, string][] = [
    [{ kind: 'x'.repeat(65) }, 'kind exceeds max length (64)'],
    [{ kind: 'poster' }, 'kind is not allowed'],
    [{ exports: [] }, 'exports must be a non-empty array'],
    [{ exports: ['html', 5] }, 'exports must contain strings'],
    [{ exports: ['html', 'exe', 'com'] }, 'exports contains unsupported value: exe'],
    [{ status: null }, 'status must be a string'],
    [{ title: '' }, 'title is required'],
    [{ metadata: [] }, 'metadata must be a plain object'],
    [{ metadata: { size: 1n } }, 'metadata must be JSON-serializable'],
  ];
  for (const [fault, error] of cases) {
    assert.deepEqual(validateArtifactManifestInput({ ...VALID, ...fault }, 'a.html'), {
      ok: false,
      error: `artifactManifest.${error}`,
    });
  }
  // Two dots are refused even inside a name, as in a..b.css.
  const paths = {
    '../a.css': 'cannot contain traversal segments',
    'a..b.css': 'cannot contain traversal segments',
    'a/./b.css': 'cannot contain traversal segments',
    '/a.css': 'cannot contain absolute paths',
    'C:\\a.css': 'cannot contain absolute paths',
    '': 'entries cannot be empty',
  };
  for (const [path, error] of Object.entries(paths)) {
    const checked = validateArtifactManifestInput({ ...VALID, supportingFiles: [path] }, 'a.html');
    assert.deepEqual(checked, { ok: false, error: `supportingFiles ${error}` });
  }
});

test('a valid manifest is completed and stripped of what is not its own', () => {
  const input = {
    ...VALID,
    version: 9,
    updatedAt: 'then',
    createdAt: 'then',
    extra: true,
    supportingFiles: ['a\\b.css'],
    sourceSkillId: '',
    designSystemId: null,
  };
  const checked = validateArtifactManifestInput(input, 'a.html');
  assert.ok(checked.ok && checked.value);
  // Taken out because validation sets a new time. The given createdAt stays, version 9 becomes 1,
  // the backslash becomes a slash, and null is dropped where an empty string is kept.
  const { updatedAt, ...rest } = checked.value;
  assert.notEqual(updatedAt, 'then');
  assert.deepEqual(rest, {
    version: 1,
    kind: 'html',
    title: 'a.html',
    entry: 'a.html',
    renderer: 'html',
    status: 'complete',
    exports: ['html', 'zip'],
    supportingFiles: ['a/b.css'],
    createdAt: 'then',
    sourceSkillId: '',
  });
});

test('a stored manifest reads the same each time, or not at all', () => {
  const stored = { ...VALID, version: 1, entry: 'a.html', createdAt: 'c', updatedAt: 'u' };
  // Unlike validation, reading keeps the stored updatedAt.
  assert.equal(parsePersistedManifest(JSON.stringify(stored), '')?.updatedAt, 'u');
  // Broken JSON, no object, another version, and no entry, since JSON.stringify leaves out
  // undefined fields.
  for (const text of [
    '{',
    'null',
    JSON.stringify({ ...stored, version: 2 }),
    JSON.stringify({ ...stored, entry: undefined }),
  ]) {
    assert.equal(parsePersistedManifest(text, ''), null);
  }
});

test('files without a manifest are judged by their names', () => {
  // Capitals don't matter, as Pitch.HTML shows, but deck.htm is plain html in spite of its name. A
  // photo gets no manifest, hence undefined.
  const cases = {
    'slides/intro.html': 'deck',
    'Pitch.HTML': 'deck',
    'deck.htm': 'html',
    'notes.md': 'markdown-document',
    'logo.svg': 'svg',
    'photo.png': undefined,
  };
  for (const [name, kind] of Object.entries(cases)) {
    assert.equal(inferLegacyManifest(name)?.kind, kind, name);
  }
});
