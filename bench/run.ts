/*
 * Runs the measurements named on the command line, or all when none is named, and prints their
 * findings as a Markdown table. They take turns, so that none weighs on another, and each module
 * is imported only when its turn comes. Progress goes to standard error, which leaves standard
 * output to the table. With `--write` the table also goes into the README, under a line that
 * describes the machine.
 */
import { readFile, writeFile } from 'node:fs/promises';
import { arch, availableParallelism, cpus, platform, totalmem } from 'node:os';
import { join } from 'node:path';
import type { Finding } from './measure.ts';

const MEASUREMENTS: Readonly<Record<string, () => Promise<Finding[]>>> = {
  start: async () => (await import('./start.ts')).measureStart(),
  memory: async () => (await import('./memory.ts')).measureMemory(),
  turn: async () => (await import('./turn.ts')).measureTurnStart(),
  events: async () => (await import('./events.ts')).measureEvents(),
  lists: async () => (await import('./lists.ts')).measureLists(),
};

const README = join(import.meta.dirname, 'README.md');

const words = process.argv.slice(2);
/**
 * Words with a dash are options: `--write events` measures only the events and writes the result.
 */
const chosen = words.filter((word) => !word.startsWith('-'));
const findings: Finding[] = [];
for (const name of chosen.length > 0 ? chosen : Object.keys(MEASUREMENTS)) {
  const measure = MEASUREMENTS[name];
  if (!measure) throw new Error(`no such measurement: ${name}`);
  console.error(`measuring ${name} …`);
  findings.push(...(await measure()));
}
const table = tableOf(findings);
console.log(table);
if (words.includes('--write')) await writeReadme(`${machine()}\n\n${table}`);

function tableOf(rows: readonly Finding[]): string {
  return [
    '| measured | | compared to | | ratio | aim |',
    '| --- | ---: | --- | ---: | ---: | ---: |',
    ...rows.map(({ what, unit, measured, comparedTo, reference, aim = '' }) =>
      [
        '',
        what,
        quantity(measured, unit),
        comparedTo,
        quantity(reference, unit),
        (measured / reference).toFixed(2),
        aim,
        '',
      ]
        .join(' | ')
        .trim(),
    ),
  ].join('\n');
}

function quantity(value: number, unit: string): string {
  // Smaller values keep more digits: 3.14159 becomes 3.14, 31.4159 becomes 31.4 and 1234.6 becomes
  // 1,235.
  const digits = value < 10 ? 2 : value < 100 ? 1 : 0;
  return `${value.toLocaleString('en', { maximumFractionDigits: digits })} ${unit}`;
}

function machine(): string {
  const [processor] = cpus();
  const memory = Math.round(totalmem() / 2 ** 30);
  const date = new Date().toISOString().slice(0, 10);
  return `${processor?.model.trim() || 'Unknown processor'}, ${availableParallelism()} cores, ${memory} GB, ${platform()} ${arch()}, Node.js ${process.versions.node}, ${date}`;
}

/** Replaces what stands between the two marks. */
async function writeReadme(results: string): Promise<void> {
  const text = await readFile(README, 'utf8');
  // The `s` flag lets the match span lines. If the marks are missing, nothing matches and the text
  // stays as it is.
  const marked = /(<!-- results -->).*(<!-- end of results -->)/s;
  // A function gives the replacement, so that a `$` in the results is not taken for a reference to
  // a group.
  await writeFile(
    README,
    text.replace(marked, (_, start, end) => `${start}\n\n${results}\n\n${end}`),
  );
}
