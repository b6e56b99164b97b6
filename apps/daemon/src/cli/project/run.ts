/*
 * Turns `vx run` and its subcommands into requests to the daemon's `/api/runs` routes and prints
 * what comes back. `runFamily` gets the table `RUN`, and each handler takes from the call just the
 * flags, words and client it needs. `watch` and `start` with `--follow` end in the same event
 * printer, so both show a run from its first event.
 */
import { recordsOf } from '@vantrel/platform/records';
import { ask, readReply, route } from '../daemon-client.ts';
import { exitWithMessage } from '../exit.ts';
import { type CommandCall, type CommandFamily, onePositional, runFamily } from '../family.ts';
import { flagText, isSet } from '../flags.ts';
import { printJson } from '../formats.ts';
import {
  COMMON_OPTIONS,
  givenFlags,
  PROJECT_FLAGS,
  pluginOptions,
  refusedCreation,
} from './request-flags.ts';
import { streamRunEvents } from './run-events.ts';

const RUN: CommandFamily = {
  name: 'run',
  usage: `Usage:
  vx run start --project <id> --agent <id> --message <text>
                             Have an agent (claude, codex, gemini, ...) work in a project.
      --follow               Print its events, one JSON line each, until it ends.
      --model <id>  --conversation <id>  --snapshot-id <id>
      --plugin <id>  --inputs <JSON>  --grant-caps <a,b>
  vx run watch <runId>       Print a run's events from its start.
  vx run list                List the runs of the last half hour (--project <id> for one project's).
  vx run info <runId>        Show one run as JSON.
  vx run cancel <runId>      Stop a run.

${COMMON_OPTIONS}`,
  flags: PROJECT_FLAGS,
  subcommands: { list, info, cancel, watch, start },
};

export const runRun = (words: string[]): Promise<void> => runFamily(RUN, words);

async function list({ flags, daemon }: CommandCall): Promise<void> {
  const project = flagText(flags, 'project');
  // An empty `--project` counts as none, so the unfiltered path is asked.
  const path = project ? route`/api/runs?projectId=${project}` : '/api/runs';
  const reply = await readReply(await ask(daemon, 'daemon-not-running', 'GET', path));
  if (isSet(flags, 'json')) return printJson(reply);
  for (const { id, status, projectId, pluginId } of recordsOf(reply['runs'])) {
    // `||` turns a null, missing or empty id into `-`: run `r1` of project `p1` without a plugin
    // prints `r1`, its status, `project=p1` and `plugin=-`, with tabs between them.
    console.log(`${id}\t${status}\tproject=${projectId || '-'}\tplugin=${pluginId || '-'}`);
  }
}

async function info({ words, daemon }: CommandCall): Promise<void> {
  const id = onePositional(words, 'Usage: vx run info <runId>');
  printJson(await readReply(await ask(daemon, 'run-not-found', 'GET', route`/api/runs/${id}`)));
}

async function cancel({ words, daemon }: CommandCall): Promise<void> {
  const id = onePositional(words, 'Usage: vx run cancel <runId>');
  await ask(daemon, 'run-not-found', 'POST', route`/api/runs/${id}/cancel`);
  console.log(`[run] cancelled ${id}`);
}

async function watch({ words, daemon }: CommandCall): Promise<void> {
  await streamRunEvents(daemon, onePositional(words, 'Usage: vx run watch <runId>'));
}

async function start({ flags, daemon }: CommandCall): Promise<void> {
  // Stands before the request, so a missing or empty project starts no run.
  if (!flagText(flags, 'project')) exitWithMessage(2, '--project <projectId> is required');
  // Keys are fields of the request body, values the flags they come from: `--snapshot-id s1` is
  // sent as `appliedPluginSnapshotId`. `pluginOptions` is spread last, so its fields win over
  // equal names above.
  const response = await daemon.request('POST', '/api/runs', {
    ...givenFlags(flags, {
      projectId: 'project',
      conversationId: 'conversation',
      message: 'message',
      pluginId: 'plugin',
      agentId: 'agent',
      model: 'model',
      appliedPluginSnapshotId: 'snapshot-id',
    }),
    ...pluginOptions(flags),
  });
  if (!response.ok) {
    const refusals = { 409: 'capabilities-required', 422: 'missing-input' };
    await refusedCreation(response, '/api/runs', refusals);
  }
  const reply = await readReply(response);
  const follows = isSet(flags, 'follow');
  // `--follow` outranks `--json`: with both, the started line is printed first and the event lines
  // follow, so the output as a whole is not one JSON value.
  if (isSet(flags, 'json') && !follows) return printJson(reply);
  console.log(`[run] started ${reply['runId']}`);
  if (follows) await streamRunEvents(daemon, String(reply['runId']));
}
