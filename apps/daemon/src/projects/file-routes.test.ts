/*
 * Drives the file routes of a running test daemon over HTTP, so routing, decoding, status codes
 * and headers are checked together with what ends up on disk. The tests share one daemon and the
 * folder of project p, which is prepared before the first of them. What a test writes stays there
 * for those after it, so later tests look for particular names and don't expect an empty folder.
 * The helper api sends a request to that project, and form builds the multipart bodies.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, readFile, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { startTestDaemon, type TestDaemon } from '../testing/daemon.ts';

let daemon: TestDaemon;
let folder: string;
before(async () => {
  daemon = await startTestDaemon();
  // The project exists only as a folder. This mkdir is not recursive, so the daemon must have made
  // the projects folder by now.
  folder = join(daemon.dataDir, 'projects', 'p');
  await mkdir(folder);
});
after(() => daemon.stop());

const api = (method: string, path: string, body?: unknown, headers?: Record<string, string>) =>
  // biome-ignore lint/suspicious/noExplicitAny: each test knows the form of the answers it asks for
  daemon.api<any>(method, `/api/projects/p${path}`, body, headers);

/**
 * The content of each file is its index in names, which lets a test tell two files of the same
 * name apart. Files are appended, not set, because set would keep only the last of them.
 */
const form = (field: string, names: string[], fields: Record<string, string> = {}) => {
  const data = new FormData();
  for (const [name, value] of Object.entries(fields)) data.set(name, value);
  for (const [index, name] of names.entries()) data.append(field, new Blob([`${index}`]), name);
  return data;
};

test('files are written, found, renamed and removed', async () => {
  const written = await api('POST', '/files', {
    name: 'sub/my page.html',
    content: Buffer.from('<h1>Größe</h1>').toString('base64'),
    encoding: 'base64',
  });
  // A name sent as JSON keeps its folder, and the space in it becomes a hyphen.
  assert.equal(written.body.file.name, 'sub/my-page.html');
  assert.equal((await api('GET', '/files/sub/my-page.html')).body, '<h1>Größe</h1>');
  // A multipart name is flattened instead: the slash of a/b.txt becomes an underscore. The name
  // field also wins over x.txt, the name of the file itself.
  const flat = await api('POST', '/files', form('file', ['x.txt'], { name: 'a/b.txt' }));
  assert.equal(flat.body.file.name, 'a_b.txt');

  // The query decodes to <H1 and still finds <h1>, so letter case doesn't count.
  const search = await api('GET', '/search?q=%3CH1&pattern=sub/*&max=5000');
  assert.deepEqual(search.body, {
    query: '<H1',
    matches: [{ file: 'sub/my-page.html', line: 1, snippet: '<h1>Größe</h1>' }],
  });

  const rename = (from: string, to: string) => api('POST', '/files/rename', { from, to });
  assert.equal((await rename('sub/my-page.html', 'a_b.txt')).status, 409);
  assert.equal((await rename('gone.html', 'b.html')).status, 404);
  assert.equal((await rename('sub/my-page.html', 'new.html')).body.newName, 'new.html');
  // Zero filters nothing, since listFiles heeds only times above it. The names are sorted here
  // because the listing is ordered by time of change.
  const { files } = (await api('GET', '/files?since=0')).body;
  assert.deepEqual(files.map((file: { name: string }) => file.name).sort(), [
    'a_b.txt',
    'new.html',
  ]);
  // Both delete routes share a handler, so the second call meets a file that is already gone.
  assert.deepEqual((await api('DELETE', '/raw/new.html')).body, { ok: true });
  assert.equal((await api('DELETE', '/files/new.html')).body.error.code, 'FILE_NOT_FOUND');

  const untyped = { name: 'a.html', content: '', artifactManifest: 'x' };
  assert.equal(
    (await api('POST', '/files', untyped)).body.error.message,
    'invalid artifactManifest: artifactManifest must be an object',
  );
  // The status is that of the preview's own error. The code stays BAD_REQUEST because only a 404
  // is reported as FILE_NOT_FOUND.
  const preview = await api('GET', '/files/a_b.txt/preview');
  assert.deepEqual([preview.status, preview.body.error.code], [415, 'BAD_REQUEST']);
});

test('players get the part of a film that they ask for', async () => {
  // The values repeat after 251 bytes, so a slice that starts a few bytes off differs from the
  // right one. Byte 800, for example, holds 47.
  const film = Buffer.from(Array.from({ length: 1000 }, (_, index) => index % 251));
  await writeFile(join(folder, 'film.mp4'), film);
  // Range sent, status, Content-Range, then the slice of the film expected as body. The slice
  // excludes its end while the header includes it: 10-19 is subarray(10, 20). Several ranges at
  // once get the whole film.
  const cases: [string, number, string | null, number, number][] = [
    ['bytes=0-', 206, 'bytes 0-999/1000', 0, 1000],
    ['bytes=-200', 206, 'bytes 800-999/1000', 800, 1000],
    ['bytes=10-19', 206, 'bytes 10-19/1000', 10, 20],
    ['bytes=1000-', 416, 'bytes */1000', 0, 0],
    ['bytes=0-1,5-6', 200, null, 0, 1000],
  ];
  for (const [range, status, contentRange, start, end] of cases) {
    const response = await fetch(`${daemon.url}/api/projects/p/raw/film.mp4`, {
      headers: { range },
    });
    assert.equal(response.status, status, range);
    assert.equal(response.headers.get('content-range'), contentRange);
    assert.equal(response.headers.get('content-type'), 'video/mp4');
    assert.deepEqual(Buffer.from(await response.arrayBuffer()), film.subarray(start, end));
  }
});

