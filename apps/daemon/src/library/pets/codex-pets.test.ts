/*
 * Tests the pet listing, the spritesheet lookup and the id and folder rules against real files in
 * a temporary folder. One `before` hook builds a user root and a bundled root, which the tests
 * only read, so their order does not matter.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { after, before, test } from 'node:test';
import {
  listCodexPets,
  readCodexPetSpritesheet,
  resolveCodexPetsRoot,
  sanitizeId,
} from './codex-pets.ts';

let folder: string;
let own: string;
let bundledRoot: string;

before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-pets-'));
  own = join(folder, 'own');
  bundledRoot = join(folder, 'bundled');
  // The order counts, since a file's position sets its time.
  const files = {
    'secret.png': '',
    'own/fuzzy_red-panda/spritesheet.gif': '',
    'own/fuzzy_red-panda/pet.json': '{"spritesheetPath": "../../secret.png", "displayName": 7}',
    'own/moss/pet.json': '{"displayName": "No sheet"}',
    'own/otter/sheet': '',
    'own/otter/pet.json': '{"spritesheetPath": "sheet", "displayName": " Otto "}',
    'bundled/moss/spritesheet.webp': '',
    'bundled/otter/spritesheet.webp': '',
  };
  for (const [at, [name, text]] of Object.entries(files).entries()) {
    const path = join(folder, name);
    await mkdir(dirname(path), { recursive: true });
    await writeFile(path, text);
    // Earlier entries are newer by one second each, which makes the sort order certain.
    // `own/otter/sheet` at position 4 gets 1000 - 4 = 996 seconds, listed as 996_000 milliseconds.
    await utimes(path, 1000 - at, 1000 - at);
  }
});

after(() => rm(folder, { recursive: true, force: true }));

test('lists the pets that have a spritesheet, newest first, the user’s own before built-in ones', async () => {
  const { pets, rootDir } = await listCodexPets({ baseUrl: 'http://x', bundledRoot }, own);
  assert.equal(rootDir, own);
  // `fuzzy_red-panda` falls back to its GIF because the declared path leaves its folder, and to a
  // name made from the folder because 7 is no text. `otter` is the user's copy, yet marked bundled
  // since its id exists there too. `moss` comes from the bundled root, as the user's has no sheet.
  assert.deepEqual(
    pets.map((pet) => [pet.id, pet.displayName, pet.spritesheetExt, pet.bundled, pet.hatchedAt]),
    [
      ['fuzzy_red-panda', 'Fuzzy Red Panda', 'gif', false, 999_000],
      ['otter', 'Otto', 'png', true, 996_000],
      ['moss', 'Moss', 'webp', true, 994_000],
    ],
  );
  assert.equal(pets[1]?.spritesheetUrl, 'http://x/api/codex-pets/otter/spritesheet');
  assert.deepEqual((await listCodexPets({}, join(folder, 'missing'))).pets, []);
});

test('finds one pet’s spritesheet by an id that can name nothing outside', async () => {
  const find = (id: string) => readCodexPetSpritesheet(id, { bundledRoot }, own);
  // `../otter` is reduced to `otter`, so the lookup succeeds inside the root.
  assert.deepEqual(await find('../otter'), { absPath: join(own, 'otter', 'sheet'), ext: 'png' });
  assert.equal((await find('moss'))?.absPath, join(bundledRoot, 'moss', 'spritesheet.webp'));
  assert.equal(await find('..'), undefined);
  // The space and slash go, the three dots shrink to one, and the punctuation at both ends is
  // trimmed.
  assert.equal(sanitizeId('..a b...c/_'), 'ab.c');
});

test('the pet folder follows CODEX_HOME', () => {
  assert.equal(
    resolveCodexPetsRoot({ CODEX_HOME: ` ${folder} ` }, '/home/a'),
    join(folder, 'pets'),
  );
  // A blank setting counts as unset.
  assert.equal(resolveCodexPetsRoot({ CODEX_HOME: ' ' }, folder), join(folder, '.codex', 'pets'));
});
