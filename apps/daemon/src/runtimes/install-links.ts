export interface AgentInstallLinks {
  installUrl?: string;
  docsUrl?: string;
}

/** Pages of the agents' makers, by agent id. */
export const AGENT_INSTALL_LINKS: Readonly<Record<string, AgentInstallLinks>> = {
  claude: {
    installUrl: 'https://docs.anthropic.com/en/docs/claude-code/setup',
    docsUrl: 'https://docs.anthropic.com/en/docs/claude-code/overview',
  },
  codex: {
    installUrl: 'https://github.com/openai/codex',
    docsUrl: 'https://developers.openai.com/codex',
  },
  devin: { docsUrl: 'https://docs.devin.ai' },
  gemini: {
    installUrl: 'https://github.com/google-gemini/gemini-cli',
    docsUrl: 'https://github.com/google-gemini/gemini-cli#readme',
  },
  opencode: {
    installUrl: 'https://opencode.ai/docs',
    docsUrl: 'https://github.com/sst/opencode',
  },
  hermes: {
    installUrl: 'https://github.com/NousResearch/hermes-agent',
    docsUrl: 'https://hermes-agent.nousresearch.com/docs',
  },
  kimi: {
    installUrl: 'https://github.com/MoonshotAI/kimi-cli',
    docsUrl: 'https://moonshotai.github.io/kimi-cli/en/guides/getting-started.html',
  },
  'cursor-agent': {
    installUrl: 'https://cursor.com/cli',
    docsUrl: 'https://docs.cursor.com/en/cli/overview',
  },
  qwen: {
    installUrl: 'https://github.com/QwenLM/qwen-code',
    docsUrl: 'https://qwenlm.github.io/qwen-code-docs',
  },
  qoder: { installUrl: 'https://qoder.com/download', docsUrl: 'https://docs.qoder.com' },
  copilot: {
    installUrl: 'https://github.com/github/copilot-cli',
    docsUrl: 'https://docs.github.com/en/copilot/how-tos/use-copilot-agents/use-copilot-cli',
  },
  pi: {
    installUrl: 'https://github.com/badlogic/pi-mono',
    docsUrl: 'https://github.com/badlogic/pi-mono/tree/main/packages/coding-agent#readme',
  },
  kiro: { installUrl: 'https://kiro.dev', docsUrl: 'https://kiro.dev/docs/cli' },
  kilo: { installUrl: 'https://kilo.ai', docsUrl: 'https://kilo.ai/docs/cli' },
  vibe: {
    installUrl: 'https://docs.mistral.ai',
    docsUrl: 'https://github.com/mistralai/mistral-vibe',
  },
  deepseek: {
    installUrl: 'https://github.com/Hmbown/DeepSeek-TUI',
    docsUrl: 'https://github.com/Hmbown/DeepSeek-TUI#readme',
  },
};
