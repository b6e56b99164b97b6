/*
 * Runs the migration on real folders below a temporary root and checks its result, its error codes
 * and what is left on disk. The setup builds a legacy folder with two payload entries and one
 * unrelated file; the data folder is only a path, so each test chooses its starting state.
 */
import assert from 'node:assert/strict';
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readdirSync,
  readFileSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { migrateLegacyDataDirSync } from './legacy-data.ts';

let root: string;
let legacyDir: string;
let dataDir: string;
let messages: string[];

beforeEach(() => {
  root = mkdtempSync(join(tmpdir(), 'vx-legacy-'));
  legacyDir = join(root, 'old');
  // The extra `home` level holds nothing but the data folder, so a staging folder left beside it
  // would show up in a listing.
  dataDir = join(root, 'home', 'data');
  messages = [];
  mkdirSync(join(legacyDir, 'projects', 'p'), { recursive: true });
  writeFileSync(join(legacyDir, 'app.sqlite'), 'rows');
  writeFileSync(join(legacyDir, 'projects', 'p', 'index.html'), '<p>');
  writeFileSync(join(legacyDir, 'notes.txt'), 'not ours');
});
afterEach(() => rmSync(root, { recursive: true }));

const log = (message: string) => messages.push(message);
/**
 * The options are spread last, so a test can replace a folder, even by undefined, or the marker
 * writer.
 */
const migrate = (options: object = {}) =>
  migrateLegacyDataDirSync({ legacyDir, dataDir, logger: { info: log, warn: log }, ...options });

test('the payload is copied once, beside unrelated files', () => {
  mkdirSync(dataDir, { recursive: true });
  // A file outside the payload list does not count as existing data and must survive the copy.
  writeFileSync(join(dataDir, 'other'), '');
  const copied = ['app.sqlite', 'projects'];
  assert.deepEqual(migrate(), { status: 'migrated', reason: 'copied legacy payload', copied });
  assert.equal(readFileSync(join(dataDir, 'projects', 'p', 'index.html'), 'utf8'), '<p>');
  assert.deepEqual(readdirSync(dataDir).sort(), ['.migrated-from', ...copied, 'other'].sort());
  assert.deepEqual(readdirSync(join(root, 'home')), ['data']);
  const marker = JSON.parse(readFileSync(join(dataDir, '.migrated-from'), 'utf8'));
  assert.equal(marker.legacyDir, legacyDir);
  assert.equal(messages.at(-1), 'migration complete: copied 2 entries (app.sqlite, projects)');

  // A legacy folder without its database would be refused, so `skipped` shows that the marker is
  // looked at first.
  rmSync(join(legacyDir, 'app.sqlite'));
  assert.equal(migrate().status, 'skipped');
});

test('without a legacy folder of its own there is nothing to do', () => {
  // The relative spelling matches the data folder only once both paths are resolved.
  const same = relative(process.cwd(), dataDir);
  for (const dir of [undefined, '', same]) assert.equal(migrate({ legacyDir: dir }).status, 'noop');
  assert.equal(existsSync(dataDir), false);
});

test('a refused or failed copy leaves nothing of it behind', () => {
  const assertNothingCopied = () => {
    assert.deepEqual(readdirSync(dataDir), []);
    assert.deepEqual(readdirSync(join(root, 'home')), ['data']);
  };
  mkdirSync(dataDir, { recursive: true });
  // The marker is the last step, so failing here means undoing a payload that is already in place.
  const writeMarker = () => {
    throw new Error('disk full');
  };
  assert.throws(() => migrate({ writeMarker }), { message: 'disk full' });
  assertNothingCopied();

  // The link lies deep inside `projects`, which is staged after `app.sqlite`: the check must
  // descend, and the entry already staged must go too.
  const link = join(legacyDir, 'projects', 'p', 'link');
  symlinkSync(root, link);
  assert.throws(() => migrate(), {
    code: 'symlink_in_payload',
    message: `legacy payload contains a symlink at "${link}"; refusing to migrate`,
  });
  assertNothingCopied();

  // This case comes last because the ones before it need the database.
  rmSync(join(legacyDir, 'app.sqlite'));
  assert.throws(() => migrate(), { code: 'legacy_dir_invalid' });
  assertNothingCopied();
});

test('existing data is never merged with', () => {
  mkdirSync(dataDir, { recursive: true });
  // The legacy folder has no such file, so there is no direct clash; one payload name in the data
  // folder is enough for a refusal.
  writeFileSync(join(dataDir, 'app-config.json'), '{}');
  assert.throws(() => migrate(), {
    code: 'data_dir_not_empty',
    message: /already contains payload entries \(app-config\.json\)/,
  });
  assert.deepEqual(readdirSync(dataDir), ['app-config.json']);
});
