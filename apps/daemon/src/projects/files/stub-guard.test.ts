/*
 * Checks the placeholder guard both by itself and through `writeProjectFile`. Sibling lookup and
 * saving work on real files in `folder`, which is made anew before each test and removed after it,
 * so no test meets another's versions. Classification, settings and slugs are checked on plain
 * values.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { writeProjectFile } from './operations.ts';
import {
  classifyArtifactStubGuard,
  DEFAULT_ARTIFACT_STUB_GUARD_CONFIG,
  findPriorArtifactSiblings,
  readArtifactStubGuardConfigFromEnv,
  slugifyArtifactIdentifier,
} from './stub-guard.ts';

let folder: string;
beforeEach(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-guard-'));
});
afterEach(() => rm(folder, { recursive: true, force: true }));

const siblings = async (identifier: string) =>
  (await findPriorArtifactSiblings(folder, identifier)).map((prior) => prior.name).sort();

test('earlier versions are found by manifest, else by name', async () => {
  for (const name of [
    'landing-page.html',
    'landing-page-2.html',
    'Landing Page.html',
    'landing-page-final.html',
    'landing-page.HTML',
    'artifact.html',
    'artifact-1.html',
    'artifact-2.html',
  ]) {
    await writeFile(join(folder, name), 'x');
  }
  const manifest = (identifier: string) => JSON.stringify({ metadata: { identifier } });
  // "設計" leaves an empty slug, so its files are sought under "artifact". That name alone proves
  // nothing: only the file whose manifest holds the identifier counts.
  await writeFile(join(folder, 'artifact-2.html.artifact.json'), manifest('設計'));

  assert.deepEqual(await siblings('Landing Page'), [
    'Landing Page.html',
    'landing-page-2.html',
    'landing-page.html',
  ]);
  assert.deepEqual(await siblings('設計'), ['artifact-2.html']);
  // A stored identifier outweighs the file name, so this version no longer belongs to
  // landing-page.
  await writeFile(join(folder, 'landing-page-2.html.artifact.json'), manifest('other'));
  assert.deepEqual(await siblings('landing-page'), ['landing-page.html']);
});

test('a body is flagged below a fifth of the largest version', () => {
  const judge = (newSize: number, ...sizes: number[]) =>
    classifyArtifactStubGuard(
      sizes.map((size, index) => ({ name: `${index}.html`, size })),
      'id',
      newSize,
      DEFAULT_ARTIFACT_STUB_GUARD_CONFIG,
    ).outcome;
  assert.equal(judge(1), 'pass');
  assert.equal(judge(1, 4095), 'pass');
  assert.equal(judge(2000, 10_000), 'pass');
  // The largest version decides: 10,000 × 0.2 asks for 2000 bytes, while 5000 would have asked for
  // only 1000.
  assert.equal(judge(1999, 5000, 10_000), 'warn');
});

test('settings out of range fall back to the defaults', () => {
  const read = (mode: string, ratio: string, bytes: string) =>
    Object.values(
      readArtifactStubGuardConfigFromEnv({
        VX_ARTIFACT_STUB_GUARD: mode,
        VX_ARTIFACT_STUB_GUARD_MIN_RATIO: ratio,
        VX_ARTIFACT_STUB_GUARD_MIN_PRIOR_BYTES: bytes,
      }),
    );
  // Mode ignores letter case, a ratio of exactly 1 is still in range, and `Number` drops the
  // spaces around 100.
  assert.deepEqual(read('REJECT', '1', ' 100 '), ['reject', 1, 100]);
  assert.deepEqual(read('block', '1.5', '100.5'), ['warn', 0.2, 4096]);
  assert.deepEqual(read('', '0', '0'), ['warn', 0.2, 4096]);
});

test('a refused placeholder leaves the earlier version in place', async (t) => {
  const artifactManifest = {
    kind: 'html',
    renderer: 'html',
    exports: ['html'],
    metadata: { identifier: 'page' },
  };
  const save = (body: string) =>
    writeProjectFile(folder, 'p1', 'page.html', body, { artifactManifest });
  t.mock.method(console, 'warn', () => {});
  const full = 'x'.repeat(10_000);
  assert.equal((await save(full)).stubGuardWarning, undefined);

  // The variable is process-wide, so `finally` must clear it even when the assertion fails; the
  // last save below relies on the default mode, "warn".
  process.env['VX_ARTIFACT_STUB_GUARD'] = 'reject';
  try {
    await assert.rejects(save('see page.html'), { code: 'ARTIFACT_REGRESSION', priorSize: 10_000 });
  } finally {
    delete process.env['VX_ARTIFACT_STUB_GUARD'];
  }
  assert.equal(await readFile(join(folder, 'p1', 'page.html'), 'utf8'), full);
  // The same 13 bytes now go through with a warning, and the prior it names is the very file being
  // overwritten.
  assert.equal((await save('see page.html')).stubGuardWarning?.priorName, 'page.html');
});

test('a hostile identifier is slugged in linear time', () => {
  assert.equal(slugifyArtifactIdentifier(`${'-'.repeat(9)}My  Page!`), 'my-page');
  // The long run of hyphens ends in "b", so trimming trailing hyphens fails; the lookbehind lets
  // only the run's first hyphen start an attempt, where trying from each would take quadratic
  // time.
  assert.equal(slugifyArtifactIdentifier(`a${'-'.repeat(200_000)}b`).length, 60);
});
