/*
 * Checks the built command lines as plain data, without starting a process. The platform is passed
 * in, so the Windows cases run on every system.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createCommandInvocation, quoteWindowsCommandArg } from './command-invocation.ts';

test('only Windows command shims go through the command interpreter', () => {
  // The upper-case extension proves that matching ignores case.
  const shim = {
    command: 'C:\\Program Files\\agent.CMD',
    args: ['exec', '--json'],
    env: { ComSpec: 'C:\\cmd.exe' },
  };
  // The space forces inner quotes around the path; the outer pair is what `/s` strips.
  assert.deepEqual(createCommandInvocation(shim, 'win32'), {
    command: 'C:\\cmd.exe',
    args: ['/d', '/s', '/c', '""C:\\Program Files\\agent.CMD" exec --json"'],
    windowsVerbatimArguments: true,
  });
  const untouched = { command: shim.command, args: shim.args };
  assert.deepEqual(createCommandInvocation(shim, 'linux'), untouched);
  assert.deepEqual(createCommandInvocation({ command: 'a.exe' }, 'win32'), {
    command: 'a.exe',
    args: [],
  });
});

test('arguments are quoted for the command interpreter', () => {
  // The percent sign sits outside the quotes because a caret escapes nothing inside them.
  const cases = {
    'a-b': 'a-b',
    'say "hi"': '"say ""hi"""',
    'a&b': '"a&b"',
    '100%': '"100"^%""',
    '': '""',
  };
  for (const [value, quoted] of Object.entries(cases)) {
    assert.equal(quoteWindowsCommandArg(value), quoted);
  }
});
