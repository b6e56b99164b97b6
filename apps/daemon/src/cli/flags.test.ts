/*
 * Pins down how parseFlags pairs flags with values and which words it refuses.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { parseFlags } from './flags.ts';

const known = { string: new Set(['name', 'as']), boolean: new Set(['json']) };

test('flags are read from among the words', () => {
  const cases: [string[], object][] = [
    [['id', '--name', 'First', '-h', '--json'], { name: 'First', json: true }],
    [['--name', '--json'], { name: '--json' }],
    [['--name=a=b', '--json=false'], { name: 'a=b', json: 'false' }],
    [['--as', 'one', '--as='], { as: '' }],
  ];
  // Strict deepEqual compares prototypes too, so the spread turns the prototype-less result into
  // an ordinary object.
  for (const [words, flags] of cases) assert.deepEqual({ ...parseFlags(words, known) }, flags);
  // With no flags declared, a flag takes the next word unless that starts with `--`: `--one` gets
  // `two`, `--three` stands alone.
  const free = parseFlags(['--one', 'two', '--three', '--four'], {});
  assert.deepEqual({ ...free }, { one: 'two', three: true, four: true });
});

test('unknown flags and missing values are refused', () => {
  const hint = 'Run with --help for the list of accepted flags.';
  assert.throws(() => parseFlags(['--nmae=x'], known), {
    message: `unknown flag: --nmae. ${hint}`,
  });
  // A bare `--` is read as a flag with an empty name.
  assert.throws(() => parseFlags(['--'], known), { message: `unknown flag: --. ${hint}` });
  assert.throws(() => parseFlags(['--name'], known), { message: 'flag --name requires a value' });
});
