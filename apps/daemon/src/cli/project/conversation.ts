/*
 * Shows conversations as the daemon returns them. Both subcommands differ only in usage text and
 * path; `show` does the rest, from the id among the words to the printed JSON.
 */
import { ask, readReply, route } from '../daemon-client.ts';
import { type CommandCall, type CommandFamily, onePositional, runFamily } from '../family.ts';
import { printJson } from '../formats.ts';
import { COMMON_OPTIONS, PROJECT_FLAGS } from './request-flags.ts';

const CONVERSATION: CommandFamily = {
  name: 'conversation',
  usage: `Usage:
  vx conversation list <projectId>         Show a project's conversations as JSON.
  vx conversation info <conversationId>    Show one conversation as JSON.

${COMMON_OPTIONS}`,
  flags: PROJECT_FLAGS,
  subcommands: {
    // The path is given as a function because the id is not known until `show` has read it.
    list: (call) =>
      show(call, 'Usage: vx conversation list <projectId>', (id) => {
        return route`/api/projects/${id}/conversations`;
      }),
    info: (call) =>
      show(call, 'Usage: vx conversation info <conversationId>', (id) => {
        return route`/api/conversations/${id}`;
      }),
  },
};

export const runConversation = (words: string[]): Promise<void> => runFamily(CONVERSATION, words);

async function show(
  { words, daemon }: CommandCall,
  usage: string,
  pathOf: (id: string) => string,
): Promise<void> {
  // A missing id ends the command here, before a path is built or a request is sent.
  const path = pathOf(onePositional(words, usage));
  // The reply is printed as JSON with or without `--json`.
  printJson(await readReply(await ask(daemon, 'daemon-not-running', 'GET', path)));
}
