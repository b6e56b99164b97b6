/*
 * Runs the import routes against one real daemon whose data and uploads lie in a temporary folder
 * shared by the tests. Small helpers post a zip or a JSON body and hand back the status with the
 * parsed answer, and the tests then compare that answer with what is on the disk. Order matters:
 * the desktop test switches on a gate that stays on in this process, so folder imports without a
 * token have to be tested before it.
 */
import assert from 'node:assert/strict';
import {
  mkdir,
  mkdtemp,
  readdir,
  readFile,
  realpath,
  rm,
  symlink,
  writeFile,
} from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { after, before, test } from 'node:test';
import { ZipFile } from 'yazl';
import {
  setDesktopAuthSecret,
  signDesktopImportToken,
} from '../../../http/desktop-import-token.ts';
import { type RunningDaemon, startServer } from '../../../server.ts';
import { sanitizeZipPath } from './design-archive.ts';

let folder: string;
let daemon: RunningDaemon;
before(async () => {
  // The temporary directory can itself lie behind a link, as on macOS. The import stores real
  // paths, so without `realpath` the comparison with `site` further down would fail there.
  folder = await realpath(await mkdtemp(join(tmpdir(), 'vx-import-')));
  process.env['VX_DATA_DIR'] = join(folder, 'data');
  process.env['TMPDIR'] = folder; // uploads land there
  // Port 0 lets the system pick a free one, and the tests take the address from `daemon.url`. The
  // environment has to be set before this call.
  daemon = await startServer({ port: 0, returnServer: true });
});
after(async () => {
  daemon.server.close();
  await daemon.shutdown();
  await rm(folder, { recursive: true });
});

async function answer(response: Response) {
  // biome-ignore lint/suspicious/noExplicitAny: each test knows the form of the answers it asks for
  return { status: response.status, body: (await response.json()) as any };
}

async function importFolder(body: object, token?: string) {
  const headers = {
    'content-type': 'application/json',
    ...(token && { 'x-vx-desktop-import-token': token }),
  };
  const init = { method: 'POST', headers, body: JSON.stringify(body) };
  return answer(await fetch(`${daemon.url}/api/import/folder`, init));
}

/**
 * No content type is set, because `fetch` adds the multipart one with its boundary. The default
 * name ends in capitals to show that the check of the extension ignores case.
 */
async function importArchive(bytes: Buffer, name = 'export.ZIP') {
  const form = new FormData();
  form.append('file', new Blob([new Uint8Array(bytes)]), name);
  const init = { method: 'POST', body: form };
  return answer(await fetch(`${daemon.url}/api/import/claude-design`, init));
}

type Member = [name: string, body?: string | Buffer, mode?: number];

function zipOf(...members: Member[]): Promise<Buffer> {
  const zip = new ZipFile();
  // A member given by name alone has that name as its text. The default mode marks a regular file;
  // 0o120777, used below, marks a symbolic link whose body is its target.
  for (const [name, body = name, mode = 0o100644] of members) {
    zip.addBuffer(Buffer.from(body), name, { mode, compress: body.length > 0 });
  }
  zip.end();
  return buffer(zip.outputStream);
}

/** Changes names that the writer would refuse; both texts have the same length. */
function patched(zip: Buffer, from: string, to: string): Buffer {
  // Latin-1 maps each byte to one character and back, so the binary parts survive the round trip.
  // Equal length keeps the offsets and name lengths recorded in the zip right.
  return Buffer.from(zip.toString('latin1').replaceAll(from, to), 'latin1');
}

