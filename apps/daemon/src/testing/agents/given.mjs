import { appendFileSync } from 'node:fs';
import { text } from 'node:stream/consumers';

const args = process.argv.slice(2);

function record(input, probe) {
  const file = process.env.FAKE_AGENT_RECORD;
  if (!file) return;
  const given = { args, env: process.env, input, cwd: process.cwd(), pid: process.pid, probe };
  appendFileSync(file, `${JSON.stringify(given)}\n`);
}

/** What a starting daemon asks agents: joined arguments → what to print. */
const PROBES = { '--version': '1.2.3 (fake)', '-p --help': '', models: '', status: '' };

/** Answers a probe and ends the process for it. */
export function answerProbes() {
  const answer = PROBES[args.join(' ')];
  if (answer === undefined) return;
  record('', true);
  console.log(answer);
  process.exit();
}

/** Reads standard input to its end and records this run; gives what was read. */
export async function takePrompt() {
  const input = await text(process.stdin);
  record(input, false);
  return input;
}

/** Records this run at once, for agents that own their standard input. */
export const recordRun = () => record('', false);

export const given = { args, answer: process.env.FAKE_AGENT_ANSWER ?? 'Hello from the agent.' };

export const print = (...records) => {
  for (const line of records) console.log(JSON.stringify(line));
};
