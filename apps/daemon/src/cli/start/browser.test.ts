/*
 * Tests the building of the command line apart from its launch: the first test only compares text,
 * the second lets a real spawn fail.
 */
import assert from 'node:assert/strict';
import { once } from 'node:events';
import { test } from 'node:test';
import { createBrowserOpenInvocation, openBrowser } from './browser.ts';

test('on Windows the URL is one quoted word of the start line', () => {
  const url = 'http://127.0.0.1:7456/?a=%20&b=1';
  const { command, args, options } = createBrowserOpenInvocation('win32', url, {});
  assert.equal(command, 'cmd.exe');
  // `&` stays inside the quotes, where cmd.exe doesn't split the line at it; `%` stands outside
  // them behind a caret.
  assert.equal(args[3], '"start "" "http://127.0.0.1:7456/?a="^%"20&b=1""');
  assert.equal(options.windowsVerbatimArguments, true);
});

test('a system without an opener costs one warning', async () => {
  const warnings: string[] = [];
  const warn = (line: string) => warnings.push(line);
  const { spawn } = await import('node:child_process');
  const launch = ((_command: string) => spawn('no-such-opener')) as typeof spawn;
  const child = openBrowser('http://127.0.0.1:7456', { platform: 'linux', launch, warn });
  assert.ok(child);
  // `openBrowser` added its listener first, so the warning is there when this wait ends.
  await once(child, 'error');
  assert.match(warnings.join(), /^\[vx\] failed to open browser: .*ENOENT/);
});
