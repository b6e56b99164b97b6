import type { AgentDef } from '../types.ts';
import { modelArguments, modelOptions } from './arguments.ts';

export const qwenAgentDef: AgentDef = {
  id: 'qwen',
  name: 'Qwen Code',
  bin: 'qwen',
  versionArgs: ['--version'],
  fallbackModels: modelOptions('qwen3-coder-plus', 'qwen3-coder-flash'),
  promptViaStdin: true,
  streamFormat: 'plain',
  buildArgs: (_prompt, _imagePaths, _extraAllowedDirs, options) => [
    '--yolo',
    ...modelArguments(options),
    '-',
  ],
};
