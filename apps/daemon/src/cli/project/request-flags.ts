/*
 * Holds the flags that the project commands share and turns them into parts of a request body. The
 * helpers leave absent or empty flags out instead of sending empty values. It also decides how a
 * refused creation ends the command.
 */
import { isRecord, parseJson, textOf } from '@vantrel/platform/records';
import { type Reply, structuredHttpFailure } from '../daemon-client.ts';
import { exitWithMessage } from '../exit.ts';
import { type FlagSet, type Flags, flagText } from '../flags.ts';
import type { HttpAnswer } from '../http-request.ts';

/**
 * One set serves several families, so a flag meant for another subcommand is accepted and has no
 * effect. A flag listed here takes the next word as its value, even one that starts with dashes.
 */
export const PROJECT_STRING_FLAGS: ReadonlySet<string> = new Set([
  'daemon-url',
  'name',
  'skill',
  'design-system',
  'plugin',
  'metadata-json',
  'pending-prompt',
  'project',
  'conversation',
  'message',
  'path',
  'as',
  'agent',
  'model',
  'snapshot-id',
  'inputs',
  'grant-caps',
]);
/**
 * `h` stands for the spelling `--h`; parseFlags skips `-h`, which has a single dash.
 */
export const PROJECT_BOOLEAN_FLAGS: ReadonlySet<string> = new Set(['help', 'h', 'json', 'follow']);
export const PROJECT_FLAGS: FlagSet = {
  string: PROJECT_STRING_FLAGS,
  boolean: PROJECT_BOOLEAN_FLAGS,
};

export const COMMON_OPTIONS = `Options:
  --daemon-url <url>   The daemon's base URL (default VX_DAEMON_URL, else http://127.0.0.1:7456).
  --json               Print the daemon's reply as JSON.`;

/** Body members taken as they are from flags that were given a value. */
export function givenFlags(flags: Flags, members: Readonly<Record<string, string>>): Reply {
  const body: Reply = {};
  for (const [member, flag] of Object.entries(members)) {
    const value = flagText(flags, flag);
    // An empty value is left out as well: `--pending-prompt=` adds no member.
    if (value) body[member] = value;
  }
  return body;
}

/** What a plugin is applied with: its inputs and the capabilities that the user grants. */
export function pluginOptions(flags: Flags): Reply {
  const options: Reply = {};
  const inputs = flagText(flags, 'inputs');
  if (inputs) options['pluginInputs'] = parseInputs(inputs);
  const grants = flagText(flags, 'grant-caps');
  if (grants) {
    // Spaces and empty names are dropped: `a, ,b` becomes `a` and `b`.
    options['grantCaps'] = grants
      .split(',')
      .map((name) => name.trim())
      .filter(Boolean);
  }
  return options;
}

/**
 * Any JSON value is accepted, not only an object; text that does not parse is a usage error and
 * ends with 2.
 */
function parseInputs(json: string): unknown {
  try {
    return JSON.parse(json);
  } catch (error) {
    return exitWithMessage(2, `--inputs must be valid JSON: ${(error as Error).message}`);
  }
}

/** Ends the command: a plugin's refusal with its own code, anything else with status and reply. */
export async function refusedCreation(
  response: HttpAnswer,
  path: string,
  refusals: Readonly<Record<number, string>>,
): Promise<never> {
  // The answer keeps its text once read, so structuredHttpFailure can still ask for the body of
  // the same response.
  const reply = parseJson(await response.text()) ?? {};
  const error = isRecord(reply) && isRecord(reply['error']) ? reply['error'] : {};
  const code = textOf(error['code']);
  // Status and code must both fit. With `{ 409: 'capabilities-required' }`, a 409 that carries
  // another code is printed with its status and reply and ends with 1.
  if (code && refusals[response.status] === code) return structuredHttpFailure(response);
  return exitWithMessage(1, `POST ${path} failed: ${response.status} ${JSON.stringify(reply)}`);
}
