/*
 * Wraps the actual test of an agent with what is special about Codex, which can be started from a
 * configured path or from the search path. The first attempt runs with the settings as given. Its
 * result is then returned as it is, extended by the paths involved, or replaced by that of a
 * second attempt without the configured path.
 */
import { redactSecrets2 } from '@vantrel/platform/secret-redaction';
import type { ConnectionTestResult } from '../../providers/checks/result.ts';
import { agentCliEnvForAgent, validateAgentCliEnv } from '../../settings/agent-cli-env.ts';
import { resolveAgentLaunch } from '../launch/agent-launch.ts';
import { getAgentDef } from '../registry.ts';
import {
  codexConfiguredPathSuccessDetail,
  codexExecutableFallbackSuccessDetail,
  codexInvalidConfiguredPathFallbackDetail,
  stripCodexBinOverride,
} from './codex-paths.ts';
import { type AgentTestInput, testAgentConnectionInternal } from './smoke-run.ts';

/** Failures that another Codex may not have. */
const RETRIED_KINDS: readonly unknown[] = ['agent_spawn_failed', 'agent_not_installed', 'unknown'];

/**
 * Tests an agent. With a configured Codex the result also tells which executable was used, and when
 * that one fails, the one on the search path is tried.
 */
export async function testAgentConnection(input: AgentTestInput): Promise<ConnectionTestResult> {
  const first = await testAgentConnectionInternal(input);
  const def = getAgentDef(input.agentId);
  const agentCliEnv = validateAgentCliEnv(input.agentCliEnv);
  const codexBin = agentCliEnv?.['codex']?.['CODEX_BIN'];
  // Other agents, and a Codex without a configured path, have nothing to add to the result.
  if (def?.id !== 'codex' || !codexBin) return first;

  // Resolved from the same settings as the first attempt, to learn which executable that one used.
  const launch = resolveAgentLaunch(def, agentCliEnvForAgent(agentCliEnv, def.id));
  const { configuredOverridePath: configured, pathResolvedPath: detected, launchPath } = launch;
  if (first.ok) {
    if (configured) {
      return {
        ...first,
        configuredExecutablePath: configured,
        ...(detected && { detectedExecutablePath: detected }),
        usedExecutablePath: launchPath ?? configured,
        usedExecutableSource: 'configured',
        detail: redactSecrets2(codexConfiguredPathSuccessDetail(configured)),
      };
    }
    // The path was set but not accepted, so it was the detected executable that answered.
    if (!detected) return first;
    return {
      ...first,
      configuredExecutablePath: codexBin,
      detectedExecutablePath: detected,
      usedExecutablePath: launchPath ?? detected,
      usedExecutableSource: 'fallback_invalid',
      detail: redactSecrets2(codexInvalidConfiguredPathFallbackDetail(codexBin, detected)),
    };
  }

  // Other failures, such as a timeout or a missing login, are returned without a second attempt.
  if (!RETRIED_KINDS.includes(first.kind) || !configured || !detected) return first;
  // The same file would only fail again.
  if (configured === detected) return first;
  const strippedEnv = stripCodexBinOverride(agentCliEnv);
  const second = await testAgentConnectionInternal({ ...input, agentCliEnv: strippedEnv });
  // When both fail, the user hears about the executable that they configured.
  if (!second.ok) return first;
  // Resolved anew, because the earlier launch still points to the configured path.
  const used = resolveAgentLaunch(def, agentCliEnvForAgent(strippedEnv, def.id));
  return {
    ...second,
    configuredExecutablePath: configured,
    detectedExecutablePath: detected,
    usedExecutablePath: used.launchPath ?? detected,
    usedExecutableSource: 'fallback_failed',
    detail: redactSecrets2(codexExecutableFallbackSuccessDetail(configured, detected)),
  };
}
