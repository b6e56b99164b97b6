import type { ChildProcess } from 'node:child_process';
import type { AgentEvent } from '@vantrel/contracts/agent-events';
import { SMOKE_PROMPT } from '../../providers/checks/smoke-reply.ts';
import { attachAcpSession } from '../sessions/acp/session.ts';
import { attachPiRpcSession } from '../sessions/pi/session.ts';
import { createAgentOutput } from '../streams/agent-output.ts';
import type { AgentDef, AgentSessionHandle } from '../types.ts';

/** Far more than is ever shown: a key in it must still be whole when secrets are taken out. */
const KEPT_CHARS = 16_384;

/** Gathers what an agent says during its test. */
export class AgentSink {
  /** How the answer begins. */
  text = '';
  stderrTail = '';
  /** Of plain agents and Claude Code, whose failures are explained by it. */
  rawStdoutTail = '';
  readonly #onError: (message: string) => void;

  constructor(onError: (message: string) => void) {
    this.#onError = onError;
  }

  readonly send = (
    ...[channel, data]: ['agent', AgentEvent] | ['error', { message: string }]
  ): void => {
    if (channel === 'error') this.fail(data.message);
    else if (data.type === 'error') this.fail(data.message);
    else if (data.type === 'text_delta') this.appendText(data.delta);
  };

  fail(message: string): void {
    this.#onError(message || 'agent stream error');
  }

  appendText(text: string): void {
    this.text += text.slice(0, KEPT_CHARS - this.text.length);
  }

  appendRawStdout(chunk: string): void {
    this.rawStdoutTail = (this.rawStdoutTail + chunk).slice(-KEPT_CHARS);
  }

  appendStderr(chunk: string): void {
    this.stderrTail = (this.stderrTail + chunk).slice(-KEPT_CHARS);
  }
}

/** Connects the agent's output to the reader or session of its format. */
export function attachAgentStreamHandlers(
  def: AgentDef,
  child: ChildProcess,
  cwd: string,
  model: string | null,
  sink: AgentSink,
): AgentSessionHandle | undefined {
  const { send } = sink;
  child.stderr?.setEncoding('utf8').on('data', (chunk: string) => sink.appendStderr(chunk));
  if (def.streamFormat === 'pi-rpc') {
    return attachPiRpcSession({ child, prompt: SMOKE_PROMPT, model, send });
  }
  if (def.streamFormat === 'acp-json-rpc') {
    return attachAcpSession({ child, prompt: SMOKE_PROMPT, cwd, model, send });
  }
  const output = createAgentOutput(def, (event) => send('agent', event));
  child.stdout?.setEncoding('utf8').on('data', (chunk: string) => {
    if (!output || def.streamFormat === 'claude-stream-json') sink.appendRawStdout(chunk);
    if (output) output.feed(chunk);
    else sink.appendText(chunk);
  });
  child.on('close', () => output?.flush());
  return undefined;
}