test('nothing outside the project is read, written or removed', async () => {
  const secret = join(daemon.folder, 'secret.txt');
  await writeFile(secret, 'secret');
  await symlink(secret, join(folder, 'link.txt'));
  await symlink(daemon.folder, join(folder, 'way-out'));
  // Ways out of the folder: parent segments with either slash, an absolute path, a drive letter, a
  // reserved folder and links to a file and a folder. The slashes are encoded so that they arrive
  // inside one URL segment. From projects/p, ../../app.sqlite would be a file in the data folder.
  const outside = [
    '%2e%2e%2f%2e%2e%2fapp.sqlite',
    '..%5C..%5Capp.sqlite',
    `%2F${encodeURIComponent(secret.slice(1))}`,
    'C:/x.txt',
    '.live-artifacts/x',
    'link.txt',
    'way-out/secret.txt',
  ];
  for (const path of outside) {
    for (const [method, route] of [
      ['GET', 'raw'],
      ['GET', 'files'],
      ['DELETE', 'raw'],
    ] as const) {
      const { status, body } = await api(method, `/${route}/${path}`);
      assert.deepEqual([status, body.error?.code], [400, 'BAD_REQUEST'], `${method} ${path}`);
    }
    // A JSON body is not URL-decoded, so the name must be sent in the form that the routes above
    // get after decoding.
    const name = decodeURIComponent(path);
    // Writing answers 500 for a refused path, where renaming answers 400, because the two handlers
    // map unknown errors differently.
    assert.equal((await api('POST', '/files', { name, content: 'mine' })).status, 500, path);
    assert.equal((await api('POST', '/files/rename', { from: name, to: 'x' })).status, 400, path);
  }
  for (const id of ['%2e%2e', '..%2fp']) {
    const answer = await daemon.api('POST', `/api/projects/${id}/upload`, form('files', ['a']));
    assert.notEqual(answer.status, 200);
  }
  // Checked last, after the writes and deletions through both links have been tried.
  assert.equal(await readFile(secret, 'utf8'), 'secret');
});

test('uploads keep every file, under a name that stays in the folder', async () => {
  const names = ['image.png', 'image.png', '../../evil.sh', '.mcp.json', 'Größe 1.txt'];
  const { status, body } = await api('POST', '/upload', form('files', names));
  assert.equal(status, 200);
  const stored = await readdir(folder);
  for (const [index, file] of body.files.entries()) {
    // A prefix of eight characters, perhaps four more, then the name. Neither a slash nor a space
    // matches, and letters outside ASCII do.
    assert.match(file.name, /^[a-z\d]{8}-(?:[a-z\d]{4}-)?[\p{L}\d._-]+$/u);
    assert.ok(stored.includes(file.name));
    // The two files called image.png must hold 0 and 1, so neither has replaced the other.
    assert.equal(await readFile(join(folder, file.path), 'utf8'), `${index}`);
  }
  assert.equal(body.files[4].originalName, 'Größe 1.txt');
  const tooMany = await api('POST', '/upload', form('files', Array(13).fill('a.png')));
  assert.equal(tooMany.body.error.message, 'unexpected file field');
  // This route takes its file from the field named file, so files is refused.
  const misplaced = await api('POST', '/files', form('files', ['a.png']));
  assert.equal(misplaced.body.error.message, 'unexpected file field');
});

test('sandboxed pages read the design, not the settings beside it', async () => {
  await mkdir(join(folder, '.vx-skills'), { recursive: true });
  for (const name of ['page.css', '.mcp.json', '.vx-skills/kit.js']) {
    await writeFile(join(folder, name), '{}');
  }
  await mkdir(join(folder, '.git'));
  // The target is relative to the link's own folder, so alias.json leads to .mcp.json beside it.
  // Its own name looks harmless, and only the resolved name gives it away.
  await symlink('.mcp.json', join(folder, 'alias.json'));
  // An origin of null is what browsers send for a sandboxed page.
  const read = (path: string) => api('GET', `/raw/${path}`, undefined, { origin: 'null' });
  const cases = {
    'page.css': 200,
    '.vx-skills/kit.js': 200,
    '.mcp.json': 404,
    'a/%5C.mcp.json': 404,
    'alias.json': 404,
    '.git': 404,
  };
  for (const [path, status] of Object.entries(cases)) {
    const answer = await read(path);
    assert.equal(answer.status, status, path);
    // Refusals carry the header too, so that the page can read the status.
    assert.equal(answer.headers.get('access-control-allow-origin'), '*');
  }
  // Without that origin the same settings file is served.
  assert.equal((await api('GET', '/raw/.mcp.json')).status, 200);
  const skillPage = await api('GET', '/files/.vx-skills/kit.js');
  assert.equal(skillPage.headers.get('content-security-policy'), 'sandbox allow-scripts');
});
