import type { AgentDef } from '../types.ts';
import { chosen, eachWith, modelArguments, modelOptions, nonEmpty } from './arguments.ts';

export const codexAgentDef: AgentDef = {
  id: 'codex',
  name: 'Codex CLI',
  bin: 'codex',
  versionArgs: ['--version'],
  fallbackModels: modelOptions(
    'gpt-5.5',
    'gpt-5.4',
    'gpt-5.4-mini',
    'gpt-5.3-codex',
    'gpt-5.1',
    'gpt-5.1-codex-mini',
    'gpt-5-codex',
    'gpt-5',
    'o3',
    'o4-mini',
  ),
  reasoningOptions: [
    { id: 'default', label: 'Default' },
    { id: 'none', label: 'None' },
    { id: 'minimal', label: 'Minimal' },
    { id: 'low', label: 'Low' },
    { id: 'medium', label: 'Medium' },
    { id: 'high', label: 'High' },
    { id: 'xhigh', label: 'XHigh' },
  ],
  promptViaStdin: true,
  streamFormat: 'json-event-stream',
  eventParser: 'codex',
  buildArgs(_prompt, _imagePaths, extraAllowedDirs, options, context) {
    const endpoint = context?.configured?.['OPENAI_BASE_URL'];
    const effort = clampCodexReasoning(options?.model, chosen(options?.reasoning));
    return [
      ...['exec', '--json', '--skip-git-repo-check', '--sandbox', 'workspace-write'],
      ...['-c', 'sandbox_workspace_write.network_access=true'],
      ...(disablesPlugins() ? ['--disable', 'plugins'] : []),
      // Codex doesn't read the variable.
      ...(endpoint ? ['-c', `openai_base_url=${JSON.stringify(endpoint)}`] : []),
      ...(context?.cwd ? ['-C', context.cwd] : []),
      ...eachWith('--add-dir', nonEmpty(extraAllowedDirs)),
      ...modelArguments(options),
      ...(effort ? ['-c', `model_reasoning_effort="${effort}"`] : []),
    ];
  },
};

const disablesPlugins = () => process.env['VX_CODEX_DISABLE_PLUGINS'] === '1';

export function reportDisabledPlugins(): void {
  if (disablesPlugins()) {
    console.log('[vx] Codex plugins disabled via VX_CODEX_DISABLE_PLUGINS=1');
  }
}

/** The nearest reasoning effort that the model accepts. */
export function clampCodexReasoning<Effort extends string | null | undefined>(
  modelId: string | null | undefined,
  effort: Effort,
): Effort | string {
  if (!effort) return effort;
  const model = modelId?.trim().split('/').at(-1) ?? '';
  const isLateGpt5 = model === '' || model === 'default' || /^gpt-5\.[2-5]/.test(model);
  if (isLateGpt5) return effort === 'minimal' ? 'low' : effort;
  if (model === 'gpt-5.1') return effort === 'xhigh' ? 'high' : effort;
  if (model === 'gpt-5.1-codex-mini') {
    return effort === 'high' || effort === 'xhigh' ? 'high' : 'medium';
  }
  return effort;
}
