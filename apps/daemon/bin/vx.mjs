#!/usr/bin/env node
// Plain JavaScript, since an older Node must be able to read it and hand over.
import { spawn } from 'node:child_process';
import { existsSync } from 'node:fs';
import module from 'node:module';
import { constants } from 'node:os';
import { delimiter, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';

const OLDEST_NODE = 26;
const here = fileURLToPath(import.meta.url);

process.env.VX_BIN ||= here;
process.env.VX_DAEMON_CLI_PATH ||= here;
dropNpmEnvironment(process.env);

if (Number.parseInt(process.versions.node, 10) < OLDEST_NODE) {
  handOver();
} else {
  module.enableCompileCache?.();
  const { main } = await import('../src/cli/main.ts');
  await main(process.argv.slice(2));
}

/** Agents inherit this environment and must see the user's own, not what npm added for a script. */
function dropNpmEnvironment(env) {
  if (!env.npm_execpath) return;
  for (const name of Object.keys(env)) {
    if (name.startsWith('npm_') || name === 'INIT_CWD' || name === 'NODE') delete env[name];
  }
  const folders = (env.PATH ?? '').split(delimiter);
  const added = /(?:node_modules[\\/]\.bin|node-gyp-bin)[\\/]?$/;
  const own = folders.findIndex((folder) => !added.test(folder));
  env.PATH = folders.slice(Math.max(own, 0)).join(delimiter);
}

function handOver() {
  const program = process.platform === 'win32' ? 'node.exe' : 'node';
  const node = resolve(here, '../../../../node_modules/node/bin', program);
  if (!existsSync(node)) {
    console.error(
      `vx needs Node.js ${OLDEST_NODE} or newer; run "npm install" in its folder first.`,
    );
    process.exit(1);
  }
  const child = spawn(node, [here, ...process.argv.slice(2)], { stdio: 'inherit' });
  for (const signal of ['SIGINT', 'SIGTERM', 'SIGHUP']) {
    process.on(signal, () => {
      // On Windows the console tells the child itself, and a signal from here would kill it at once.
      if (process.platform !== 'win32') child.kill(signal);
    });
  }
  child.on('exit', (code, signal) => {
    process.exit(signal ? 128 + constants.signals[signal] : (code ?? 1));
  });
}
