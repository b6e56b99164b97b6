import { chmod, mkdir, readFile, rename } from 'node:fs/promises';
import { dirname } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { isMissing, writeJsonAtomically } from '@vantrel/platform/files';

/** A file's JSON value, nothing without the file. A text that is no JSON is a `SyntaxError`. */
export async function readPrivateJson(file: string): Promise<unknown> {
  let text: string;
  try {
    text = await readFile(file, 'utf8');
  } catch (error) {
    if (isMissing(error)) return undefined;
    throw error;
  }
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

/** Only the owner may read the file. One that a hand edit broke is kept beside the new one. */
export async function writePrivateJson(file: string, value: unknown): Promise<void> {
  await mkdir(dirname(file), { recursive: true, mode: 0o700 });
  await setAsideUnreadable(file);
  await writeJsonAtomically(file, value, { mode: 0o600, finalNewline: false });
}

async function setAsideUnreadable(file: string): Promise<void> {
  try {
    await readPrivateJson(file);
  } catch (error) {
    if (!(error instanceof SyntaxError)) throw error;
    const kept = `${file}.corrupt-${Date.now()}`;
    // Not every file system has modes.
    await chmod(file, 0o600).catch(() => {});
    await rename(file, kept);
    console.warn(`[mcp] Kept the unreadable file as ${kept}`);
  }
}
