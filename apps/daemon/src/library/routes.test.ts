/*
 * Drives the library's HTTP routes from outside, against one daemon that starts before the tests
 * and stops after them. A test prepares folders on disk, either straight in the daemon's skills
 * folder or in a temporary folder that stands for the user's own files, then compares status,
 * headers, bodies and what is left on disk. Nothing is tidied up between tests, so a skill that
 * one writes is still listed in the next, and new tests need folder and skill names of their own.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, readFile, rm, writeFile } from 'node:fs/promises';
import { request } from 'node:http';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { after, before, test } from 'node:test';
import { startTestDaemon, type TestDaemon } from '../testing/daemon.ts';

let daemon: TestDaemon;
let mine: string;
let skills: string;

async function write(path: string, text: string): Promise<void> {
  await mkdir(dirname(path), { recursive: true });
  await writeFile(path, text);
}

before(async () => {
  mine = await mkdtemp(join(tmpdir(), 'vx-mine-'));
  daemon = await startTestDaemon();
  skills = join(daemon.dataDir, 'skills');
});
// The daemon stops first, so it no longer runs when the folder it installed from is removed.
after(async () => {
  await daemon.stop();
  await rm(mine, { recursive: true, force: true });
});

/**
 * The fields of several different answers in one type. A given answer holds only some of them, so
 * a test may read just those that its route sends.
 */
type Answer = {
  error: unknown;
  skill: { id: string; hasBody: boolean };
  skills: { id: string; body?: string; dir?: string }[];
};
const api = (method: string, path: string, body?: unknown, headers?: Record<string, string>) =>
  daemon.api<Answer>(method, path, body, headers);
/**
 * The ids tested hold spaces, `&`, `<` and `$`, and must reach the route as one path segment, so
 * the id is encoded whole.
 */
const page = async (id: string) =>
  daemon.api<string>('GET', `/api/skills/${encodeURIComponent(id)}/example`);

test('a skill is imported, listed without its text, edited and removed', async () => {
  const imported = await api('POST', '/api/skills/import', { name: 'Deck Kit', body: 'Do it.' });
  assert.equal(imported.status, 201);
  assert.deepEqual([imported.body.skill.id, imported.body.skill.hasBody], ['Deck Kit', true]);
  const listed = (await api('GET', '/api/skills')).body.skills.find(({ id }) => id === 'Deck Kit');
  assert.ok(listed && !('body' in listed) && !('dir' in listed));

  // A different spelling with the same slug: `Deck Kit` and `deck kit` both become `deck-kit`.
  // `CONFLICT` has no entry in the status table of the editing routes, hence the 500.
  const again = await api('POST', '/api/skills/import', { name: 'deck kit', body: 'x' });
  const message = 'a user skill with slug "deck-kit" already exists';
  assert.equal(again.status, 500);
  assert.deepEqual(again.body.error, { code: 'CONFLICT', message });
  assert.equal((await api('POST', '/api/skills/import')).status, 400);

  const edit = { name: 'Deck Kit', body: 'Do it well.' };
  assert.equal((await api('PUT', '/api/skills/Deck%20Kit', edit)).status, 200);
  assert.match(await readFile(join(skills, 'deck-kit/SKILL.md'), 'utf8'), /Do it well\.\n$/);
  assert.equal((await api('PUT', '/api/skills/gone', edit)).status, 404);

  // The refusal has to come before anything is deleted: the request after it still finds the
  // skill.
  const foreign = { origin: 'https://example.com' };
  assert.equal((await api('DELETE', '/api/skills/Deck%20Kit', undefined, foreign)).status, 403);
  assert.equal((await api('DELETE', '/api/skills/Deck%20Kit')).status, 200);
  const gone = await api('DELETE', '/api/skills/Deck%20Kit');
  assert.deepEqual([gone.status, gone.body.error], [404, 'Not found in user-installed items']);
});

test('example pages: which one is shown, where its assets lie, and in what sandbox', async () => {
  // As a plain replacement string, `$&` would expand to the matched text, and `<` must be escaped
  // in a title. The `$1` in the slides below checks the same for them.
  await write(join(skills, 'slides/SKILL.md'), '---\nname: "$& <Slides>"\n---\n');
  await write(
    join(skills, 'slides/assets/template.html'),
    '<title>x</title><img src="assets/a b.png" data-src="assets/c.png"><!-- SLIDES_HERE -->',
  );
  await write(join(skills, 'slides/assets/example-slides.html'), "<a href='../other/assets/$1'>");
  await write(join(skills, 'slides/examples/One.HTML'), '<img src=\'./assets/a.png\' alt="">');
  await write(join(skills, 'minimal/SKILL.md'), '---\nname: "deck:minimal"\n---\n');
  await write(join(skills, 'minimal/example.html'), 'minimal');

  const id = encodeURIComponent('$& <Slides>');
  const assembled = await page('$& <Slides>');
  // The title becomes the skill's name, and the slides take the marker's place. `src` is rewritten
  // but `data-src` is not, and `../other/assets/` leads to the skill `other` instead of this one.
  assert.equal(
    assembled.body,
    `<title>$&amp; &lt;Slides&gt; | Vantrel Example</title><img src="/api/skills/${id}/assets/a b.png" data-src="assets/c.png"><a href='/api/skills/other/assets/$1'>`,
  );
  assert.equal(assembled.headers.get('content-security-policy'), 'sandbox allow-scripts');
  assert.equal(
    (await page('$& <Slides>:One')).body,
    `<img src='/api/skills/${id}/assets/a.png' alt="">`,
  );
  // This id reads like the card `minimal` of a skill `deck`. No such parent is listed, so the id
  // is looked up as a whole.
  assert.equal((await page('deck:minimal')).body, 'minimal');
  const missing = await Promise.all(['gone', 'gone:x', '$& <Slides>:two'].map(page));
  assert.deepEqual(
    missing.map(({ status, body }) => [status, body]),
    [
      [404, 'skill not found'],
      [404, 'skill not found'],
      [404, 'derived example not found'],
    ],
  );
});

