import { chmod, mkdir, readFile, writeFile } from 'node:fs/promises';
import path from 'node:path';
import { setTimeout as delay } from 'node:timers/promises';
import { unlessMissing } from '@vantrel/platform/files';

/** What a fake agent was given; `probe` marks calls such as `--version`. */
export interface FakeAgentCall {
  args: string[];
  env: Record<string, string | undefined>;
  input: string;
  cwd: string;
  pid: number;
  probe: boolean;
}

/**
 * A script of `testing/agents/` (its name without the ending), alone or with variables that
 * steer it: FAKE_AGENT_ANSWER, FAKE_AGENT_IGNORE_SIGTERM, FAKE_AGENT_STDERR, …
 */
export type FakeAgent = string | { script: string; env: Record<string, string> };

export const USUAL_FAKE_AGENTS: Readonly<Record<string, FakeAgent>> = {
  claude: 'claude',
  codex: 'codex',
  qwen: 'plain',
  deepseek: 'plain',
  copilot: 'copilot',
  qodercli: 'qoder',
  hermes: 'acp-agent',
  pi: 'pi-agent',
};

/**
 * Puts executables (name → the script that plays it) into `folder`, to be placed on `PATH`.
 * They need no `node` on `PATH`. Each call is recorded in the file that `FAKE_AGENT_RECORD` names.
 */
export async function installFakeAgents(
  folder: string,
  agents: Readonly<Record<string, FakeAgent>> = USUAL_FAKE_AGENTS,
): Promise<void> {
  await mkdir(folder, { recursive: true });
  for (const [name, agent] of Object.entries(agents)) {
    const { script, env } = typeof agent === 'string' ? { script: agent, env: {} } : agent;
    const file = path.join(import.meta.dirname, 'agents', `${script}.mjs`);
    const lines = [
      '#!/bin/sh',
      ...Object.entries(env).map(([key, value]) => `export ${key}=${shellQuoted(value)}`),
      `exec ${shellQuoted(process.execPath)} ${shellQuoted(file)} "$@"`,
      '',
    ];
    const target = path.join(folder, name);
    await writeFile(target, lines.join('\n'));
    await chmod(target, 0o755);
  }
}

const shellQuoted = (value: string) => `'${value.replaceAll("'", `'\\''`)}'`;

/** The recorded calls, oldest first; probes are left out. */
export async function fakeAgentRuns(recordFile: string): Promise<FakeAgentCall[]> {
  return (await fakeAgentCalls(recordFile)).filter((call) => !call.probe);
}

/** All recorded calls, oldest first. */
async function fakeAgentCalls(recordFile: string): Promise<FakeAgentCall[]> {
  const text = (await unlessMissing(readFile(recordFile, 'utf8'))) ?? '';
  return text
    .split('\n')
    .slice(0, -1)
    .map((line): FakeAgentCall => JSON.parse(line));
}

/** Waits until a fake agent has taken its prompt; gives its newest run. */
export async function nextFakeAgentRun(
  recordFile: string,
  earlierRuns = 0,
): Promise<FakeAgentCall> {
  const deadline = performance.now() + 10_000;
  while (performance.now() < deadline) {
    const run = (await fakeAgentRuns(recordFile)).at(earlierRuns);
    if (run) return run;
    await delay(20);
  }
  throw new Error('no fake agent was started');
}