test('a design archive becomes a project that opens with its page', async () => {
  // The patched name holds two backslashes and has eight characters, like `a/xb.css`. It comes out
  // as `a/b.css`.
  const zip = patched(
    await zipOf(
      ['site/index.html'],
      ['about.html'],
      ['a/xb.css', 'p {}'],
      // An agent would run the commands in these.
      ['.claude/settings.json'],
      ['opencode.json'],
    ),
    'a/xb.css',
    'a\\\\b.css',
  );
  const { status, body } = await importArchive(zip);
  assert.equal(status, 200, body.error);
  // The files follow the order of the archive, and the two agent settings are left out without
  // failing the import. The folder listing below shows that they were not written either.
  assert.deepEqual(body.files, ['site/index.html', 'about.html', 'a/b.css']);
  // The page at the top level is chosen, although `site/index.html` comes earlier in the archive.
  assert.equal(body.entryFile, 'about.html');
  assert.equal(body.project.name, 'export');
  assert.equal(body.project.metadata.sourceFileName, 'export.ZIP');
  const projectFolder = join(folder, 'data', 'projects', body.project.id);
  assert.equal(await readFile(join(projectFolder, 'a/b.css'), 'utf8'), 'p {}');
  assert.deepEqual((await readdir(projectFolder)).sort(), ['a', 'about.html', 'site']);
  const tabs = await fetch(`${daemon.url}/api/projects/${body.project.id}/tabs`);
  assert.deepEqual(await tabs.json(), { tabs: ['about.html'], active: 'about.html' });
});

test('a hostile archive leaves no file and no project behind', async () => {
  // A snapshot of the three places where a failed import could leave something. Comparing
  // snapshots, not expecting empty ones, allows for the project that the test above has made.
  const leftBehind = async () => ({
    data: await readdir(join(folder, 'data', 'projects')),
    projects: (await answer(await fetch(`${daemon.url}/api/projects`))).body.projects.length,
    uploads: await readdir(join(folder, 'vx-uploads')),
  });
  const page: Member = ['index.html'];
  // Five members of 24 MiB make 120 MiB, while each is smaller than the single file refused in the
  // case `big`. So it is the total that gets refused there.
  const big = Buffer.alloc(24 * 1024 * 1024);
  const small = await zipOf(page, ['x.txt', 'abcdefgh'.repeat(99)]);
  const lying = Buffer.from(small);
  // In the central directory of a zip a name follows 46 fixed bytes, and the unpacked size stands
  // at byte 24 of them. That directory comes after the members, so the last match is the right
  // one. The entry then claims 5 bytes for a text of 792.
  const directoryHeader = small.lastIndexOf('x.txt') - 46;
  lying.writeUInt32LE(5, directoryHeader + 24);
  // The members are empty, so that their number is refused and not their size.
  const many = Array.from({ length: 5001 }, (_, index): Member => [`${index}.html`, '']);
  // Most cases add one bad member to a page that could be imported by itself, so the refusal must
  // come from that member. The patterns end in `$` where the end of the message tells the cases
  // apart, such as one file too large against the total.
  const cases: [zip: Buffer, error: RegExp][] = [
    [patched(await zipOf(page, ['up/x.html']), 'up/', '../'), /invalid file name$/],
    [patched(await zipOf(page, ['rx.html']), 'rx.', '/x.'), /absolute zip paths/],
    [patched(await zipOf(page, ['Cdx.html']), 'Cdx', 'C:x'), /absolute zip paths/],
    [await zipOf(page, ['.live-artifacts/x']), /reserved project path$/],
    [await zipOf(page, ['link', '/etc', 0o120777]), /links in a zip are not supported: link$/],
    [lying, /unpacks to more than 5 bytes: x\.txt$/],
    [await zipOf(page, ['big', Buffer.alloc(25 * 1024 * 1024 + 1)]), /zip file too large: big$/],
    [
      await zipOf(page, ...['a', 'b', 'c', 'd', 'e'].map((name): Member => [name, big])),
      /too large$/,
    ],
    [await zipOf(...many), /zip contains too many files$/],
    [await zipOf(['a.txt']), /zip does not contain an HTML file$/],
    // Passes every check, but no folder can hold both.
    [await zipOf(page, ['a'], ['a/b.html']), /EEXIST|ENOTDIR/],
    [Buffer.from('no zip'), /missing central directory$/],
  ];
  const before = await leftBehind();
  for (const [zip, error] of cases) {
    const { status, body } = await importArchive(zip, 'hostile.zip');
    assert.equal(status, 400);
    assert.match(body.error, error);
  }
  // Only the name is at fault here: the route refuses it before it opens the archive, but must
  // still delete the upload.
  assert.deepEqual(await importArchive(small, 'hostile.zip.txt'), {
    status: 400,
    body: { error: 'expected a .zip file' },
  });
  assert.deepEqual(await leftBehind(), before);
});

