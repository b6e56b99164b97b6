/*
 * Writes small numbered HTML pages one after another, from `page-0.html` on, replacing those
 * already there.
 */
import { mkdir, writeFile } from 'node:fs/promises';
import { join } from 'node:path';

export async function writePages(folder: string, count: number): Promise<void> {
  await mkdir(folder, { recursive: true });
  for (let index = 0; index < count; index += 1) {
    await writeFile(join(folder, `page-${index}.html`), `<title>Page ${index}</title>`);
  }
}
