// Files that hold the user's keys: only their owner may read them, and nothing may quote them.

import { chmod, mkdir, readFile } from 'node:fs/promises';
import { dirname } from 'node:path';
import { failureMessage } from './failure-text.ts';
import { unlessMissing, writeJsonAtomically } from './files.ts';
import { renameOnceReleased } from './held-files.ts';

/** A file's JSON value, nothing without the file. A text that is no JSON is a `SyntaxError`. */
export async function readPrivateJson(file: string): Promise<unknown> {
  const text = await unlessMissing(readFile(file, 'utf8'));
  if (text === undefined) return undefined;
  try {
    return JSON.parse(text);
  } catch (error) {
    throw new SyntaxError(withoutQuotedText(failureMessage(error)));
  }
}

/** The parser quotes what stands around the fault, which may be part of a key. */
const withoutQuotedText = (message: string) => message.replace(/, (?:\.\.\.)?".*$/s, '');

/** As `readPrivateJson`, but a text that is no JSON reads as nothing, with a word in the log. */
export async function readPrivateJsonOrNothing(file: string, logTag: string): Promise<unknown> {
  try {
    return await readPrivateJson(file);
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    console.error(`[${logTag}] Corrupted JSON, returning empty:`, error.message);
    return undefined;
  }
}

/** A file that a hand edit broke is kept beside the new one. */
export async function writePrivateJson(file: string, value: unknown): Promise<void> {
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  await readPrivateJson(file).catch((error: unknown) => {
    if (error instanceof SyntaxError) return setAside(file);
    throw error;
  });
  await writeJsonAtomically(file, value, { mode: 0o600, finalNewline: false });
}

/** Keeps an unreadable file, with all that its user wrote into it, from being overwritten. */
export async function setAside(file: string): Promise<void> {
  const kept = `${file}.corrupt-${Date.now()}`;
  // Where the file system keeps no modes, the content is still worth keeping.
  await chmod(file, 0o600).catch(() => {});
  await renameOnceReleased(file, kept);
  console.warn(`[settings] Kept the unreadable file as ${kept}`);
}
