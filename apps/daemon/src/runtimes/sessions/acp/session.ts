/*
 * Runs a turn as a chain of requests to one agent process: initialize, session/new, a model choice
 * if one is wanted, then session/prompt, each sent once the reply before it has come. The steps
 * share one awaited reply and one stage timer. Streamed updates go to the sink beside this chain,
 * without moving it on. Failing, aborting and sending a request act only while the state is
 * 'running', so a late timer or exit cannot turn a completed turn into a failed one.
 */
import type { ChildProcess } from 'node:child_process';
import { resolve } from 'node:path';
import { isRecord, textOf } from '@vantrel/platform/records';
import type { AgentSessionHandle, AgentSessionSink } from '../../types.ts';
import { stopAgent } from '../stop-agent.ts';
import {
  type AcpClientInfo,
  type AcpConnection,
  agentRequestId,
  connectAcp,
  initializeParams,
  isStrayFailure,
  type RpcFailure,
  rpcFailure,
} from './connection.ts';
import { type AcpMcpServer, buildAcpSessionNewParams } from './mcp-servers.ts';
import { currentModelFromSessionResult, findModelConfigOption } from './models.ts';
import { choosePermissionOutcome, createUpdateReader, formatUsage } from './updates.ts';

const DEFAULT_STAGE_TIMEOUT_MS = 180_000;
/**
 * Time for the agent to leave by itself once its input is closed.
 */
const CLEAN_EXIT_DELAY_MS = 500;
/**
 * Codes after which a refused model choice is dropped and the prompt sent anyway; any other code
 * fails the turn.
 */
const RECOVERABLE_MODEL_ERRORS: readonly unknown[] = [-32603, -32602, -32601, -32002];

export interface AcpSessionOptions {
  /** Spawned with piped standard input and output. */
  child: ChildProcess;
  prompt: string;
  /** The project's folder; the daemon's own working folder when empty. */
  cwd: string;
  /**
   * Null, empty or "default" keeps the model that the agent opens the session with.
   */
  model: string | null;
  mcpServers?: readonly AcpMcpServer[];
  send: AgentSessionSink;
  clientName?: string;
  clientVersion?: string;
  /** Silence allowed at any stage. */
  stageTimeoutMs?: number;
}

/** Drives one chat turn of an agent that speaks the Agent Client Protocol. */
export function attachAcpSession(options: AcpSessionOptions): AgentSessionHandle {
  const session = new AcpSession(options);
  session.start({
    name: options.clientName ?? 'vantrel',
    version: options.clientVersion ?? 'runtime-adapter',
  });
  return session;
}

/** The request whose reply moves the turn on. */
interface AwaitedReply {
  id: number;
  /**
   * Marks the one kind of request whose failure the turn may survive.
   */
  choosesModel: boolean;
  onResult(result: Record<string, unknown>, line: string): void;
}

class AcpSession implements AgentSessionHandle {
  readonly #options: AcpSessionOptions;
  readonly #connection: AcpConnection;
  readonly #startedAt = Date.now();
  /**
   * Initialisers run in order, so this has to stay below #startedAt. The reader remembers what it
   * has already announced, hence one for each session.
   */
  readonly #readUpdate = createUpdateReader(this.#startedAt);
  #state: 'running' | 'completed' | 'failed' | 'aborted' = 'running';
  #awaited: AwaitedReply | undefined;
  #sessionId: string | undefined;
  #activeModel: string | null = null;
  /**
   * Set by the first piece of answer text; thoughts alone do not count.
   */
  #answered = false;
  #stageTimer: NodeJS.Timeout | undefined;
  #exitTimer: NodeJS.Timeout | undefined;

