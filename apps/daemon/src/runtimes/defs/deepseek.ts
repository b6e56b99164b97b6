import type { AgentDef } from '../types.ts';
import { modelArguments, modelOptions } from './arguments.ts';

export const deepseekAgentDef: AgentDef = {
  id: 'deepseek',
  name: 'DeepSeek TUI',
  bin: 'deepseek',
  versionArgs: ['--version'],
  fallbackModels: modelOptions('deepseek-v4-pro', 'deepseek-v4-flash'),
  streamFormat: 'plain',
  maxPromptArgBytes: 30_000,
  buildArgs: (prompt, _imagePaths, _extraAllowedDirs, options) => [
    ...['exec', '--auto'],
    ...modelArguments(options),
    prompt,
  ],
};
