/*
 * Lists, reads, stores and deletes a project's files through the daemon. `write` and `upload` only
 * gather a name and bytes; `store` encodes and posts them for both. Reading passes the body on
 * piece by piece, while storing holds the whole content in memory because it travels inside a JSON
 * body.
 */
import { isUtf8 } from 'node:buffer';
import { readFile } from 'node:fs/promises';
import { basename } from 'node:path';
import { buffer } from 'node:stream/consumers';
import { failureMessage } from '@vantrel/platform/failure-text';
import { isRecord, recordsOf, textOf } from '@vantrel/platform/records';
import { ask, encodeSegment, readReply, route } from '../daemon-client.ts';
import { exitWithMessage, writeOut } from '../exit.ts';
import {
  type CommandCall,
  type CommandFamily,
  onePositional,
  runFamily,
  twoPositionals,
} from '../family.ts';
import { flagText, isSet } from '../flags.ts';
import { printJson } from '../formats.ts';
import { COMMON_OPTIONS, PROJECT_FLAGS } from './request-flags.ts';

const FILES: CommandFamily = {
  name: 'files',
  usage: `Usage:
  vx files list <projectId>                    List a project's files: size, name.
  vx files read <projectId> <relpath>          Print a file.
  vx files write <projectId> <relpath>         Write standard input to a file.
  vx files upload <projectId> <localpath>      Copy a file (of up to about 3 MB) into the project.
      --as <relpath>                           Its name there (default: the same name).
  vx files delete <projectId> <name>           Delete a file.

${COMMON_OPTIONS}`,
  flags: PROJECT_FLAGS,
  subcommands: { list, read, write, upload, delete: remove },
};

export const runFiles = (words: string[]): Promise<void> => runFamily(FILES, words);

async function list({ words, flags, daemon }: CommandCall): Promise<void> {
  const project = onePositional(words, 'Usage: vx files list <projectId>');
  const path = route`/api/projects/${project}/files`;
  const reply = await readReply(await ask(daemon, 'project-not-found', 'GET', path));
  if (isSet(flags, 'json')) return printJson(reply);
  // One line per file, size and name parted by a tab; the path stands in when there is no name.
  for (const file of recordsOf(reply['files'])) {
    console.log(`${file['size']}\t${file['name'] ?? file['path']}`);
  }
}

async function read({ words, daemon }: CommandCall): Promise<void> {
  const [project, file] = twoPositionals(words, 'Usage: vx files read <projectId> <relpath>');
  // `./index.html` becomes `index.html`. Each remaining segment is encoded by itself so that the
  // slashes between them still separate folders.
  const segments = file.split('/').filter((segment) => segment !== '.');
  const path = `${route`/api/projects/${project}/files`}/${segments.map(encodeSegment).join('/')}`;
  const response = await ask(daemon, 'project-not-found', 'GET', path);
  // Waiting for each write keeps a slow reader from piling up data in memory. Once the reader has
  // gone, writeOut throws a CommandEnd with 0, which also stops the loop.
  for await (const bytes of response.body) await writeOut(bytes);
}

async function write(call: CommandCall): Promise<void> {
  const usage = 'Usage: vx files write <projectId> <relpath> [< stdin]';
  const [project, name] = twoPositionals(call.words, usage);
  // Reads until standard input ends; empty input gives an empty buffer and so an empty file.
  const bytes = await buffer(process.stdin).catch((error: unknown) =>
    exitWithMessage(1, `stdin read failed: ${failureMessage(error)}`),
  );
  await store(call, { project, name, bytes, done: 'wrote' });
}

async function upload(call: CommandCall): Promise<void> {
  const usage = 'Usage: vx files upload <projectId> <localpath> [--as <relpath>]';
  // The value of `--as` has no dash and would pass for a positional: in `p --as a/logo.png
  // logo.png` it would be taken for the local file.
  const [project, file] = twoPositionals(withoutValueOf('--as', call.words), usage);
  // An empty `--as=` also falls back to the file's own name, without its folders.
  const name = flagText(call.flags, 'as') || basename(file);
  await store(call, { project, name, bytes: await readFile(file), done: 'uploaded' });
}

/**
 * Drops the word right after the flag. The form `--as=name` is a single word and needs no such
 * care.
 */
const withoutValueOf = (flag: string, words: readonly string[]): string[] =>
  words.filter((_word, index) => words[index - 1] !== flag);

/**
 * What `store` needs; `done` is both the word in the final message and part of the choice of
 * encoding.
 */
interface FileToStore {
  project: string;
  name: string;
  bytes: Buffer;
  done: 'wrote' | 'uploaded';
}

async function store({ flags, daemon }: CommandCall, file: FileToStore): Promise<void> {
  const { project, name, bytes, done } = file;
  // Piped images and the like would not survive as text.
  const encoding = done === 'wrote' && isUtf8(bytes) ? 'utf8' : 'base64';
  // The encoding is sent along so that the content can be turned back into the same bytes. Uploads
  // use base64 even for text; piped input does so only when it is not valid UTF-8.
  const body = { name, content: bytes.toString(encoding), encoding };
  const path = route`/api/projects/${project}/files`;
  const reply = await readReply(await ask(daemon, 'daemon-not-running', 'POST', path, body));
  if (isSet(flags, 'json')) return printJson(reply);
  // The name in the reply is preferred to the one asked for, which serves when the reply has none.
  const stored = isRecord(reply['file']) ? textOf(reply['file']['name']) : undefined;
  console.log(`[files] ${done} ${stored ?? name}`);
}

/**
 * Called `remove` because `delete` is a reserved word and cannot name a function.
 */
async function remove({ words, daemon }: CommandCall): Promise<void> {
  const [project, name] = twoPositionals(words, 'Usage: vx files delete <projectId> <name>');
  // The name goes in as one value, slashes included, where `read` splits it into segments.
  const path = route`/api/projects/${project}/files/${name}`;
  await ask(daemon, 'daemon-not-running', 'DELETE', path);
  console.log(`[files] deleted ${name}`);
}