test('assets are served from the assets folder alone', async () => {
  await write(join(skills, 'kit/SKILL.md'), 'secret');
  await write(join(skills, 'kit/assets/sub/a.svg'), '<svg/>');
  await write(join(skills, 'kit/assets/a.js'), 'let a');
  await write(join(skills, 'kit/assets/.env'), 'secret');
  // Browsers send the origin `null` for requests from a sandboxed page, which is how the example
  // pages are shown.
  const sandboxed = { origin: 'null' };
  const svg = await daemon.api('GET', '/api/skills/kit/assets/sub/a.svg', undefined, sandboxed);
  assert.equal(svg.status, 200);
  assert.equal(svg.headers.get('content-type'), 'image/svg+xml');
  assert.equal(svg.headers.get('content-security-policy'), 'sandbox allow-scripts');
  assert.equal(svg.headers.get('access-control-allow-origin'), '*');
  const script = await daemon.api('GET', '/api/skills/kit/assets/a.js');
  assert.deepEqual([script.body, script.headers.get('content-security-policy')], ['let a', null]);

  // `fetch` resolves dots before it sends them.
  const status = (path: string) =>
    new Promise<number | undefined>((resolve, reject) =>
      request(daemon.url, { path: `/api/skills/kit/assets${path}` }, (response) => {
        // The body is not needed, but it must be consumed or the response never ends.
        response.resume();
        resolve(response.statusCode);
      })
        .on('error', reject)
        .end(),
    );
  // Paths that leave the assets folder get 400, whether the dots are plain, encoded or joined to
  // an encoded slash. Paths that stay inside but name no visible file get 404: a folder, the
  // assets folder itself, a dot file, or a null byte that `stat` rejects.
  const refusals: [string, number][] = [
    ['/../SKILL.md', 400],
    ['/%2e%2e/SKILL.md', 400],
    ['/..%2FSKILL.md', 400],
    ['/gone', 404],
    ['/.env', 404],
    ['/sub', 404],
    ['/', 404],
    ['', 404],
    ['/%00', 404],
  ];
  for (const [path, expected] of refusals) assert.equal(await status(path), expected, path);
});

test('an install that the library cannot list is taken back', async () => {
  const path = join(mine, 'linked');
  await write(join(path, 'SKILL.md'), '---\nname: linked\n---\n');
  const installed = await api('POST', '/api/skills/install', { source: 'local', path });
  assert.deepEqual([installed.status, installed.body.skill.id], [200, 'linked']);

  // The second folder has another name but declares the same skill name, so the listing keeps only
  // the one installed before.
  const twin = join(mine, 'twin');
  await write(join(twin, 'SKILL.md'), '---\nname: linked\n---\n');
  const refused = await api('POST', '/api/skills/install', { source: 'local', path: twin });
  assert.equal(refused.status, 500);
  assert.match(String(refused.body.error), /^installed skill was not found in catalog: /);
  // The refused install leaves nothing in the daemon's folder, while the user's source folder
  // keeps its file.
  assert.ok(!(await readdir(skills)).includes('twin'));
  assert.deepEqual(await readdir(twin), ['SKILL.md']);
});

test('an installed design system never hides behind a shipped one', async () => {
  const { body } = await daemon.api<{ designSystems: { id: string }[] }>(
    'GET',
    '/api/design-systems',
  );
  const shipped = body.designSystems[0]?.id ?? '';
  const install = (name: string) =>
    api('POST', '/api/design-systems/install', { source: 'local', path: join(mine, name) });
  // The first folder borrows the id of a shipped design system to provoke the clash; the second
  // has a name that is free.
  for (const name of [shipped, 'own']) await write(join(mine, name, 'DESIGN.md'), '# Own\n');
  const refused = await install(shipped);
  const error = `A design system named "${shipped}" is already installed`;
  assert.deepEqual([refused.status, refused.body.error], [400, error]);
  assert.equal((await install('own')).status, 200);
  assert.equal((await api('GET', '/api/design-systems/own/preview')).status, 200);
  // The encoded slash makes `../skills` a single id, which must not be followed out of the design
  // systems.
  assert.equal((await api('GET', '/api/design-systems/..%2Fskills/showcase')).status, 404);
  assert.equal((await api('DELETE', '/api/design-systems/own')).status, 200);
  // Removing the installed system must not touch the folder it was installed from.
  assert.deepEqual(await readdir(join(mine, 'own')), ['DESIGN.md']);
  assert.equal((await api('DELETE', `/api/design-systems/${shipped}`)).status, 403);
});
