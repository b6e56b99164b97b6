import type { AgentDef } from '../types.ts';
import { eachWith, modelArguments, modelOptions, nonEmpty } from './arguments.ts';

export const copilotAgentDef: AgentDef = {
  id: 'copilot',
  name: 'GitHub Copilot CLI',
  bin: 'copilot',
  versionArgs: ['--version'],
  fallbackModels: modelOptions(['claude-sonnet-4.6', 'Claude Sonnet 4.6'], ['gpt-5.2', 'GPT-5.2']),
  promptViaStdin: true,
  streamFormat: 'copilot-stream-json',
  buildArgs: (_prompt, _imagePaths, extraAllowedDirs, options) => [
    ...['--allow-all-tools', '--output-format', 'json'],
    ...modelArguments(options),
    ...eachWith('--add-dir', nonEmpty(extraAllowedDirs)),
  ],
};
