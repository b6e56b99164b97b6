/*
 * Probes the prompt and command-line budgets at their edges: a size equal to the limit passes, and
 * one unit more gives an error that carries the measured size. Prompts count in UTF-8 bytes, whole
 * command lines in string length after quoting.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { deepseekAgentDef as deepseek } from '../defs/deepseek.ts';
import { qwenAgentDef as qwen } from '../defs/qwen.ts';
import {
  checkPromptArgvBudget,
  checkWindowsCmdShimCommandLineBudget,
  checkWindowsDirectExeCommandLineBudget,
  quoteForWindowsCmdShim,
  quoteForWindowsDirectExe,
  withSystemPromptBudget,
} from './budgets.ts';

test('the prompt is measured in bytes, against the limit of the system', () => {
  // A euro sign takes three bytes, so 10,000 of them fill the 30,000 exactly and one more makes
  // 30,003.
  assert.equal(checkPromptArgvBudget(deepseek, '€'.repeat(10_000)), undefined);
  const error = checkPromptArgvBudget(deepseek, '€'.repeat(10_001));
  assert.deepEqual([error?.bytes, error?.limit], [30_003, 30_000]);
  assert.equal(checkPromptArgvBudget(qwen, 'a'.repeat(1_000_000)), undefined);
  // 120,000 bytes just fit the raised POSIX budget, while win32 keeps the definition's own.
  const fits = (platform: NodeJS.Platform) =>
    !checkPromptArgvBudget(withSystemPromptBudget(deepseek, platform), 'a'.repeat(120_000));
  assert.deepEqual([fits('linux'), fits('win32')], [true, false]);
});

test('quoted lengths on Windows', () => {
  assert.equal(quoteForWindowsCmdShim('"50% off"').length, 16);
  // Backslashes double only before a quote, the closing one included; otherwise a folder that ends
  // in one would escape its closing quote.
  const cases = {
    '': '""',
    'a\\b': 'a\\b',
    'C:\\Program Files\\x\\': '"C:\\Program Files\\x\\\\"',
    'a\\"b': '"a\\\\\\"b"',
    'a "': '"a \\""',
  };
  for (const [value, quoted] of Object.entries(cases)) {
    assert.equal(quoteForWindowsDirectExe(value), quoted);
  }
});

test('the path decides which Windows limit applies; 32511 still fits', () => {
  const shim = 'C:\\x.CMD';
  const exe = '\\\\host\\x.exe';
  // For 32,511 the prefix takes 17, the path 8, the space 1 and the end 2, which leaves 32,483 for
  // the argument.
  const shimArg = (length: number) => ['a'.repeat(length - 17 - shim.length - 1 - 2)];
  const exeArg = (length: number) => ['a'.repeat(length - exe.length - 1)];
  // Each check passes over paths that are the other's, so even 40,000 gives nothing there. A UNC
  // path counts as Windows, `/usr/bin/x` doesn't.
  const lengths = [
    checkWindowsCmdShimCommandLineBudget(deepseek, shim, shimArg(32_511)),
    checkWindowsCmdShimCommandLineBudget(deepseek, shim, shimArg(32_512)),
    checkWindowsCmdShimCommandLineBudget(deepseek, exe, exeArg(40_000)),
    checkWindowsDirectExeCommandLineBudget(deepseek, exe, exeArg(32_511)),
    checkWindowsDirectExeCommandLineBudget(deepseek, exe, exeArg(32_512)),
    checkWindowsDirectExeCommandLineBudget(deepseek, shim, shimArg(40_000)),
    checkWindowsDirectExeCommandLineBudget(deepseek, '/usr/bin/x', exeArg(40_000)),
  ].map((error) => error?.commandLineLength);
  assert.deepEqual(lengths, [
    undefined,
    32_512,
    undefined,
    undefined,
    32_512,
    undefined,
    undefined,
  ]);
});
