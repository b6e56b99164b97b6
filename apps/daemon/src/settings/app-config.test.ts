/*
 * Checks the settings store against real files in a temporary folder, and the cleaning rules by
 * calling `withUpdate` without any file. The file tests look at the folder as well as at the
 * returned settings, since a write must also leave the right files behind. The rule and knob tests
 * are tables of given and expected values, run in a loop.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { readAppConfig, writeAppConfig } from './app-config.ts';
import { withUpdate } from './app-config-rules.ts';
import { readPluginEnvKnobs } from './plugin-env-knobs.ts';

let root: string;
let dataDir: string;

beforeEach(async () => {
  root = await mkdtemp(join(tmpdir(), 'vx-settings-'));
  // Only the path is made here. The first test relies on the write creating the folder, and other
  // tests create it themselves.
  dataDir = join(root, 'data');
});
afterEach(() => rm(root, { recursive: true }));

test('updates issued together all take effect, in an owner-only file', async () => {
  assert.deepEqual(await readAppConfig(dataDir), {});
  // All three writes start before one has finished. If each read the file before the others had
  // written, the last one would wipe out their keys.
  await Promise.all([
    writeAppConfig(dataDir, { skillId: 'deck' }),
    writeAppConfig(dataDir, { designSystemId: 'mono', unknown: 1 }),
    writeAppConfig(dataDir, { agentId: null }),
  ]);
  const file = join(dataDir, 'app-config.json');
  const expected = { skillId: 'deck', designSystemId: 'mono', agentId: null };
  // Comparing text also fixes the key order, which follows the order in which the updates were
  // issued, and shows that `unknown` was not stored.
  assert.equal(await readFile(file, 'utf8'), JSON.stringify(expected, null, 2));
  // The mask strips the file-type bits and leaves the permissions. Windows has no such owner and
  // group bits to compare.
  if (process.platform !== 'win32') assert.equal((await stat(file)).mode & 0o777, 0o600);
});

test('a settings file that does not parse reads as empty and is kept by the next write', async (t) => {
  t.mock.method(console, 'error', () => {});
  const warn = t.mock.method(console, 'warn', () => {});
  await mkdir(dataDir);
  // The first text is a syntax error because of its trailing comma; the second is valid JSON but
  // no record. They reach the `corrupt` result by different branches of `readStored`.
  for (const text of ['{ "skillId": "deck", }', '["deck"]']) {
    await writeFile(join(dataDir, 'app-config.json'), text);
    assert.deepEqual(await readAppConfig(dataDir), {});
    assert.deepEqual(await writeAppConfig(dataDir, { agentId: 'codex' }), { agentId: 'codex' });
    const kept = (await readdir(dataDir)).filter((name) => name.includes('.corrupt-'));
    assert.equal(kept.length, 1);
    const file = join(dataDir, kept[0] ?? '');
    assert.equal(await readFile(file, 'utf8'), text);
    // The mock collects calls over both rounds, and the shape warning is among them, so one call
    // that names the kept file is enough.
    assert.ok(warn.mock.calls.some((call) => String(call.arguments[0]).includes(file)));
    // Without this the second round would find two kept files.
    await rm(file);
  }
});

test('a read failure fails the write and leaves everything in place', async () => {
  // A folder in the file's place makes reading fail with an error that is no SyntaxError, so it
  // must not be treated as corrupt text and set aside.
  await mkdir(join(dataDir, 'app-config.json'), { recursive: true });
  await assert.rejects(writeAppConfig(dataDir, { agentId: 'codex' }), { code: 'EISDIR' });
  assert.deepEqual(await readdir(dataDir), ['app-config.json']);
});

test('each setting accepts only its own kind of value', () => {
  const claude = { ANTHROPIC_API_KEY: ' key ', OPENAI_API_KEY: 'x', CLAUDE_BIN: '  ' };
  // An undefined `stored` means that the key must be absent. `JSON.parse` is used for `__proto__`
  // because it makes an own key of it, while an object literal would set the prototype.
  const cases: [key: string, given: unknown, stored: unknown][] = [
    ['agentId', '', ''],
    ['customInstructions', 'x'.repeat(6000), 'x'.repeat(5000)],
    ['privacyDecisionAt', 0, 0],
    ['disabledSkills', ['b', 'a', 'a'], ['b', 'a', 'a']],
    ['disabledSkills', ['a', 1], undefined],
    ['telemetry', { metrics: true, content: 'yes', other: true }, { metrics: true }],
    ['telemetry', { metrics: 'true' }, undefined],
    ['agentModels', { a: {}, b: { model: 'm', x: 1 }, c: { model: null } }, { a: {} }],
    ['agentModels', JSON.parse('{ "__proto__": {}, "constructor": {} }'), undefined],
    [
      'agentCliEnv',
      { claude, ghost: { CLAUDE_BIN: 'x' } },
      { claude: { ANTHROPIC_API_KEY: 'key' } },
    ],
    ['agentCliEnv', { claude: { ANTHROPIC_API_KEY: '   ' }, constructor: {} }, undefined],
    ['orbit', {}, { enabled: false, time: '08:00' }],
    [
      'orbit',
      { enabled: true, time: '23:59', templateSkillId: ' ' },
      { enabled: true, time: '23:59', templateSkillId: null },
    ],
    ['orbit', { time: '24:00' }, { enabled: false, time: '08:00' }],
    ['constructor', 'x', undefined],
  ];
  for (const [key, given, stored] of cases) {
    // Strict comparison tells `{}` from a key holding undefined, so a refused setting must really
    // be missing.
    const expected = stored === undefined ? {} : { [key]: stored };
    assert.deepEqual(withUpdate({}, { [key]: given }), expected, `${key} ${JSON.stringify(given)}`);
  }
});

test('an unacceptable value leaves a simple setting and removes a record', () => {
  const stored = { onboardingCompleted: true, agentId: 'codex', telemetry: { metrics: true } };
  const update = { onboardingCompleted: 'no', agentId: 5, telemetry: null };
  assert.deepEqual(withUpdate(stored, update), { onboardingCompleted: true, agentId: 'codex' });
});

test('plugin knobs take any whole or fractional number from 0 up', () => {
  // Fractions are cut off and hexadecimal is read, while negative, infinite and non-numeric texts
  // give the default of 10. The blank text matters because `Number(' ')` is 0, not NaN.
  const cases: [string | undefined, number][] = [
    [undefined, 10],
    [' ', 10],
    ['12.9', 12],
    ['0x10', 16],
    ['0', 0],
    ['-1', 10],
    ['Infinity', 10],
    ['many', 10],
  ];
  for (const [text, expected] of cases) {
    const knobs = readPluginEnvKnobs({ VX_MAX_DEVLOOP_ITERATIONS: text });
    assert.equal(knobs.maxDevloopIterations, expected, text);
  }
  // No retention period is null, which must stay distinct from a period of 0 days.
  assert.equal(readPluginEnvKnobs({}).snapshotRetentionDays, null);
  assert.equal(readPluginEnvKnobs({ VX_SNAPSHOT_RETENTION_DAYS: '0' }).snapshotRetentionDays, 0);
});