  constructor(options: AcpSessionOptions) {
    this.#options = options;
    this.#connection = connectAcp(options.child, {
      onMessage: (message, line) => this.#receive(message, line),
      onInputFailure: (text) => this.#fail(text),
    });
    // Node throws an error event that nobody listens for, so a failed spawn has to be caught here.
    options.child.on('error', (error) => this.#fail(error.message));
    options.child.on('close', (code) => this.#closed(code));
  }

  start(clientInfo: AcpClientInfo): void {
    this.#request('initialize', initializeParams(clientInfo), () => this.#openSession());
  }

  hasFatalError(): boolean {
    return this.#state === 'failed';
  }

  completedSuccessfully(): boolean {
    return this.#state === 'completed';
  }

  /**
   * Cancels the turn at the agent if a session is open, and leaves the process to the caller. A
   * second call finds the state changed and does nothing.
   */
  abort(): void {
    if (this.#state !== 'running') return;
    this.#state = 'aborted';
    clearTimeout(this.#stageTimer);
    if (this.#sessionId) {
      // Sent past #request, which sends nothing once the state has left 'running'.
      this.#connection.request('session/cancel', { sessionId: this.#sessionId });
    }
  }

  #openSession(): void {
    const { cwd, mcpServers } = this.#options;
    const params = buildAcpSessionNewParams(resolve(cwd), mcpServers);
    this.#request('session/new', params, (result, line) => this.#sessionOpened(result, line));
  }

  #sessionOpened(result: Record<string, unknown>, line: string): void {
    const sessionId = textOf(result['sessionId']);
    if (!sessionId) {
      this.#fail(`invalid session/new response: ${line}`);
      return;
    }
    this.#sessionId = sessionId;
    this.#activeModel = currentModelFromSessionResult(result);
    if (this.#activeModel) this.#reportModel(this.#activeModel);
    const { model } = this.#options;
    if (model && model !== 'default') this.#chooseModel(sessionId, model, result);
    else this.#sendPrompt();
  }

  /**
   * The session/new reply decides the way: a selector among its config options is set by its own
   * id, and session/set_model is used when there is none.
   */
  #chooseModel(sessionId: string, model: string, opened: Record<string, unknown>): void {
    const selector = findModelConfigOption(opened['configOptions']);
    const onResult = (result: Record<string, unknown>) => {
      // The reply may name the model now in use; if it does not, the requested one is taken as
      // accepted.
      this.#reportModel(currentModelFromSessionResult(result) ?? model);
      this.#sendPrompt();
    };
    if (selector) {
      const params = { sessionId, configId: selector.configId, value: model };
      this.#request('session/set_config_option', params, onResult, true);
    } else {
      this.#request('session/set_model', { sessionId, modelId: model }, onResult, true);
    }
  }

  #sendPrompt(): void {
    const params = {
      sessionId: this.#sessionId,
      prompt: [{ type: 'text', text: this.#options.prompt }],
    };
    this.#request('session/prompt', params, (result) => this.#complete(result));
  }

  #complete(result: Record<string, unknown>): void {
    const usage = formatUsage(result['usage']);
    if (usage) {
      const durationMs = Date.now() - this.#startedAt;
      this.#options.send('agent', { type: 'usage', usage, durationMs });
    }
    this.#state = 'completed';
    clearTimeout(this.#stageTimer);
    // Asks the agent to leave of its own accord. If it is still there after the delay it is
    // stopped; if it closes sooner, #closed clears the timer.
    this.#connection.closeInput();
    this.#exitTimer = setTimeout(() => void stopAgent(this.#options.child), CLEAN_EXIT_DELAY_MS);
  }

  /**
   * The order of the checks matters. An aborted turn drops everything, while a completed one still
   * passes updates on. A permission request has to be seen before the general refusal of requests,
   * and the awaited id is compared last because the agent's own ids may equal it.
   */
  #receive(message: Record<string, unknown>, line: string): void {
    if (this.#state === 'aborted') return;
    // Any message restarts the clock, not just the awaited reply, so a long answer does not time
    // out as long as pieces keep coming.
    if (this.#state === 'running') this.#expectWithin('response');
    if (message['method'] === 'session/update') {
      this.#receiveUpdate(message['params']);
      return;
    }
    // A finished turn may still stream its last words, but nothing else of it counts.
    if (this.#state !== 'running') return;
    const failure = rpcFailure(message);
    const requestId = agentRequestId(message);
    if (failure) this.#receiveFailure(failure);
    else if (message['method'] === 'session/request_permission') this.#permit(message);
    else if (requestId !== undefined) this.#connection.refuse(requestId);
    else if (message['id'] === this.#awaited?.id && isRecord(message['result'])) {
      this.#awaited?.onResult(message['result'], line);
    }
  }

  #receiveUpdate(params: unknown): void {
    if (!isRecord(params)) return;
    for (const event of this.#readUpdate(params['update'])) {
      if (event.type === 'text_delta') this.#answered = true;
      this.#options.send('agent', event);
    }
  }

  /**
   * A refused model choice costs only the choice: with -32601 the turn goes on under the former
   * model, with -32000 it fails. Failures judged stray against the awaited id are ignored.
   */
  #receiveFailure(failure: RpcFailure): void {
    const awaited = this.#awaited;
    if (
      awaited?.choosesModel &&
      awaited.id === failure.id &&
      RECOVERABLE_MODEL_ERRORS.includes(failure.code)
    ) {
      // The choice did not take effect, so the model from the opening reply is reported again, or
      // "default" if it named none.
      this.#reportModel(this.#activeModel ?? 'default');
      this.#sendPrompt();
    } else if (!isStrayFailure(failure, awaited?.id)) {
      this.#fail(failure.text);
    }
  }

  #permit(request: Record<string, unknown>): void {
    const { params } = request;
    const id = agentRequestId(request);
    const optionId = choosePermissionOutcome(isRecord(params) ? params['options'] : undefined);
    // Compared with undefined because 0 is a valid id. With no option that allows the action, the
    // turn fails and the request stays unanswered.
    if (id === undefined || !optionId) {
      this.#fail(`unhandled ACP permission request: ${JSON.stringify(request)}`);
      return;
    }
    // Renames the stage, so that silence after the permission is reported under this step.
    this.#expectWithin('session/request_permission');
    this.#connection.answer(id, { outcome: { outcome: 'selected', optionId } });
  }

  #reportModel(model: string): void {
    this.#activeModel = model;
    this.#options.send('agent', { type: 'status', label: 'model', model });
  }

  #request(
    method: string,
    params: Record<string, unknown>,
    onResult: AwaitedReply['onResult'],
    choosesModel = false,
  ): void {
    // What the last report led to may have ended the turn.
    if (this.#state !== 'running') return;
    this.#expectWithin(method);
    // Replaces the former entry, so a late or repeated reply to an earlier request no longer
    // matches and is ignored.
    this.#awaited = { id: this.#connection.request(method, params), choosesModel, onResult };
  }

  /** Restarts the clock that ends a silent session. */
  #expectWithin(label: string): void {
    const timeoutMs = this.#options.stageTimeoutMs ?? DEFAULT_STAGE_TIMEOUT_MS;
    clearTimeout(this.#stageTimer);
    this.#stageTimer = setTimeout(
      () => this.#fail(`ACP ${label} timed out after ${timeoutMs}ms`),
      timeoutMs,
    );
  }

  /**
   * Only the first reason is reported. The state changes before the sink and stopAgent are called,
   * so a failure that either of them sets off is dropped.
   */
  #fail(message: string): void {
    if (this.#state !== 'running') return;
    this.#state = 'failed';
    clearTimeout(this.#stageTimer);
    this.#options.send('error', { message });
    void stopAgent(this.#options.child);
  }

  #closed(code: number | null): void {
    // Has to come before the check below: a last message delivered here can still complete the
    // turn or count as an answer.
    this.#connection.flush();
    clearTimeout(this.#stageTimer);
    clearTimeout(this.#exitTimer);
    // An exit code of 0 would otherwise pass for a finished turn.
    if (code === 0 && !this.#answered) this.#fail('ACP agent exited before it answered the prompt');
  }
}
