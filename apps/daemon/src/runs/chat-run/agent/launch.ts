import { failureMessage } from '@vantrel/platform/failure-text';
import { startAgent, writePrompt } from '../../../runtimes/launch/agent-process.ts';
import { isStopped } from '../../run-record.ts';
import { type Refused, refuse, reportFailure } from '../failure.ts';
import type { ChatRunServices } from '../services.ts';
import { type AgentTurn, superviseAgent } from './supervise.ts';

/** Starts the agent and hands it its prompt. A run that was stopped meanwhile starts nothing. */
export function launchAgent(services: ChatRunServices, turn: AgentTurn): Refused | undefined {
  const { runs } = services;
  const { run, plan } = turn;
  if (isStopped(run)) return undefined;
  run.status = 'running';
  runs.emit(run, 'start', startFacts(turn));
  try {
    run.child = startAgent(plan.def, { ...plan, path: plan.launchPath });
  } catch (error) {
    return refuse('AGENT_EXECUTION_FAILED', `spawn failed: ${failureMessage(error)}`);
  }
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