test('a folder becomes a project where it lies', async () => {
  const site = join(folder, 'site');
  await mkdir(site);
  await writeFile(join(site, 'Start.HTM'), '');
  await symlink(site, join(folder, 'link'));
  // One request covers several rules: the space before the path is trimmed, the link is resolved
  // to `site`, and the blank name gives way to the name of the real folder, not that of the link.
  const { body } = await importFolder({ baseDir: ` ${join(folder, 'link')}`, name: '  ' });
  assert.equal(body.project.name, 'site');
  assert.deepEqual(body.project.metadata, {
    kind: 'prototype',
    baseDir: site,
    importedFrom: 'folder',
    entryFile: 'Start.HTM',
  });

  // The first message comes from the route itself, the others from `findImportFolder`. The last
  // case lies below the data directory, so not just that directory itself is refused.
  const refusals: [baseDir: unknown, message: string][] = [
    [' ', 'baseDir required'],
    ['site', 'baseDir must be absolute'],
    [join(folder, 'none'), 'folder not found'],
    [join(site, 'Start.HTM'), 'path must be a directory'],
    ['/', 'cannot import the filesystem root'],
    [join(folder, 'data', 'projects'), 'cannot import the data directory'],
  ];
  for (const [baseDir, message] of refusals) {
    const refused = await importFolder({ baseDir });
    assert.deepEqual(refused, { status: 400, body: { error: { code: 'BAD_REQUEST', message } } });
  }
});

test('in the desktop application only a folder that its user picked is imported, once', async () => {
  const secret = Buffer.from('secret');
  const expiry = new Date(Date.now() + 60_000).toISOString();
  const tokenFor = (baseDir: string, nonce: string) =>
    signDesktopImportToken(secret, baseDir, { nonce, expiry });
  setDesktopAuthSecret(secret);

  const picked = await importFolder({ baseDir: folder }, tokenFor(folder, 'one'));
  assert.equal(picked.body.project.metadata.fromTrustedPicker, true);
  // Spent, although the import then failed.
  assert.equal((await importFolder({ baseDir: '/' }, tokenFor('/', 'two'))).status, 400);
  // The root passes the gate and is refused only by the folder check, with 400. The second try
  // gets 403 from the gate, which shows that the nonce was used up by an import that made no
  // project.
  const again = await importFolder({ baseDir: '/' }, tokenFor('/', 'two'));
  assert.equal(again.status, 403);
  assert.deepEqual(again.body.error.details, { reason: 'token nonce already used' });
  assert.equal((await importFolder({ baseDir: folder })).status, 403);

  // Taking the secret away does not switch the gate off. Requests now get 503 until a secret is
  // registered again, even with a token that was signed correctly.
  setDesktopAuthSecret(null);
  const pending = await importFolder({ baseDir: folder }, tokenFor(folder, 'three'));
  assert.equal(pending.status, 503);
  assert.equal(pending.body.error.code, 'DESKTOP_AUTH_PENDING');
});

test('names that Windows would refuse or hide are changed there', () => {
  // The platform is an argument, so both results can be checked on any system. The colon and the
  // question mark each become an underscore; the slash stays, as it separates folders.
  const name = 'pages/Home: what now?.html';
  assert.equal(sanitizeZipPath(name, 'win32'), 'pages/Home_ what now_.html');
  assert.equal(sanitizeZipPath(name, 'darwin'), name);
});
