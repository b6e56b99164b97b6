/*
 * Cuts a value of unknown shape down to the environment variables each agent may be given.
 * `validateAgentCliEnv` walks the agents and `allowedVariables` filters each one against a single
 * table. Agents left without a variable drop out, and with no agent left the result is undefined,
 * not an empty record.
 */
import { isRecord, trimmed } from '@vantrel/platform/records';

/** Environment variables that the user sets for each agent's own program. */
export type AgentCliEnv = Record<string, Record<string, string>>;

/**
 * Names are allowed per agent: `OPENAI_API_KEY` is kept under `codex` but dropped under `claude`.
 */
const AGENT_CLI_ENV_KEYS: Record<string, readonly string[]> = {
  claude: ['CLAUDE_CONFIG_DIR', 'CLAUDE_BIN', 'ANTHROPIC_BASE_URL', 'ANTHROPIC_API_KEY'],
  codex: ['CODEX_HOME', 'CODEX_BIN', 'OPENAI_BASE_URL', 'OPENAI_API_KEY'],
  copilot: ['COPILOT_BIN'],
  'cursor-agent': ['CURSOR_AGENT_BIN'],
  deepseek: ['DEEPSEEK_BIN'],
  devin: ['DEVIN_BIN'],
  gemini: ['GEMINI_BIN'],
  hermes: ['HERMES_BIN'],
  kimi: ['KIMI_BIN'],
  kiro: ['KIRO_BIN'],
  kilo: ['KILO_BIN'],
  opencode: ['OPENCODE_BIN'],
  pi: ['PI_BIN'],
  qoder: ['QODER_BIN'],
  qwen: ['QWEN_BIN'],
  vibe: ['VIBE_BIN'],
};

/** Keeps the known agents' allowed variables with their trimmed, non-empty values. */
export function validateAgentCliEnv(raw: unknown): AgentCliEnv | undefined {
  if (!isRecord(raw)) return undefined;
  const agents = Object.entries(raw).flatMap(([agentId, env]) => {
    const kept = allowedVariables(agentId, env);
    return kept.length > 0 ? [[agentId, Object.fromEntries(kept)] as const] : [];
  });
  return agents.length > 0 ? Object.fromEntries(agents) : undefined;
}

function allowedVariables(agentId: string, env: unknown): [string, string][] {
  // The id comes from the input, so a plain lookup of `constructor` would find an inherited
  // function instead of a list.
  if (!Object.hasOwn(AGENT_CLI_ENV_KEYS, agentId) || !isRecord(env)) return [];
  const allowed = AGENT_CLI_ENV_KEYS[agentId] ?? [];
  return Object.entries(env).flatMap(([name, value]): [string, string][] => {
    const text = trimmed(value);
    return text && allowed.includes(name) ? [[name, text]] : [];
  });
}

/** A copy of one agent's variables; empty when it has none. */
export function agentCliEnvForAgent(
  prefs: AgentCliEnv | undefined,
  agentId: string | null | undefined,
): Record<string, string> {
  // Spreading undefined gives an empty object, which covers both missing settings and an agent
  // without an entry.
  return agentId ? { ...prefs?.[agentId] } : {};
}
