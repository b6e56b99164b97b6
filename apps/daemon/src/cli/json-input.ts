import { readFile } from 'node:fs/promises';
import { text } from 'node:stream/consumers';

/** A JSON file's content ("-" reads standard input), or null on any failure. */
export async function safeReadJsonFile(path: string): Promise<unknown> {
  try {
    return JSON.parse(await (path === '-' ? text(process.stdin) : readFile(path, 'utf8')));
  } catch {
    return null;
  }
}
