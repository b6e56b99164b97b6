/*
 * Exercises the upload, save and lint routes over HTTP against a single daemon that all tests
 * share, and calls the slug function directly. Saved pages and uploads are read back from disk as
 * well, so a correct reply alone does not pass.
 */
import assert from 'node:assert/strict';
import { readFile } from 'node:fs/promises';
import { after, before, test } from 'node:test';
import { startTestDaemon, type TestDaemon } from '../../../testing/daemon.ts';
import { sanitizeSlug } from './saved-artifacts.ts';

let daemon: TestDaemon;
before(async () => {
  daemon = await startTestDaemon();
});
after(() => daemon.stop());

interface Saved {
  path: string;
  url: string;
  lint: unknown[];
}

// Eight saves with the same title run at once and so compete for the same folder name whenever
// they fall in the same second. Distinct contents reveal a page that overwrote another.
test('each save gets a folder of its own', async () => {
  const pages = Array.from({ length: 8 }, (_, index) => `<p>${index}</p>`);
  const save = (html: string) =>
    daemon.api<Saved>('POST', '/api/artifacts/save', { html, identifier: '', title: 'My_Page 1!' });
  // Promise.all keeps the order of the pages, which lets the index below pair each reply with its
  // content.
  const saved = await Promise.all(pages.map(save));
  for (const [index, { body }] of saved.entries()) {
    // The five two-digit groups are month, day, hour, minute and second. The optional last digit
    // is the copy number, at most 8 here. The empty identifier gives way to the title, whose
    // underscore and space become hyphens while the exclamation mark is dropped.
    assert.match(body.url, /^\/artifacts\/\d{4}(?:-\d\d){5}-my-page-1(?:-\d)?\/index\.html$/);
    assert.equal((await daemon.api('GET', body.url)).body, pages[index]);
    assert.equal(await readFile(body.path, 'utf8'), pages[index]);
  }
  const refused = await daemon.api('POST', '/api/artifacts/save', { title: 'x' });
  assert.deepEqual([refused.status, refused.body], [400, { error: 'html required' }]);
});

test('slugs are short and plain', () => {
  // In the first case ö, ß and & vanish because the pattern keeps ASCII word characters only; the
  // spaces and the underscore then turn into single hyphens, and those at the ends are trimmed.
  const cases: [unknown, string][] = [
    ['  Größe & Co_x  ', 'gre-co-x'],
    ['?!', ''],
    ['a'.repeat(100), 'a'.repeat(64)],
    [12, '12'],
  ];
  for (const [value, slug] of cases) assert.equal(sanitizeSlug(value), slug);
});

test('findings come with a message for the agent', async () => {
  const lint = (html: string) =>
    daemon.api<{ findings: unknown[]; agentMessage: string }>('POST', '/api/artifacts/lint', {
      html,
    });
  assert.deepEqual((await lint('<p>x</p>')).body, { findings: [], agentMessage: '' });
  const { findings, agentMessage } = (await lint('<h1>✨ Lorem ipsum dolor</h1>')).body;
  assert.ok(findings.length > 0);
  assert.match(agentMessage, /^<artifact-lint>/);
});

test('at most eight pictures are received at once', async () => {
  const pictures = (count: number) => {
    const form = new FormData();
    // The accented name checks that non-ASCII file names survive the form encoding; the content is
    // one byte, hence the size of 1 below.
    for (let index = 0; index < count; index++) form.append('images', new Blob(['x']), 'é.png');
    return daemon.api<{ files: { name: string; path: string; size: number }[] }>(
      'POST',
      '/api/upload',
      form,
    );
  };
  const { files } = (await pictures(8)).body;
  assert.deepEqual(
    files.map(({ name, size }) => [name, size]),
    Array(8).fill(['é.png', 1]),
  );
  assert.equal(await readFile(files[7]?.path ?? '', 'utf8'), 'x');
  // One file more than the route's limit makes the whole request fail.
  assert.equal((await pictures(9)).status, 500);
});
