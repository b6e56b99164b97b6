import type { Readable } from 'node:stream';
import { StringDecoder } from 'node:string_decoder';
import { createJsonLineReader } from '../streams/lines.ts';
import type { AgentOutput } from '../types.ts';

/** Hands over every line that is JSON, parsed, with the trimmed line itself. */
export const createJsonLineStream = (
  onMessage: (message: unknown, line: string) => void,
): AgentOutput =>
  // Agents print log lines between their messages, and one odd message must not end the turn.
  createJsonLineReader(onMessage, () => {});

/** Feeds a process's standard output to a reader, decoding bytes as UTF-8. */
export function feedFrom(stdout: Readable, output: AgentOutput): void {
  const decoder = new StringDecoder('utf8');
  stdout.on('data', (chunk: string | Buffer) =>
    output.feed(typeof chunk === 'string' ? chunk : decoder.write(chunk)),
  );
}
