/*
 * Runs the community sync against a local HTTP server that plays both catalogues and the image
 * host, writing to a temporary Codex home. The `before` hook starts the server first, because its
 * port goes into the addresses in `env`. The first test fills the pet folder and then syncs again
 * to see skipping and forcing; the later ones do not need what it wrote.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm } from 'node:fs/promises';
import { createServer, type Server } from 'node:http';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { syncCommunityPets } from './community-pets-sync.ts';
import { extOf, sanitizeFolder } from './pet-catalogues.ts';

/**
 * `latin1` makes each character one byte, so `\x89` stays a single byte as the signature needs.
 * With 8 signature bytes and 9 more, the sheet has 17, just past the minimum of 16.
 */
const PNG = Buffer.from('\x89PNG\r\n\x1a\n and more', 'latin1');
const pet = (id: string, sheet: string) => ({ id, displayName: id, spritesheetUrl: sheet });

/** What the two catalogues answer by path; anything else is missing. */
const answers: Record<string, unknown> = {
  '/api/pets?page=1&pageSize=24': {
    pets: [pet('Fluffy Cat #2', '/cat.PNG?v=3'), pet('photo', '/photo.jpg'), pet('!', '/cat.PNG')],
    totalPages: 2,
  },
  '/api/pets?page=2&pageSize=24': { pets: [pet('small', '/small.gif')], totalPages: 2 },
  '/list.json': { pets: [pet('fluffy-cat-2', '/never.png')] },
  '/cat.PNG?v=3': PNG,
  '/photo.jpg': Buffer.from('\xff\xd8\xff\xe0 a photograph', 'latin1'),
  '/small.gif': Buffer.from('GIF89a'),
};

let server: Server;
let home: string;
let env: NodeJS.ProcessEnv;

before(async () => {
  server = createServer((request, response) => {
    // Path and query are matched together, so `/cat.PNG` without `?v=3` would be a 404.
    const answer = answers[request.url ?? ''];
    if (!answer) response.statusCode = 404;
    response.end(Buffer.isBuffer(answer) ? answer : JSON.stringify(answer));
  });
  // Port 0 lets the system pick a free port, which is known only once the server listens.
  await new Promise<void>((listening) => server.listen(0, '127.0.0.1', listening));
  const address = server.address();
  const base = `http://127.0.0.1:${typeof address === 'object' ? address?.port : ''}`;
  home = await mkdtemp(join(tmpdir(), 'vx-pet-sync-'));
  env = { CODEX_HOME: home, VX_PETSHARE_URL: `${base}/`, VX_HATCHERY_URL: `${base}/list.json` };
});

after(async () => {
  server.close();
  await rm(home, { recursive: true, force: true });
});

test('fetches each pet once and names those that are no spritesheets', async () => {
  const report = await syncCommunityPets({}, env);
  // Five entries make three tasks: `!` leaves no folder name, and the hatchery's `fluffy-cat-2`
  // meets the folder already taken by `Fluffy Cat #2`. `errors` is compared with itself here and
  // checked on its own below.
  assert.deepEqual(report, {
    wrote: 1,
    skipped: 0,
    failed: 2,
    total: 3,
    rootDir: join(home, 'pets'),
    errors: report.errors,
  });
  // Sorted because downloads run side by side and may fail in either order. The folder shows
  // twice: `writePet` puts it in its message and the sync puts it in front again.
  assert.deepEqual(report.errors.toSorted(), [
    'photo: photo: spritesheet is not webp/png/gif',
    'small: small: spritesheet too small (6 bytes)',
  ]);
  const dir = join(home, 'pets', 'fluffy-cat-2');
  assert.deepEqual((await readdir(dir)).toSorted(), ['pet.json', 'spritesheet.png']);
  assert.deepEqual(await readFile(join(dir, 'spritesheet.png')), PNG);
  // `displayName` is there but `author` is not, since an undefined member is dropped from JSON.
  assert.deepEqual(JSON.parse(await readFile(join(dir, 'pet.json'), 'utf8')), {
    id: 'Fluffy Cat #2',
    displayName: 'Fluffy Cat #2',
    description: '',
    spritesheetPath: 'spritesheet.png',
    tags: [],
    source: 'codex-pet-share',
    sourceUrl: `${env['VX_PETSHARE_URL']}#/pets/Fluffy%20Cat%20%232`,
  });

  // The limit of 1 leaves just `Fluffy Cat #2`, whose two files exist by now, so it is skipped;
  // `force` then writes it again.
  assert.equal((await syncCommunityPets({ limit: 1, source: 'petshare' }, env)).skipped, 1);
  const forced = await syncCommunityPets({ limit: 1, source: 'petshare', force: true }, env);
  assert.equal(forced.wrote, 1);
});

test('a catalogue that fails or has no address costs one line', async () => {
  const broken = {
    ...env,
    VX_PETSHARE_URL: `${env['VX_PETSHARE_URL']}nowhere`,
    VX_HATCHERY_URL: '',
  };
  const { total, errors } = await syncCommunityPets({}, broken);
  assert.equal(total, 0);
  assert.deepEqual(errors, [
    'petshare list page 1 failed: 404 Not Found',
    'hatchery: set VX_HATCHERY_URL to use it',
  ]);
});

test('folder names and image formats from a catalogue', () => {
  // Slashes and spaces turn into dashes, runs of dashes shrink to one, and the dots and dashes in
  // front are trimmed.
  assert.equal(sanitizeFolder('../../Etc -- Passwd'), 'etc-passwd');
  assert.equal(sanitizeFolder(undefined), '');
  assert.equal(extOf('https://x.example/a.jpg'), 'webp');
  // The query is cut off first, so its `.png` does not count.
  assert.equal(extOf('/a.b/sheet.gif?x=1.png'), 'gif');
});
