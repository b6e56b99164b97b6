/*
 * Checks the PDF preview with a fake `pdftotext`, a shell script in a temporary folder at the
 * front of `PATH`, so the result doesn't depend on what the machine has installed.
 */
import assert from 'node:assert/strict';
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { delimiter, join } from 'node:path';
import { test } from 'node:test';
import { previewPdf } from './pdf.ts';

test('a PDF shows its text, or that it can not', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'vx-pdf-'));
  const path = process.env['PATH'] ?? '';
  // `PATH` belongs to the whole process, so it is put back even when an assertion fails.
  t.after(async () => {
    process.env['PATH'] = path;
    await rm(folder, { recursive: true, force: true });
  });
  const linesWith = async (script: string) => {
    const program = join(folder, 'pdftotext');
    await writeFile(program, `#!/bin/sh\n${script}\n`);
    await chmod(program, 0o755);
    return (await previewPdf(Buffer.from('%PDF')))[0]?.lines;
  };
  const unavailable = ['Text preview is unavailable. Use Open or Download to inspect the PDF.'];

  process.env['PATH'] = folder + delimiter + path;
  // Printing `$1` and the file at `$2` shows that the option and the bytes arrived. Blanks before
  // `a` survive, trailing ones and empty lines go, and the form feed vanishes without a trace.
  assert.deepEqual(await linesWith(`printf '%s\\n\\n  a  \\r\\n\\fb' "$1"; cat "$2"`), [
    '-layout',
    '  a',
    'b%PDF',
  ]);
  assert.deepEqual(await linesWith('true'), ['No readable text found.']);
  assert.deepEqual(await linesWith('echo part; exit 1'), unavailable);
  process.env['PATH'] = join(folder, 'none');
  assert.deepEqual(await linesWith(''), unavailable);
});
