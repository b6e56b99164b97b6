import { endProcess } from '@vantrel/platform/processes';
import { SMOKE_PROMPT } from '../../providers/checks/smoke-reply.ts';
import { agentTimeoutMs, limitedSignal } from '../../providers/checks/time-limits.ts';
import { type AgentCommand, startAgent, writePrompt } from '../launch/agent-process.ts';
import type { AgentDef } from '../types.ts';
import { AgentSink, attachAgentStreamHandlers } from './agent-sink.ts';
import type { AgentEnding, AgentSigns } from './verdict.ts';

const AGENT_KILL_GRACE_MS = 2000;

export interface AgentAttempt {
  ending: AgentEnding;
  signs: Omit<AgentSigns, 'guidance'>;
}

/** Runs the agent until it ends, fails or the time is up; `cleanUp` ends what still runs then. */
export async function awaitAgent(
  def: AgentDef,
  command: AgentCommand,
  model: string | null,
  caller: AbortSignal | undefined,
  cleanUp: AsyncDisposableStack,
): Promise<AgentAttempt> {
  const ended = Promise.withResolvers<AgentEnding>();
  const child = startAgent(def, command);
  cleanUp.defer(() => endProcess(child, AGENT_KILL_GRACE_MS));
  // Heard before a session hears it, which would report it as a failure of the protocol.
  child.on('error', (error) => ended.resolve({ type: 'start-failure', error }));
  const sink = new AgentSink((message) => ended.resolve({ type: 'stream-error', message }));
  const session = attachAgentStreamHandlers(def, child, command.cwd, model, sink);
  // Heard after the reader, which then still gives its last line.
  child.on('close', (code, signal) => ended.resolve({ type: 'closed', code, signal }));
  if (def.promptViaStdin && def.streamFormat !== 'pi-rpc') {
    writePrompt(child, SMOKE_PROMPT, (message) => sink.fail(message));
  }

  const limit = limitedSignal(agentTimeoutMs(), caller);
  const giveUp = () => ended.resolve({ type: caller?.aborted ? 'aborted' : 'timeout' });
  limit.signal.addEventListener('abort', giveUp);
  if (limit.signal.aborted) giveUp();
  const ending = await ended.promise;
  limit.clear();
  return {
    ending,
    signs: {
      agentId: def.id,
      env: command.env,
      text: sink.text,
      stderrTail: sink.stderrTail,
      rawStdoutTail: sink.rawStdoutTail,
      turnCompleted: session?.completedSuccessfully?.() ?? false,
      sessionFailed: session?.hasFatalError() ?? false,
    },
  };
}
