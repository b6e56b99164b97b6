import assert from 'node:assert/strict';
import { once } from 'node:events';
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { test } from 'node:test';
import { spawnTree } from './process-tree.ts';
import { waitForProcessExit } from './processes.ts';

// As npm's starters do: the real program is a child, and a signal ends the starter alone.
const starter = `
  const { spawn } = require('node:child_process');
  const program = "process.on('SIGTERM', () => {}); console.log(process.pid); setTimeout(() => {}, 9000)";
  spawn(process.execPath, ['-e', program], { stdio: 'inherit' });
`;

test('a signal reaches the program behind its starter, which is killed when it ignores it', async () => {
  const child = spawnTree(process.execPath, ['-e', starter], {
    stdio: ['ignore', 'pipe', 'ignore'],
  });
  assert(child.stdout);
  // The program prints its id after installing its SIGTERM handler, so the signal cannot come too
  // early.
  const [output] = await once(child.stdout, 'data');
  assert.equal(child.kill(), true);
  assert.equal(child.killed, true);
  assert.deepEqual(await once(child, 'exit'), [null, 'SIGTERM']);
  // The leftover is killed 2 seconds after the starter's exit; 4 seconds leave room for that, yet
  // end before the program's own 9.
  assert.equal(await waitForProcessExit(Number(output), 4000), true);
  assert.equal(child.kill(), false);
});

test('on Windows taskkill ends the tree, which is told as a signal', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'vx-taskkill-'));
  const path = process.env['PATH'];
  t.after(() => {
    process.env['PATH'] = path;
    return rm(folder, { recursive: true });
  });
  // The folder comes first, so that the lookup of `taskkill` finds the script.
  process.env['PATH'] = folder + delimiter + path;
  const taskkill = join(folder, 'taskkill');
  // The script signals only when called with `/pid`, an id, `/t` and `/f`, so a wrong argument
  // would leave the child running.
  await writeFile(
    taskkill,
    '#!/bin/sh\n[ "$1 $3 $4" = "/pid /t /f" ] && kill -HUP "$2"; sleep 0.2',
  );
  await chmod(taskkill, 0o755);

  // Programs that taskkill ends have exit code 1.
  const program =
    "process.on('SIGHUP', () => process.exit(1)); console.log(); setTimeout(() => {}, 9000)";
  const child = spawnTree(process.execPath, ['-e', program], { stdio: 'pipe' }, 'win32');
  assert(child.stdout);
  await once(child.stdout, 'data');
  assert.equal(child.kill(), true);
  assert.equal(child.killed, true);
  // The child exits with code 1, but the listener that `kill` put first replaces the code by null
  // and the signal by SIGTERM before `close` reports them.
  assert.deepEqual(await once(child, 'close'), [null, 'SIGTERM']);
  assert.equal(child.kill(), false);
});
