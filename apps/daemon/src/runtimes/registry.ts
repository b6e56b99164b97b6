import {
  devinAgentDef,
  hermesAgentDef,
  kiloAgentDef,
  kimiAgentDef,
  kiroAgentDef,
  vibeAgentDef,
} from './defs/acp.ts';
import { claudeAgentDef } from './defs/claude.ts';
import { codexAgentDef } from './defs/codex.ts';
import { copilotAgentDef } from './defs/copilot.ts';
import { cursorAgentDef } from './defs/cursor-agent.ts';
import { deepseekAgentDef } from './defs/deepseek.ts';
import { geminiAgentDef } from './defs/gemini.ts';
import { opencodeAgentDef } from './defs/opencode.ts';
import { piAgentDef } from './defs/pi.ts';
import { qoderAgentDef } from './defs/qoder.ts';
import { qwenAgentDef } from './defs/qwen.ts';
import type { AgentDef } from './types.ts';

/** In the order of every agent list, which also decides which available agent comes first. */
export const AGENT_DEFS = registryOf([
  claudeAgentDef,
  codexAgentDef,
  devinAgentDef,
  geminiAgentDef,
  opencodeAgentDef,
  hermesAgentDef,
  kimiAgentDef,
  cursorAgentDef,
  qwenAgentDef,
  qoderAgentDef,
  copilotAgentDef,
  piAgentDef,
  kiroAgentDef,
  kiloAgentDef,
  vibeAgentDef,
  deepseekAgentDef,
]);

export function getAgentDef(id: unknown): AgentDef | null {
  return AGENT_DEFS.find((def) => def.id === id) ?? null;
}

/** Settings and caches are keyed by agent id, so a repeated one is a fault of the build. */
export function registryOf(defs: readonly AgentDef[]): readonly AgentDef[] {
  const ids = new Set<string>();
  for (const { id } of defs) {
    if (ids.has(id)) throw new Error(`Duplicate agent definition id: ${id}`);
    ids.add(id);
  }
  return defs;
}
