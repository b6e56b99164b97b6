/*
 * Runs an agent process just long enough to send initialize and session/new, and turns the second
 * reply into a list of model options. One promise carries the outcome: the reply resolves it,
 * while an rpc failure, an input failure, a spawn error, the close of the process or the timer
 * rejects it, and the first to come decides. The process is ended afterwards in either case.
 */
import type { ChildProcess } from 'node:child_process';
import { isRecord } from '@vantrel/platform/records';
import { startAgent } from '../../launch/agent-process.ts';
import { DEFAULT_MODEL_OPTION, type ModelOption, type ProcessEnv } from '../../types.ts';
import { stopAgent } from '../stop-agent.ts';
import {
  agentRequestId,
  connectAcp,
  initializeParams,
  isStrayFailure,
  rpcFailure,
} from './connection.ts';
import { buildAcpSessionNewParams } from './mcp-servers.ts';
import { normalizeModels } from './models.ts';

const DEFAULT_TIMEOUT_MS = 15_000;
const STDERR_TAIL_CHARS = 16_000;

export interface AcpModelDetectionOptions {
  bin: string;
  args: readonly string[];
  cwd?: string;
  env?: ProcessEnv;
  /** For the whole detection. */
  timeoutMs?: number;
  clientName?: string;
  clientVersion?: string;
  defaultModelOption?: ModelOption;
}

/** Opens a throwaway session to learn which models an agent offers, and ends its process. */
export async function detectAcpModels(options: AcpModelDetectionOptions): Promise<ModelOption[]> {
  const { bin, args, cwd = process.cwd(), env = process.env } = options;
  const child = startAgent({ streamFormat: 'acp-json-rpc' }, { path: bin, args, env, cwd });
  try {
    // Without the await, the finally block would run at once and close the agent's input before it
    // could answer.
    return await offeredModels(child, cwd, options);
  } finally {
    child.stdin?.end();
    // Nobody waits for an agent that is slow to end.
    void stopAgent(child);
  }
}

async function offeredModels(
  child: ChildProcess,
  cwd: string,
  options: AcpModelDetectionOptions,
): Promise<ModelOption[]> {
  const { timeoutMs = DEFAULT_TIMEOUT_MS, defaultModelOption = DEFAULT_MODEL_OPTION } = options;
  const { promise, resolve, reject } = Promise.withResolvers<ModelOption[]>();
  const fail = (text: string) => reject(new Error(text));
  let stderrTail = '';
  // Id of the one request whose reply counts: 0 before anything is sent, then that of initialize,
  // then that of session/new.
  let awaitedId = 0;

  const connection = connectAcp(child, {
    onInputFailure: fail,
    onMessage(message) {
      const failure = rpcFailure(message);
      const requestId = agentRequestId(message);
      const { id, result } = message;
      if (failure) {
        if (!isStrayFailure(failure, awaitedId)) fail(failure.text);
      } else if (requestId !== undefined) {
        // Requests are told apart before ids are compared, because the agent numbers its own and
        // may use the awaited number too.
        connection.refuse(requestId);
      } else if (id === awaitedId && isRecord(result)) {
        if (id === 1) awaitedId = connection.request('session/new', buildAcpSessionNewParams(cwd));
        else
          resolve(normalizeModels(result['models'], defaultModelOption, result['configOptions']));
      }
    },
  });
  child.stderr?.setEncoding('utf8').on('data', (chunk: string) => {
    stderrTail = (stderrTail + chunk).slice(-STDERR_TAIL_CHARS);
  });
  child.on('error', (error) => fail(`spawn failed: ${error.message}`));
  child.on('close', (code, signal) => {
    // Must come before fail: a last reply delivered here settles the promise, and the rejection
    // below then has no effect.
    connection.flush();
    const stderr = stderrTail.trim();
    const exit = `ACP model detection exited code=${code} signal=${signal ?? 'none'}`;
    fail(stderr ? `${exit} stderr=${stderr}` : exit);
  });

  const timer = setTimeout(
    () => fail(`ACP model detection timed out after ${timeoutMs}ms`),
    timeoutMs,
  );
  awaitedId = connection.request(
    'initialize',
    initializeParams({
      name: options.clientName ?? 'vantrel-detect',
      version: options.clientVersion ?? 'runtime-adapter',
    }),
  );
  // A timer left running would keep the event loop alive for up to timeoutMs after the answer.
  return promise.finally(() => clearTimeout(timer));
}
