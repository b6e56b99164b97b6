/*
 * Checks that process stamps survive the way to command-line arguments and back, using a small
 * contract with two required fields.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createProcessStampArgs, readProcessStamp } from './process-stamps.ts';
import { isRecord, textOf } from './records.ts';

const contract = {
  stampFields: ['app', 'mode'] as const,
  stampFlags: { app: '--stamp-app', mode: '--stamp-mode' },
  normalizeStamp(stamp: unknown) {
    const app = isRecord(stamp) && textOf(stamp['app']);
    const mode = isRecord(stamp) && textOf(stamp['mode']);
    // `readProcessStamp` turns this error into null.
    if (!app || !mode) throw new Error('incomplete stamp');
    return { app, mode };
  },
};

test('a stamp written on a command line reads back, in either form of flag', () => {
  const stamp = { app: 'daemon', mode: 'a=b' };
  const args = createProcessStampArgs(stamp, contract);
  assert.deepEqual(args, ['--stamp-app=daemon', '--stamp-mode=a=b']);
  assert.deepEqual(readProcessStamp(['entry', ...args], contract), stamp);
  // `--stamp-app2=x` must not match the shorter flag, and the first `--stamp-app` wins over the
  // later one.
  const mixed = ['--stamp-mode', 'a=b', '--stamp-app2=x', '--stamp-app=daemon', '--stamp-app=late'];
  assert.deepEqual(readProcessStamp(mixed, contract), stamp);
  // The last flag has no argument after it, so its field is null and the stamp incomplete.
  assert.equal(readProcessStamp(['--stamp-app=daemon', '--stamp-mode'], contract), null);
});
