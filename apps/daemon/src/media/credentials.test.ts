import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, beforeEach, test } from 'node:test';
import { configFile } from './config-file.ts';
import {
  readMaskedConfig,
  resolveModelAlias,
  resolveProviderConfig,
  writeConfig,
} from './credentials.ts';

let home: string;
const file = () => join(home, 'settings', 'media-config.json');

before(async () => {
  home = await mkdtemp(join(tmpdir(), 'vx-media-'));
  for (const name of Object.keys(process.env)) {
    if (/_(KEY|TOKEN)$/.test(name)) delete process.env[name];
  }
  process.env['HOME'] = home;
  process.env['VX_MEDIA_CONFIG_DIR'] = '~/settings';
});
beforeEach(() => rm(join(home, 'settings'), { recursive: true, force: true }));
after(() => rm(home, { recursive: true, force: true }));

const save = (providers: unknown, more = {}) => writeConfig('/root', { providers, ...more });

test('a key is found in the environment, the settings, then in an agent login', async () => {
  const keyOf = async () => (await resolveProviderConfig('/root', 'openai')).apiKey;
  const shown = async () => (await readMaskedConfig('/root')).providers['openai'];
  assert.equal(await keyOf(), '');
  await mkdir(join(home, '.codex'));
  await writeFile(join(home, '.codex', 'auth.json'), '{"OPENAI_API_KEY":" login "}');
  assert.equal(await keyOf(), 'login');
  assert.deepEqual(await shown(), {
    configured: true,
    source: 'codex-auth',
    apiKeyTail: '',
    baseUrl: '',
  });
  await save({ openai: { apiKey: ' sk-stored ', baseUrl: 'http://x' } });
  assert.equal(await keyOf(), 'sk-stored');
  process.env['VX_OPENAI_API_KEY'] = ' ';
  process.env['OPENAI_API_KEY'] = 'sk-env';
  assert.deepEqual(await resolveProviderConfig('/root', 'openai'), {
    apiKey: 'sk-env',
    baseUrl: 'http://x',
  });
  assert.deepEqual([(await shown())?.source, (await shown())?.apiKeyTail], ['env', 'ored']);
});

test('a save keeps what the client never saw and refuses to lose everything', async () => {
  await mkdir(join(home, 'settings'));
  await writeFile(file(), '{"aliases":{"sora-2":" s2 "," ":"x"}}');
  await save({ fal: { apiKey: 'f' }, suno: { apiKey: 's' }, kling: { model: 'k' }, nobody: {} });
  const { providers, aliases } = await save({ fal: { apiKey: ' ', preserveApiKey: true } });
  assert.deepEqual([providers['fal']?.apiKeyTail, providers['suno']?.configured], ['f', false]);
  assert.deepEqual(aliases.stored, { 'sora-2': 's2' });
  assert.equal(await resolveModelAlias('/root', 'sora-2'), 's2');
  assert.equal((await stat(file())).mode & 0o777, 0o600);

  await assert.rejects(save({}, { force: 'true' }), {
    status: 409,
    message: 'refusing to wipe 1 configured provider(s) without force=true: fal',
  });
  await save({}, { force: true });
  assert.deepEqual(JSON.parse(await readFile(file(), 'utf8')), {
    providers: {},
    aliases: { 'sora-2': 's2' },
  });
});

test('a damaged file is reported without what it says', async () => {
  await mkdir(join(home, 'settings'));
  await writeFile(file(), '{"providers":{"fal":{"apiKey": sk-123');
  await assert.rejects(resolveProviderConfig('/root', 'fal'), (error: Error) => {
    return /not valid JSON/.test(error.message) && !error.message.includes('sk-');
  });
});

test('the settings lie in the folder that the environment names', () => {
  const at = (env: NodeJS.ProcessEnv) => configFile('/root', env, '/home/ada');
  assert.equal(at({}), '/root/.vx/media-config.json');
  assert.equal(at({ VX_MEDIA_CONFIG_DIR: ' ', VX_DATA_DIR: 'd' }), '/root/d/media-config.json');
  assert.equal(at({ VX_MEDIA_CONFIG_DIR: '$HOME/m' }), '/home/ada/m/media-config.json');
});
