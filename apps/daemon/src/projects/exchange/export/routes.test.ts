/*
 * Starts a real daemon on a temporary data folder and checks the export routes over HTTP. Projects
 * are written straight to disk, each test under its own id, so the tests share the daemon without
 * touching each other's files. The desktop's PDF exporter is replaced by a function that records
 * its input in `printed`. The expected values spell out full answers, including headers, error
 * codes and messages.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { readZip } from '@vantrel/platform/zip-reader';
import { type RunningDaemon, startServer } from '../../../server.ts';
import type { DesktopPdfExportInput } from './desktop-pdf.ts';

let dataDir: string;
let daemon: RunningDaemon;
const printed: DesktopPdfExportInput[] = [];

before(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'vx-export-'));
  // Has to be set before the daemon starts, so that it looks for projects where `project` writes
  // them.
  process.env['VX_DATA_DIR'] = dataDir;
  // Stands for the desktop shell and prints nothing. Its result should reach the client unchanged.
  const desktopPdfExporter = async (input: DesktopPdfExportInput) => {
    printed.push(input);
    return { ok: true, canceled: true } as const;
  };
  // Port 0 lets the system pick a free port; the helpers take the address from `daemon.url`.
  daemon = await startServer({ port: 0, returnServer: true, desktopPdfExporter });
});
after(async () => {
  daemon.server.close();
  await daemon.shutdown();
  // Last, when the daemon has shut down and no longer needs the folder.
  await rm(dataDir, { recursive: true });
});

/**
 * Writes files only and creates no project record, so the routes have to cope with an id that the
 * store doesn't know.
 */
async function project(id: string, files: Record<string, string | Buffer>): Promise<string> {
  const folder = join(dataDir, 'projects', id);
  for (const [name, content] of Object.entries(files)) {
    // The `..` turns the file's path into that of its folder: `pages/css/site.css` creates
    // `pages/css`.
    await mkdir(join(folder, name, '..'), { recursive: true });
    await writeFile(join(folder, name), content);
  }
  return folder;
}

const get = (path: string) => fetch(`${daemon.url}/api/projects/${path}`);
const post = (path: string, body: unknown) =>
  fetch(`${daemon.url}/api/projects/${path}`, {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify(body),
  });
/**
 * Boils an error answer down to status, code and message, for comparison in one go.
 */
const refusal = async (response: Response) => {
  const { error } = (await response.json()) as { error: { code: string; message: string } };
  return [response.status, error.code, error.message];
};

test('archives are named after the folder, the project or its id', async () => {
  await project('menu', { 'a.html': 'x', 'sub dir/b.txt': 'y', '.env': 'KEY' });
  const named = async (response: Response) => {
    assert.equal(response.headers.get('content-type'), 'application/zip');
    // Sorted, so that the order inside the archive doesn't matter.
    const names = [...readZip(Buffer.from(await response.arrayBuffer()))].map(({ name }) => name);
    return [response.headers.get('content-disposition'), names.sort()];
  };
  const plain = (name: string) => `attachment; filename="${name}"; filename*=UTF-8''${name}`;
  // A whole archive gains two generated design files and leaves out `.env`. The batch below holds
  // just the file asked for.
  const whole = ['DESIGN-HANDOFF.md', 'DESIGN-MANIFEST.json', 'a.html', 'sub dir/b.txt'];
  // A blank root means the whole project. Without a folder name or a record, the id names the
  // archive.
  assert.deepEqual(await named(await get('menu/archive?root=%20')), [plain('menu.zip'), whole]);
  const [part] = await named(await get('menu/archive?root=sub%20dir'));
  assert.equal(part, plain('sub-dir.zip'));

  // Creates the record for the folder that already exists. From here on its name wins over the id;
  // "é" becomes "_" in the plain file name and `%C3%A9` in the UTF-8 one.
  assert.equal((await post('', { id: 'menu', name: 'Café menu' })).status, 200);
  assert.deepEqual(await named(await post('menu/archive/batch', { files: ['a.html'] })), [
    `attachment; filename="Caf_-menu.zip"; filename*=UTF-8''Caf%C3%A9-menu.zip`,
    ['a.html'],
  ]);

  // One ineligible file refuses the whole batch, even next to a good one.
  const cases: [Response, (string | number)[]][] = [
    [
      await get('menu/archive?root=a.html'),
      [404, 'FILE_NOT_FOUND', 'archive root is not a directory'],
    ],
    [await get('menu/archive?root=../x'), [400, 'BAD_REQUEST', 'invalid file name']],
    [
      await post('menu/archive/batch', { files: ['a.html', '.env'] }),
      [400, 'BAD_REQUEST', '1 file(s) ineligible for archive: .env'],
    ],
    [
      await post('menu/archive/batch', { files: [] }),
      [400, 'BAD_REQUEST', 'files must be a non-empty array'],
    ],
  ];
  for (const [response, expected] of cases) assert.deepEqual(await refusal(response), expected);
});

