/*
 * Words the messages about which Codex executable a test used or should use, and removes the
 * configured path from the settings so that a launch falls back to the detected one.
 */
import type { AgentCliEnv } from '../../settings/agent-cli-env.ts';

const UPDATE = 'Update CODEX_BIN or clear the custom path to use the detected binary.';

/** Points to another Codex when the configured one fails; empty when there is none. */
export function codexExecutableGuidance(
  agentId: string,
  configuredPath: string | null,
  detectedPath: string | null,
): string {
  // Without two different paths there is no other Codex to suggest. The text below starts with a
  // space, so it can be appended to a message as it is, and the empty result adds nothing.
  if (agentId !== 'codex' || !configuredPath || !detectedPath) return '';
  if (configuredPath === detectedPath) return '';
  return ` Configured Codex path failed: ${configuredPath}. Vantrel also detected a PATH Codex CLI at ${detectedPath}. ${UPDATE}`;
}

export const codexConfiguredPathSuccessDetail = (configuredPath: string) =>
  `This test used the configured Codex path: ${configuredPath}.`;

export const codexInvalidConfiguredPathFallbackDetail = (configured: string, detected: string) =>
  `Configured Codex path is invalid or not executable: ${configured}. This test used the PATH Codex CLI at ${detected}. ${UPDATE}`;

export const codexExecutableFallbackSuccessDetail = (configured: string, detected: string) =>
  `Configured Codex path failed: ${configured}. This test succeeded with the PATH Codex CLI at ${detected}. ${UPDATE}`;

/**
 * Leaves its input unchanged and returns the same object when there is nothing to remove.
 */
export function stripCodexBinOverride(env: AgentCliEnv | undefined): AgentCliEnv | undefined {
  if (!env?.['codex']?.['CODEX_BIN']) return env;
  const { codex, ...others } = env;
  const { CODEX_BIN: _removed, ...rest } = codex ?? {};
  // Drops levels that become empty: settings with only CODEX_BIN end up undefined, while another
  // variable beside it keeps the codex entry.
  const stripped = Object.keys(rest).length > 0 ? { ...others, codex: rest } : others;
  return Object.keys(stripped).length > 0 ? stripped : undefined;
}
