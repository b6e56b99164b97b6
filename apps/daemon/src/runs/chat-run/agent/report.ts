import type { AgentEvent } from '@vantrel/contracts/agent-events';
import type { Redaction } from '@vantrel/platform/secret-redaction';
import {
  classifyAgentAuthFailure,
  cursorAuthGuidance,
} from '../../../runtimes/diagnosis/cursor-login.ts';
import type { AgentDef } from '../../../runtimes/types.ts';
import { isStopped, type RunRecord } from '../../run-record.ts';
import type { ChatRunService } from '../../run-service.ts';
import { reportFailure } from '../failure.ts';
import type { InactivityWatchdog, LastSigns } from './inactivity.ts';

const TAIL_CHARS = 2000;
const ANSWER_CHARS = 32 * 1024;

const SUBSTANTIVE_AGENT_EVENT_TYPES: ReadonlySet<unknown> = new Set([
  'text_delta',
  'thinking_delta',
  'tool_use',
  'tool_result',
  'artifact',
]);

/**
 * These agents may exit with code 0 after a failure: an error event of theirs fails the run, and so
 * does an exit without a word.
 */
const FORMATS_JUDGED_BY_EVENTS: ReadonlySet<unknown> = new Set([
  'qoder-stream-json',
  'pi-rpc',
  'json-event-stream',
]);

type AgentPayload = AgentEvent | Record<string, unknown>;

/** Puts what an agent says on its run, and keeps what the end of the run is judged by. */
export class AgentReport implements LastSigns {
  phase = 'spawn pending';
  largestToolResult = 0;
  stdoutSeen = false;
  stdoutTail = '';
  stderrTail = '';
  /** How the answer begins. */
  answer = '';
  /** The agent's first own report of a failure; what it says of later ones follows from it. */
  failure: string | undefined;
  #substantive = false;

  readonly #runs: ChatRunService;
  readonly #run: RunRecord;
  readonly #def: AgentDef;
  readonly #watchdog: InactivityWatchdog;
  readonly #clean: Redaction;

  constructor(
    runs: ChatRunService,
    run: RunRecord,
    def: AgentDef,
    watchdog: InactivityWatchdog,
    clean: Redaction,
  ) {
    this.#runs = runs;
    this.#run = run;
    this.#def = def;
    this.#watchdog = watchdog;
    this.#clean = clean;
  }

  /** True for an agent that should have said something and didn't. */
  get silent(): boolean {
    return FORMATS_JUDGED_BY_EVENTS.has(this.#def.streamFormat) && !this.#substantive;
  }

  noteStdout(text: string): void {
    this.stdoutSeen = true;
    this.#watchdog.noteActivity();
    this.stdoutTail = (this.stdoutTail + text).slice(-TAIL_CHARS);
  }

  stderr(text: string): void {
    this.#watchdog.noteActivity();
    this.stderrTail = (this.stderrTail + text).slice(-TAIL_CHARS);
    this.#runs.emit(this.#run, 'stderr', { chunk: this.#clean(text) });
  }

  /** The answer of an agent that prints plain text. */
  plainText(text: string): void {
    this.#noteAnswer(text);
    this.#runs.emit(this.#run, 'stdout', { chunk: text });
  }

  event(event: AgentEvent): void {
    if (event.type === 'error' && FORMATS_JUDGED_BY_EVENTS.has(this.#def.streamFormat)) {
      // What an agent complains of once it is told to stop is no failure.
      if (!isStopped(this.#run)) this.#fail(event.message || 'Agent stream error', event.raw);
    } else if (event.type === 'error' || event.type === 'status') {
      this.payload(this.#withoutKeys(event));
    } else {
      if (event.type === 'text_delta') this.#noteAnswer(event.delta);
      this.payload(event);
    }
  }

  /** An agent event, or one that the agent caused by calling the daemon. */
  payload(payload: AgentPayload): void {
    this.#noteSigns(payload);
    this.#watchdog.noteActivity();
    this.#runs.emit(this.#run, 'agent', payload);
  }

  /** The failure of a protocol session, which then also knows that it failed. */
  sessionFailure(message: string): void {
    if (isStopped(this.#run)) return;
    if (FORMATS_JUDGED_BY_EVENTS.has(this.#def.streamFormat)) {
      this.#fail(message || 'Pi session error');
    } else {
      this.#watchdog.noteActivity();
      this.#runs.emit(this.#run, 'error', { message: this.#clean(message) });
    }
  }

  #fail(message: string, raw?: unknown): void {
    if (this.failure !== undefined) return;
    this.failure = message;
    // It should end by itself now; one that doesn't is stopped like any silent agent.
    this.#watchdog.noteActivity();
    const said = [message, typeof raw === 'string' ? raw : '', this.stdoutTail, this.stderrTail];
    const login = classifyAgentAuthFailure(this.#def.id, said.join('\n'));
    reportFailure(
      this.#runs,
      this.#run,
      login?.status === 'missing'
        ? { code: 'AGENT_AUTH_REQUIRED', message: cursorAuthGuidance(), retryable: true }
        : {
            code: 'AGENT_EXECUTION_FAILED',
            message: this.#clean(message),
            ...(raw !== undefined && {
              details: { raw: this.#withoutKeys(raw) },
            }),
            retryable: false,
          },
    );
  }

  /** An agent's complaint may repeat the key it was given, in any text of its record. */
  #withoutKeys<T>(value: T): T {
    return JSON.parse(JSON.stringify(value), (_name, part: unknown) =>
      typeof part === 'string' ? this.#clean(part) : part,
    );
  }

  #noteAnswer(text: string): void {
    this.answer += text.slice(0, ANSWER_CHARS - this.answer.length);
  }

  #noteSigns(payload: AgentPayload): void {
    const { type = 'unknown', content, name, delta }: Record<string, unknown> = payload;
    this.#substantive ||= SUBSTANTIVE_AGENT_EVENT_TYPES.has(type);
    if (type === 'tool_result') {
      const chars = lengthOf(content);
      this.largestToolResult = Math.max(this.largestToolResult, chars);
      this.phase = `tool_result:${chars} chars`;
    } else if (type === 'tool_use') {
      this.phase = `tool_use:${name || 'unknown'}`;
    } else if (type === 'text_delta' || type === 'thinking_delta') {
      this.phase = `${type}:${lengthOf(delta)} chars`;
    } else {
      this.phase = String(type);
    }
  }
}

const lengthOf = (text: unknown) => (typeof text === 'string' ? text.length : 0);
