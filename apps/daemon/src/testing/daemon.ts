import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join, resolve } from 'node:path';
import { createInterface } from 'node:readline';
import { endProcess } from '@vantrel/platform/processes';
import { readEvents, type SentEvent } from './event-reader.ts';

export interface TestDaemonOptions {
  /** The words that start it; by default none, as most users do. */
  command?: string[];
  /** Added to an environment that holds only `PATH` and a home folder of its own. */
  env?: Record<string, string>;
  /** Folders searched for agents before the system's. */
  path?: string[];
  /** An existing data folder; by default a new, empty one that goes with the daemon. */
  dataDir?: string;
}

export interface Answer<T> {
  status: number;
  body: T;
  headers: Headers;
}

const VX = resolve(import.meta.dirname, '../../bin/vx.mjs');

export type TestDaemon = Awaited<ReturnType<typeof startTestDaemon>>;

/** A daemon in a process of its own, on a free port. Call `stop` when the test is over. */
export async function startTestDaemon(options: TestDaemonOptions = {}) {
  const folder = await mkdtemp(join(tmpdir(), 'vx-test-'));
  const dataDir = options.dataDir ?? join(folder, 'data');
  const words = [VX, ...(options.command ?? []), '--no-open', '--port', '0'];
  const child = spawn(process.execPath, words, {
    env: {
      PATH: [...(options.path ?? []), process.env['PATH']].join(':'),
      HOME: folder,
      VX_AGENT_HOME: folder,
      VX_DATA_DIR: dataDir,
      VX_USER_STATE_DIR: join(folder, 'state'),
      ...options.env,
    },
    stdio: ['ignore', 'pipe', 'pipe'],
  });
  const log: string[] = [];
  const started = Promise.withResolvers<string>();
  for (const stream of [child.stdout, child.stderr]) {
    createInterface({ input: stream }).on('line', (line) => {
      log.push(line);
      const url = /^\[vx\] listening on (\S+)/.exec(line)?.[1];
      if (url) started.resolve(url);
    });
  }
  child.once('close', () => started.reject(new Error(`the daemon ended:\n${log.join('\n')}`)));
  const url = await started.promise;

  /** A text or bytes go out as they are, anything else as JSON. */
  async function api<T = Record<string, unknown>>(
    method: string,
    path: string,
    body?: unknown,
    headers: Record<string, string> = {},
  ): Promise<Answer<T>> {
    const raw = typeof body === 'string' || body instanceof Uint8Array || body instanceof FormData;
    const response = await fetch(url + path, {
      method,
      headers:
        raw || body === undefined ? headers : { 'content-type': 'application/json', ...headers },
      ...(body === undefined ? {} : { body: raw ? body : JSON.stringify(body) }),
    });
    const text = await response.text();
    const isJson = response.headers.get('content-type')?.includes('application/json');
    return {
      status: response.status,
      headers: response.headers,
      body: (isJson ? JSON.parse(text) : text) as T,
    };
  }

  return {
    url,
    dataDir,
    folder,
    child,
    log,
    api,
    /** The events of a server-sent event stream, until it ends or the reader leaves the loop. */
    events: (path: string, init: RequestInit = {}): AsyncGenerator<SentEvent> =>
      readEvents(url + path, init),
    async stop() {
      if (child.exitCode === null && child.signalCode === null) {
        const closed = once(child, 'close');
        await endProcess(child, 10_000);
        await closed;
      }
      await rm(folder, { recursive: true, force: true, maxRetries: 3 });
    },
  };
}
