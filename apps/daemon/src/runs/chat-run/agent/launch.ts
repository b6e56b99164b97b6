import { type ChildProcess, spawn } from 'node:child_process';
import { createCommandInvocation } from '@vantrel/platform/command-invocation';
import { failureMessage } from '@vantrel/platform/failure-text';
import { endWithProcess } from '@vantrel/platform/processes';
import { isStopped } from '../../run-record.ts';
import { type Refused, refuse, reportFailure } from '../failure.ts';
import type { ChatRunServices } from '../services.ts';
import type { LaunchPlan } from './launch-plan.ts';
import { type AgentTurn, superviseAgent } from './supervise.ts';

/** Starts the agent and hands it its prompt. A run that was stopped meanwhile starts nothing. */
export function launchAgent(services: ChatRunServices, turn: AgentTurn): Refused | undefined {
  const { runs } = services;
  const { run, plan } = turn;
  if (isStopped(run)) return undefined;
  run.status = 'running';
  runs.emit(run, 'start', startFacts(turn));
  try {
    run.child = spawnAgent(plan);
  } catch (error) {
    return refuse('AGENT_EXECUTION_FAILED', `spawn failed: ${failureMessage(error)}`);
  }
  endWithProcess(run.child);
  superviseAgent(services, turn, run.child);
  if (plan.def.promptViaStdin && plan.def.streamFormat !== 'pi-rpc') {
    writePrompt(run.child, plan.prompt, (message) =>
      reportFailure(runs, run, { code: 'AGENT_EXECUTION_FAILED', message }),
    );
  }
  return undefined;
}

const startFacts = ({ run, plan, lease }: AgentTurn) => ({
  runId: run.id,
  agentId: plan.def.id,
  bin: plan.bin,
  streamFormat: plan.def.streamFormat ?? 'plain',
  projectId: plan.projectId ?? null,
  cwd: plan.projectFolder ?? null,
  model: plan.model,
  reasoning: plan.reasoning,
  toolTokenExpiresAt: lease.grant?.expiresAt ?? null,
});

function spawnAgent({ def, launchPath, args, env, cwd }: LaunchPlan): ChildProcess {
  const invocation = createCommandInvocation({ command: launchPath, args, env });
  const readsInput = def.promptViaStdin || def.streamFormat === 'acp-json-rpc';
  return spawn(invocation.command, invocation.args, {
    cwd,
    env,
    stdio: [readsInput ? 'pipe' : 'ignore', 'pipe', 'pipe'],
    windowsHide: true,
    windowsVerbatimArguments: invocation.windowsVerbatimArguments,
  });
}

function writePrompt(
  { stdin }: ChildProcess,
  prompt: string,
  onFailure: (message: string) => void,
): void {
  stdin?.on('error', (error: NodeJS.ErrnoException) => {
    // An agent that ends without reading on tells why by its exit.
    if (error.code !== 'EPIPE') onFailure(`stdin: ${error.message}`);
  });
  stdin?.end(prompt);
}
