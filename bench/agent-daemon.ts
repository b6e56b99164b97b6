import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { chmod, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { get, type IncomingMessage } from 'node:http';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { startTestDaemon, type TestDaemon } from '../apps/daemon/src/testing/daemon.ts';
import { ask } from './measure.ts';

const START_AGENT = `exec '${process.execPath}' '${resolve(import.meta.dirname, 'agent.mjs')}' "$@"`;

/** How much the agent says. */
export interface Speech {
  events: number;
  /** Between two events; without it they come as fast as the agent can print them. */
  pauseMs?: number;
}

/** A piece of the agent's text: when it was written and when it was read, both as `now` tells. */
export interface Piece {
  written: number;
  read: number;
}

const environmentOf = ({ events, pauseMs = 0 }: Speech) => ({
  BENCH_EVENTS: String(events),
  BENCH_PAUSE_MS: String(pauseMs),
});

/** Gives the task a daemon whose Claude Code is `agent.mjs`. */
export async function withAgentDaemon<T>(
  speech: Speech,
  task: (daemon: TestDaemon) => Promise<T>,
): Promise<T> {
  const bin = await mkdtemp(join(tmpdir(), 'vx-bench-'));
  const program = join(bin, 'claude');
  await writeFile(program, `#!/bin/sh\n${START_AGENT}\n`);
  await chmod(program, 0o755);
  const daemon = await startTestDaemon({ path: [bin], env: environmentOf(speech) });
  try {
    return await task(daemon);
  } finally {
    await daemon.stop();
    await rm(bin, { recursive: true });
  }
}

/** Starts a turn and follows it with some clients; gives what each of them read. */
export async function followTurn(
  daemon: TestDaemon,
  { clients = 1, projectId = 'bench' } = {},
): Promise<Piece[][]> {
  const body = { agentId: 'claude', projectId, message: 'Say it.' };
  const { runId } = await ask(daemon, 'POST', '/api/runs', body);
  return Promise.all(
    Array.from({ length: clients }, async () => {
      const response = await new Promise<IncomingMessage>((resolve, reject) => {
        get(`${daemon.url}/api/runs/${runId}/events`, resolve).on('error', reject);
      });
      const arrivals: Arrival[] = [];
      response.setEncoding('utf8').on('data', (text) => arrivals.push({ text, at: now() }));
      await once(response, 'end');
      return piecesIn(arrivals);
    }),
  );
}

/** Starts the agent by itself and reads its output line by line. */
export async function readAgentLines(speech: Speech): Promise<Piece[]> {
  const child = spawn('/bin/sh', ['-c', START_AGENT], {
    env: { ...process.env, ...environmentOf(speech) },
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const arrivals: Arrival[] = [];
  const lines = createInterface({ input: child.stdout });
  lines.on('line', (text) => arrivals.push({ text, at: now() }));
  await once(lines, 'close');
  return piecesIn(arrivals.map(({ text, at }) => ({ text: `${text}\n`, at })));
}

/** When the agent's process began: its first piece says so. */
export function agentStart([first]: Piece[]): number {
  if (!first) throw new Error('the agent said nothing');
  return first.written;
}

interface Arrival {
  text: string;
  at: number;
}

/** Milliseconds on the clock that all processes of a machine share. */
export const now = () => Number(process.hrtime.bigint()) / 1e6;

/** Looks for the pieces only when all have come: reading must cost the clients next to nothing. */
function piecesIn(arrivals: readonly Arrival[]): Piece[] {
  const pieces: Piece[] = [];
  let pending = '';
  for (const { text, at } of arrivals) {
    const lines = (pending + text).split('\n');
    pending = lines.pop() ?? '';
    for (const line of lines) {
      const written = /"(?:text|delta)":"([\d.]+) "/.exec(line)?.[1];
      if (written) pieces.push({ written: Number(written), read: at });
    }
  }
  return pieces;
}