test('a page leaves as one file with all that it shows', async () => {
  // `base.css` imports itself, mentions itself in a comment and names a font that doesn't exist;
  // all three references have to survive as written.
  const folder = await project('page', {
    'pages/a.html': `<link rel="stylesheet" href="css/site.css"><script type="module" src="app.js"></script>
<img src="../img/dot.png" srcset="../img/dot.png 1x, gone.png 2x"><p style="background:url(&quot;../img/dot.png&quot;)">`,
    'pages/css/site.css': '@import "base.css"; p{background:url(../../img/dot.png)}',
    'pages/css/base.css': '/* url(base.css) */ @import url(base.css); a{src:url("x.woff")}',
    'pages/app.js': 'import { n } from "./n.js"; n();',
    'pages/n.js': 'export const n = () => 1;',
    'img/dot.png': Buffer.from([1, 2, 3]),
    'secrets.html': '<link rel="stylesheet" href=".env"><img src="link.png">',
    '.env': 'KEY',
  });
  // A harmless name that leads to the private file, to show that a link doesn't get its content
  // into the page either.
  await symlink('.env', join(folder, 'link.png'));

  const response = await get('page/export/pages/a.html?inline=TRUE');
  assert.equal(response.headers.get('content-type'), 'text/html; charset=utf-8');
  assert.equal(response.headers.get('content-security-policy'), 'sandbox allow-scripts');
  const url = (mime: string, text: string) =>
    `data:${mime};base64,${Buffer.from(text).toString('base64')}`;
  const dot = url('image/png', '\x01\x02\x03');
  // The file's text is unchanged inside its data URL, since the import of itself finds nothing
  // while the file is still being read.
  const base = url(
    'text/css;charset=utf-8',
    '/* url(base.css) */ @import url(base.css); a{src:url("x.woff")}',
  );
  const n = url('text/javascript;charset=utf-8', 'export const n = () => 1;');
  // Data URLs nest from the inside out: `n.js` is encoded first, its URL replaces the path in
  // `app.js`, and that text is encoded in turn. A module with relative imports therefore keeps its
  // `src` instead of becoming a block.
  const app = url('text/javascript;charset=utf-8', `import { n } from "${n}"; n();`);
  assert.equal(
    await response.text(),
    `<style data-vx-inline-asset="css/site.css">
@import "${base}"; p{background:url(${dot})}
</style><script type="module" src="${app}"></script>
<img src="${dot}" srcset="${dot} 1x, gone.png 2x"><p style="background:url(&quot;${dot}&quot;)">`,
  );
  const secrets = await (await get('page/export/secrets.html?inline=1')).text();
  assert.equal(secrets, '<link rel="stylesheet" href=".env"><img src="link.png">');
});

test('what is no page, or too large a page, is refused', async () => {
  // One more than the 500 allowed. Repeats of the same file count separately.
  const links = '<script src="a.css"></script>'.repeat(501);
  // One byte over 2 MiB, which gives the 2097153 in the message.
  const large = Buffer.alloc(2 * 1024 * 1024 + 1);
  await project('odd', { 'a.css': 'p{}', 'large.css': large, 'links.html': links });
  // `large.css` is both too large and no page; the 413 shows that size is checked before type.
  const cases: [string, (string | number)[]][] = [
    ['links.html', [400, 'BAD_REQUEST', "query parameter 'inline=1' is required"]],
    ['gone.html?inline=1', [404, 'FILE_NOT_FOUND']],
    ['a.css?inline=1', [415, 'UNSUPPORTED_MEDIA_TYPE', 'export endpoint only supports HTML files']],
    [
      'large.css?inline=1',
      [413, 'PAYLOAD_TOO_LARGE', 'owner html 2097153 bytes exceeds MAX_INLINE_OWNER_BYTES 2097152'],
    ],
    [
      'links.html?inline=1',
      [
        413,
        'PAYLOAD_TOO_LARGE',
        'InlineAssetsLimitError: found 501 candidates, exceeds maxCandidates 500',
      ],
    ],
  ];
  for (const [path, expected] of cases) {
    const answer = await refusal(await get(`odd/export/${path}`));
    // Compares only as many parts as a case lists, so the missing page is checked without its
    // message.
    assert.deepEqual(answer.slice(0, expected.length), expected);
  }
});

test('the desktop shell prints pages', async () => {
  await project('deck', { 'slides/Q3 plan.html': '<h1>Größe</h1>' });
  const fileName = 'slides/Q3 plan.html';
  // The blank title gives way to one made from the file name, and the string 'true' doesn't count
  // as a deck.
  const answer = await post('deck/export/pdf', { fileName, title: '  ', deck: 'true' });
  assert.deepEqual(await answer.json(), { ok: true, canceled: true });
  assert.deepEqual(printed, [
    {
      baseHref: `${daemon.url}/api/projects/deck/raw/slides/`,
      deck: false,
      defaultFilename: 'Q3-plan.pdf',
      html: '<h1>Größe</h1>',
      title: 'Q3 plan',
    },
  ]);
  const missing = await refusal(await post('deck/export/pdf', { fileName: 'gone.html' }));
  assert.deepEqual(missing.slice(0, 2), [404, 'FILE_NOT_FOUND']);
});
