import assert from 'node:assert/strict';
import { once } from 'node:events';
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
  const [output] = await once(child.stdout, 'data');
  assert.equal(child.kill(), true);
  assert.equal(child.killed, true);
  assert.deepEqual(await once(child, 'exit'), [null, 'SIGTERM']);
  assert.equal(await waitForProcessExit(Number(output), 4000), true);
  assert.equal(child.kill(), false);
});
