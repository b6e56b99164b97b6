import { endProcess } from '@vantrel/platform/processes';
import { getAgentDef } from '../../runtimes/registry.ts';
import type { AgentDef } from '../../runtimes/types.ts';
import { isStopped, type RunRecord } from '../run-record.ts';
import { launchAgent } from './agent/launch.ts';
import { type ChatRequest, readChatRequest, recordRequest } from './chat-request.ts';
import { type Refused, refuse } from './failure.ts';
import { takeLease } from './lease.ts';
import { planTurn } from './plan-turn.ts';
import { rememberMessage } from './remember.ts';
import type { ChatRunServices } from './services.ts';
import { findWorkspace } from './workspace.ts';

/** Runs one turn. Completes once the agent has its prompt; the run ends when the agent does. */
export type StartChatRun = (body: unknown, run: RunRecord) => Promise<void>;

export function createChatRun(services: ChatRunServices): StartChatRun {
  return async (body, run) => {
    const request = readChatRequest(body);
    recordRequest(run, request);
    const refused = await takeTurn(services, request, run);
    if (!refused || isStopped(run)) return;
    const { code, message, ...extras } = refused.refusal;
    services.runs.fail(run, code, message, extras);
  };
}

/** Tells why no agent was started; nothing also when the run was stopped meanwhile. */
async function takeTurn(
  services: ChatRunServices,
  request: ChatRequest,
  run: RunRecord,
): Promise<Refused | undefined> {
  const def = agentFor(request);
  if ('refusal' in def) return def;
  // The first turn waits for its code, and may be cancelled meanwhile.
  if (isStopped(run)) return undefined;
  await rememberMessage(services.paths, request);
  const workspace = await findWorkspace(services, request.projectId);
  if ('refusal' in workspace) return workspace;
  if (isStopped(run)) return undefined;

  const lease = takeLease(run.id, request.projectId, workspace.cwd);
  try {
    const plan = await planTurn(services, { def, request, workspace, grant: lease.grant });
    const refused = 'refusal' in plan ? plan : launchAgent(services, { run, request, plan, lease });
    // An agent that runs gives the lease back when it ends.
    if (!run.child) lease.release();
    return refused;
  } catch (error) {
    lease.release();
    if (run.child) void endProcess(run.child, 2000);
    throw error;
  }
}

function agentFor({ agentId, message, comments }: ChatRequest): AgentDef | Refused {
  const def = getAgentDef(agentId);
  if (!def) return refuse('AGENT_UNAVAILABLE', `unknown agent: ${agentId ?? '(none given)'}`);
  if (!def.bin) return refuse('AGENT_UNAVAILABLE', 'agent has no binary');
  return message.trim() || comments.length > 0 ? def : refuse('BAD_REQUEST', 'message required');
}
