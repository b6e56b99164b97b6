// Installs what package-lock.json names when it is newer than what is installed; else returns at once.
import { spawnSync } from 'node:child_process';
import { statSync, utimesSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';

const root = dirname(dirname(fileURLToPath(import.meta.url)));
const changedAt = (file) => statSync(join(root, file), { throwIfNoEntry: false })?.mtimeMs ?? 0;
const INSTALLED = 'node_modules/.package-lock.json';

if (changedAt('package-lock.json') > changedAt(INSTALLED)) {
  if (process.platform === 'win32' && process.execPath.includes('node_modules')) {
    // Windows removes no program that runs, and this one is among what `npm ci` replaces.
    console.error('The dependencies have changed: stop Vantrel, run "npm ci", then try again.');
    process.exit(1);
  }
  console.log('Installing dependencies (only after a change of package-lock.json) …');
  const npm = process.env.npm_execpath;
  const args = ['ci', '--no-audit', '--no-fund', '--loglevel=error'];
  const options = { cwd: root, stdio: ['ignore', 'ignore', 'inherit'] };
  const { status } = npm
    ? spawnSync(process.execPath, [npm, ...args], options)
    : spawnSync('npm', args, { ...options, shell: process.platform === 'win32' });
  if (status !== 0) process.exit(status ?? 1);
  const now = new Date();
  utimesSync(join(root, INSTALLED), now, now);
}
