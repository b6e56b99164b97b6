/*
 * Drives one turn of pi over its standard streams, one JSON message a line. attachPiRpcSession
 * connects the output to receive, then sends the prompt; receive answers interface requests,
 * watches for a rejected prompt and passes other records to the event mapping. The session's state
 * leaves "running" once, for completed, failed or aborted, and later messages are ignored. Two
 * timers outlive single calls: one holds back a failure while pi may still retry, the other ends a
 * process that stays after its turn. Both are cleared when the process closes.
 */
import type { ChildProcess } from 'node:child_process';
import type { Writable } from 'node:stream';
import { isClosedPipe } from '@vantrel/platform/failure-text';
import { isRecord, textOf } from '@vantrel/platform/records';
import type { AgentSessionHandle, AgentSessionSink } from '../../types.ts';
import { createJsonLineStream, feedFrom } from '../json-lines.ts';
import { stopAgent } from '../stop-agent.ts';
import { mapPiRpcEvent, type PiEventContext, turnFailure } from './events.ts';
import { collectImages } from './images.ts';
import { replyExtensionUi } from './interface.ts';

const DEFAULT_GRACEFUL_SHUTDOWN_MS = 5_000;
/** Within this time after a failed turn pi tells whether it tries again. */
const RETRY_NOTICE_MS = 1_000;

export interface PiSessionOptions {
  /** Spawned with piped standard input and output. */
  child: ChildProcess;
  prompt: string;
  model: string | null;
  send: AgentSessionSink;
  imagePaths?: readonly string[];
  /** Images outside this folder are not sent. */
  uploadRoot?: string;
}

/** Drives one chat turn of pi in its RPC mode. */
export function attachPiRpcSession(options: PiSessionOptions): AgentSessionHandle {
  const { stdin, stdout } = options.child;
  if (!stdin) throw new Error('pi RPC child process is missing stdin');
  if (!stdout) throw new Error('pi RPC child process is missing stdout');
  const session = new PiSession(options, stdin);
  const lines = createJsonLineStream((message) => {
    if (isRecord(message)) session.receive(message);
  });
  feedFrom(stdout, lines);
  options.child.on('close', () => {
    // The flush must come first: a last line without a line break may still end the turn and start
    // a timer, which closed then clears.
    lines.flush();
    session.closed();
  });
  session.start();
  return session;
}

class PiSession implements AgentSessionHandle {
  readonly #options: PiSessionOptions;
  readonly #stdin: Writable;
  readonly #context: PiEventContext = { startedAt: Date.now(), firstTokenSeen: false };
  #state: 'running' | 'completed' | 'failed' | 'aborted' = 'running';
  #lastId = 0;
  #promptId = 0;
  #exitTimer: NodeJS.Timeout | undefined;
  #failureTimer: NodeJS.Timeout | undefined;

  constructor(options: PiSessionOptions, stdin: Writable) {
    this.#options = options;
    this.#stdin = stdin;
    // Without a listener, an "error" event such as that of a failed spawn would be thrown in the
    // daemon.
    options.child.on('error', (error) => this.#fail(error.message));
    stdin.on('error', (error) => {
      // A process that ends without reading on tells why by its exit.
      if (!isClosedPipe(error)) this.#fail(`stdin: ${error.message}`);
    });
  }

  start(): void {
    const { prompt, model, send, imagePaths = [], uploadRoot } = this.#options;
    send('agent', { type: 'status', label: 'initializing', model: textOf(model) ?? null });
    const images = collectImages(imagePaths, uploadRoot);
    const command = { type: 'prompt', message: prompt };
    // The id is kept to recognise the response to the prompt among others. Output is handled in a
    // later event, so the id is set before any response can be compared.
    this.#promptId = this.#command(images.length > 0 ? { ...command, images } : command);
  }

  hasFatalError(): boolean {
    return this.#state === 'failed';
  }

  completedSuccessfully(): boolean {
    return this.#state === 'completed';
  }

  abort(): void {
    if (this.#state !== 'running' || this.#options.child.killed) return;
    // From here on receive drops what still arrives, and a later error no longer turns the abort
    // into a failure.
    this.#state = 'aborted';
    this.#command({ type: 'abort' });
  }

  receive(message: Record<string, unknown>): void {
    if (this.#state !== 'running') return;
    if (message['type'] === 'extension_ui_request') {
      replyExtensionUi(this.#stdin, message);
    } else if (message['type'] === 'response') {
      // An accepted prompt needs no action, and neither do responses to other commands.
      if (message['id'] !== this.#promptId || message['success'] !== false) return;
      this.#fail(`prompt rejected: ${rejectionText(message['error'])}`);
    } else if (mapPiRpcEvent(message, this.#options.send, this.#context) === 'agent_end') {
      this.#turnEnded(turnFailure(message));
    } else if (message['type'] === 'auto_retry_start') {
      // The mapping above has already reported "retrying"; the state is still "running", so the
      // retried turn goes on as usual.
      clearTimeout(this.#failureTimer);
    }
  }

  closed(): void {
    clearTimeout(this.#exitTimer);
    clearTimeout(this.#failureTimer);
  }

  #turnEnded(failure: string | undefined): void {
    if (failure === undefined) this.#complete();
    else this.#failureTimer = setTimeout(() => this.#fail(failure), RETRY_NOTICE_MS);
  }

  #complete(): void {
    // Set before the process is gone, so that stopping it, or an error on the way out, can't undo
    // the success.
    this.#state = 'completed';
    // The end of its input is the cue for pi to leave by itself; the timer is for a process that
    // doesn't.
    this.#stdin.end();
    this.#exitTimer = setTimeout(
      () => void stopAgent(this.#options.child),
      gracefulShutdownMs(process.env['PI_GRACEFUL_SHUTDOWN_MS']),
    );
  }

  #fail(message: string): void {
    // The first outcome stands, so at most one error is sent for a session.
    if (this.#state !== 'running') return;
    this.#state = 'failed';
    this.#options.send('error', { message });
    void stopAgent(this.#options.child);
  }

  #command(fields: Record<string, unknown>): number {
    this.#lastId += 1;
    if (this.#stdin.writable) {
      this.#stdin.write(`${JSON.stringify({ id: this.#lastId, ...fields })}\n`);
    }
    // The id is used up even when the input is closed and nothing was written.
    return this.#lastId;
  }
}

function rejectionText(error: unknown): string {
  if (error === undefined || error === null) return 'unknown';
  return typeof error === 'string' ? error : JSON.stringify(error);
}

function gracefulShutdownMs(setting: string | undefined): number {
  // An unset variable becomes NaN. That, zero, negative and infinite numbers all give the default,
  // while "50" gives 50.
  const ms = Number(setting);
  return Number.isFinite(ms) && ms > 0 ? ms : DEFAULT_GRACEFUL_SHUTDOWN_MS;
}
