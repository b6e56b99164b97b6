import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { failureMessage } from '@vantrel/platform/failure-text';
import { redactionOf } from '@vantrel/platform/secret-redaction';
import { type ConnectionTestResult, elapsedSince } from '../../providers/checks/result.ts';
import { isSmokeOkReply, SMOKE_PROMPT } from '../../providers/checks/smoke-reply.ts';
import { agentCliEnvForAgent, validateAgentCliEnv } from '../../settings/agent-cli-env.ts';
import { probeAgentAuthStatus } from '../detection/probes.ts';
import { cursorAuthGuidance } from '../diagnosis/cursor-login.ts';
import {
  type AgentLaunch,
  applyAgentLaunchEnv,
  resolveAgentLaunch,
} from '../launch/agent-launch.ts';
import { apiKeysOf, spawnEnvForAgent } from '../launch/environment.ts';
import { getAgentDef } from '../registry.ts';
import { awaitAgent } from './await-agent.ts';
import { codexExecutableGuidance } from './codex-paths.ts';
import { type AgentVerdict, judgeAgentEnding } from './verdict.ts';

export interface AgentTestInput {
  agentId: string;
  model?: string | null;
  reasoning?: string | null;
  /** The settings' environment of each agent, as the client holds them. */
  agentCliEnv?: unknown;
  signal?: AbortSignal;
}

/** Claude Code would try a refused key for three minutes, far past the time limit. */
const FEW_RETRIES = { CLAUDE_CODE_MAX_RETRIES: '2' };

/** Starts the agent once with a prompt of a few words, in a folder that goes with the test. */
export async function testAgentConnectionInternal(
  input: AgentTestInput,
): Promise<ConnectionTestResult> {
  const start = performance.now();
  const { agentId, model = null, reasoning = null } = input;
  const def = getAgentDef(agentId);
  const result = ({ kind, detail, sample }: Omit<AgentVerdict, 'label'>): ConnectionTestResult => ({
    ok: kind === 'success',
    kind,
    latencyMs: elapsedSince(start),
    model: model?.trim() || 'default',
    agentName: def?.name ?? agentId,
    ...(detail !== undefined && { detail }),
    ...(sample !== undefined && { sample }),
  });
  if (!def) return result({ kind: 'agent_not_installed', detail: `Unknown agent id: ${agentId}` });
  const configured = agentCliEnvForAgent(validateAgentCliEnv(input.agentCliEnv), def.id);
  const launch = resolveAgentLaunch(def, configured);
  const path = launch.launchPath;
  if (!path) return result({ kind: 'agent_not_installed' });

  const baseEnv = { ...FEW_RETRIES, ...process.env, ...def.env };
  const env = applyAgentLaunchEnv(spawnEnvForAgent(def.id, baseEnv, configured), launch);
  const clean = redactionOf(...apiKeysOf(env));
  await using cleanUp = new AsyncDisposableStack();
  const cwd = await mkdtemp(join(tmpdir(), 'vx-conn-test-'));
  cleanUp.defer(() => removeFolder(cwd));
  try {
    const args = def.buildArgs(SMOKE_PROMPT, [], [], { model, reasoning }, { cwd, configured });
    const login = await probeAgentAuthStatus(def.id, path, env);
    if (login?.status === 'missing') {
      return result({ kind: 'agent_auth_required', detail: login.message ?? cursorAuthGuidance() });
    }
    const command = { path, args, env, cwd };
    const { ending, signs } = await awaitAgent(def, command, model, input.signal, cleanUp);
    const verdict = judgeAgentEnding(
      ending,
      { ...signs, guidance: guidanceOf(def.id, launch) },
      clean,
    );
    logVerdict(def.name, verdict, elapsedSince(start));
    return result(verdict);
  } catch (error) {
    return result({ kind: 'agent_spawn_failed', detail: clean(failureMessage(error)) });
  }
}

function guidanceOf(agentId: string, launch: AgentLaunch): string {
  const { configuredOverridePath, pathResolvedPath, diagnostic } = launch;
  const guidance = codexExecutableGuidance(agentId, configuredOverridePath, pathResolvedPath);
  return diagnostic ? `${guidance} ${diagnostic}` : guidance;
}

async function removeFolder(folder: string): Promise<void> {
  // What is left lies in the system's temporary folder, which is cleaned anyway.
  await rm(folder, { recursive: true, force: true, maxRetries: 3 }).catch(() => {});
}

function logVerdict(agentName: string, { kind, label, detail, sample }: AgentVerdict, ms: number) {
  const line = `[test:agent] ${agentName} → ${label}`;
  const seconds = (ms / 1000).toFixed(1);
  if (kind === 'timeout') console.warn(`${line} in ${seconds}s`);
  else if (label === 'exit_failed' || label === 'no_text') console.warn(`${line} (${detail})`);
  else if (kind !== 'success') console.warn(`${line}: ${detail ?? 'no detail'}`);
  else console.info(`${line} in ${seconds}s`);
  if (sample && !isSmokeOkReply(sample)) {
    console.warn(`[test:agent] ${agentName} → connected_unexpected_sample: ${sample}`);
  }
}
