/*
 * Lists, shows, creates and deletes projects through the daemon. Creation is the longest path:
 * flags become a request body, a refusal is turned into an exit code, and the reply into one line
 * of text. The other subcommands send a single request without a body and print the outcome.
 */
import { randomUUID } from 'node:crypto';
import { isRecord, recordsOf, textOf } from '@vantrel/platform/records';
import { ask, type Reply, readReply, route } from '../daemon-client.ts';
import { type CommandCall, type CommandFamily, onePositional, runFamily } from '../family.ts';
import { type Flags, flagText, isSet } from '../flags.ts';
import { printJson } from '../formats.ts';
import { safeReadJsonFile } from '../json-input.ts';
import {
  COMMON_OPTIONS,
  givenFlags,
  PROJECT_FLAGS,
  pluginOptions,
  refusedCreation,
} from './request-flags.ts';

const PROJECT: CommandFamily = {
  name: 'project',
  usage: `Usage:
  vx project list            List all projects: id, name, skill.
  vx project info <id>       Show one project as JSON.
  vx project create          Create a project with its first conversation.
      --name <text>  --skill <id>  --design-system <id>  --pending-prompt <text>
      --metadata-json <file, or - for standard input>
      --plugin <id>  --inputs <JSON>  --grant-caps <a,b>
  vx project delete <id>     Delete a project and its files.

${COMMON_OPTIONS}`,
  flags: PROJECT_FLAGS,
  subcommands: { list, info, create, delete: remove },
};

export const runProject = (words: string[]): Promise<void> => runFamily(PROJECT, words);

async function list({ flags, daemon }: CommandCall): Promise<void> {
  const reply = await readReply(await ask(daemon, 'daemon-not-running', 'GET', '/api/projects'));
  // The raw reply is printed before the empty case is looked at, so scripts get JSON even when
  // there are no projects.
  if (isSet(flags, 'json')) return printJson(reply);
  const projects = recordsOf(reply['projects']);
  if (projects.length === 0) {
    console.log('No projects. Create one with `vx project create --name "..."`.');
  }
  // Three columns parted by tabs; a skill that is null or empty shows as `-`.
  for (const { id, name, skillId } of projects) console.log(`${id}\t${name}\t${skillId || '-'}`);
}

async function info({ words, daemon }: CommandCall): Promise<void> {
  const id = onePositional(words, 'Usage: vx project info <id>');
  const response = await ask(daemon, 'project-not-found', 'GET', route`/api/projects/${id}`);
  printJson(await readReply(response));
}

async function create({ flags, daemon }: CommandCall): Promise<void> {
  // Made here and sent with the request, so the id is known even if the reply does not repeat it.
  const id = randomUUID();
  const body = await projectToCreate(id, flags);
  // Sent with `request` and checked here because a refused creation has its own rules: a 409 with
  // the code `capabilities-required` ends with 66, other refusals with 1.
  const response = await daemon.request('POST', '/api/projects', body);
  if (!response.ok) {
    // Does not return, so the lines below see only a successful answer.
    await refusedCreation(response, '/api/projects', { 409: 'capabilities-required' });
  }
  const reply = await readReply(response);
  if (isSet(flags, 'json')) return printJson(reply);
  const created = isRecord(reply['project']) ? textOf(reply['project']['id']) : undefined;
  console.log(`[project] created ${created ?? id} (conversation ${reply['conversationId']})`);
}

/**
 * Builds the body before anything is sent, so bad `--inputs` end the command without a request. An
 * absent skill or design system is sent as null, while an absent prompt or plugin is left out. An
 * empty `--name=` gives the default name, just as no flag does.
 */
async function projectToCreate(id: string, flags: Flags): Promise<Reply> {
  const metadataFile = flagText(flags, 'metadata-json');
  // A file that cannot be read or parsed gives null, which is no record, and the body then has no
  // `metadata` member.
  const metadata = metadataFile ? await safeReadJsonFile(metadataFile) : undefined;
  return {
    id,
    name: flagText(flags, 'name') || 'Untitled project',
    skillId: flagText(flags, 'skill') ?? null,
    designSystemId: flagText(flags, 'design-system') ?? null,
    ...givenFlags(flags, { pendingPrompt: 'pending-prompt' }),
    ...(isRecord(metadata) ? { metadata } : {}),
    ...givenFlags(flags, { pluginId: 'plugin' }),
    ...pluginOptions(flags),
  };
}

async function remove({ words, daemon }: CommandCall): Promise<void> {
  const id = onePositional(words, 'Usage: vx project delete <id>');
  // The message below is printed only once this request has come back without an error.
  await ask(daemon, 'project-not-found', 'DELETE', route`/api/projects/${id}`);
  console.log(`[project] deleted ${id}`);
}
