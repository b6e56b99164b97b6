import {
  applyAgentLaunchEnv,
  type ConfiguredEnv,
  resolveAgentLaunch,
} from '../launch/agent-launch.ts';
import { spawnEnvForAgent } from '../launch/environment.ts';
import { type Machine, thisMachine } from '../launch/machine.ts';
import { agentCapabilities, rememberLiveModels } from '../model-cache.ts';
import { AGENT_DEFS } from '../registry.ts';
import type { AgentDef } from '../types.ts';
import {
  type DetectedAgent,
  installMetaForAgent,
  stripFns,
  unavailableAgent,
} from './detected-agent.ts';
import {
  fetchModels,
  probeAgentAuthStatus,
  probeCapabilities,
  probeVersionAtPath,
} from './probes.ts';

/**
 * Asks every agent program at once, and remembers what later runs depend on: the models each
 * reported and the flags it knows. `configuredEnvs` are the settings' environments by agent id.
 */
export async function detectAgents(
  configuredEnvs: Readonly<Record<string, ConfiguredEnv | undefined>> = {},
  machine: Machine = thisMachine(),
): Promise<DetectedAgent[]> {
  const agents = await Promise.all(
    AGENT_DEFS.map((def) => probe(def, configuredEnvs[def.id], machine)),
  );
  for (const { id, models } of agents) rememberLiveModels(id, models);
  return agents;
}

export async function probe(
  def: AgentDef,
  configuredEnv: ConfiguredEnv = {},
  machine: Machine = thisMachine(),
): Promise<DetectedAgent> {
  const launch = resolveAgentLaunch(def, configuredEnv, machine);
  const { selectedPath, launchPath } = launch;
  if (!selectedPath || !launchPath) return unavailableAgent(def);

  const baseEnv = { ...machine.env, ...def.env };
  const env = applyAgentLaunchEnv(spawnEnvForAgent(def.id, baseEnv, configuredEnv), launch);

  const probed = await probeVersionAtPath(def, launchPath, env);
  if (probed.outcome === 'not-invocable') return unavailableAgent(def);
  if (def.helpArgs && def.capabilityFlags) {
    agentCapabilities.set(def.id, await probeCapabilities(def, launchPath, env));
  }
  const models = await fetchModels(def, launchPath, env);
  const auth = await probeAgentAuthStatus(def.id, launchPath, env);
  return {
    ...stripFns(def),
    models,
    available: true,
    path: selectedPath,
    version: probed.version,
    ...(auth && { authStatus: auth.status }),
    ...(auth?.message && { authMessage: auth.message }),
    ...installMetaForAgent(def.id),
  };
}
