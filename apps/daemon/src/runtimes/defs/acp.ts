import { detectAcpModels } from '../sessions/acp/model-detection.ts';
import { type AgentDef, DEFAULT_MODEL_OPTION } from '../types.ts';
import { modelOptions } from './arguments.ts';

/** An agent that speaks the Agent Client Protocol: prompt and model travel in the session. */
function acpAgent(
  def: Pick<AgentDef, 'id' | 'name' | 'bin' | 'fallbackModels' | 'mcpDiscovery'>,
  args: readonly string[],
): AgentDef {
  return {
    ...def,
    versionArgs: ['--version'],
    streamFormat: 'acp-json-rpc',
    buildArgs: () => [...args],
    fetchModels: (bin, env) =>
      detectAcpModels({
        bin,
        args,
        env,
        timeoutMs: 15_000,
        defaultModelOption: DEFAULT_MODEL_OPTION,
      }),
  };
}

export const devinAgentDef = acpAgent(
  {
    id: 'devin',
    name: 'Devin for Terminal',
    bin: 'devin',
    fallbackModels: modelOptions('adaptive', 'swe', 'opus', 'sonnet', 'codex', 'gpt', 'gemini'),
  },
  ['--permission-mode', 'dangerous', '--respect-workspace-trust', 'false', 'acp'],
);

export const hermesAgentDef = acpAgent(
  {
    id: 'hermes',
    name: 'Hermes',
    bin: 'hermes',
    fallbackModels: modelOptions(
      ['openai-codex:gpt-5.5', 'gpt-5.5 (openai-codex:gpt-5.5)'],
      ['openai-codex:gpt-5.4', 'gpt-5.4 (openai-codex:gpt-5.4)'],
      ['openai-codex:gpt-5.4-mini', 'gpt-5.4-mini (openai-codex:gpt-5.4-mini)'],
    ),
    mcpDiscovery: 'mature-acp',
  },
  ['acp', '--accept-hooks'],
);

export const kimiAgentDef = acpAgent(
  {
    id: 'kimi',
    name: 'Kimi CLI',
    bin: 'kimi',
    fallbackModels: modelOptions('kimi-k2-turbo-preview', 'moonshot-v1-8k', 'moonshot-v1-32k'),
    mcpDiscovery: 'mature-acp',
  },
  ['acp'],
);

export const kiroAgentDef = acpAgent(
  { id: 'kiro', name: 'Kiro CLI', bin: 'kiro-cli', fallbackModels: modelOptions() },
  ['acp'],
);

export const kiloAgentDef = acpAgent(
  { id: 'kilo', name: 'Kilo', bin: 'kilo', fallbackModels: modelOptions() },
  ['acp'],
);

export const vibeAgentDef = acpAgent(
  { id: 'vibe', name: 'Mistral Vibe CLI', bin: 'vibe-acp', fallbackModels: modelOptions() },
  [],
);
