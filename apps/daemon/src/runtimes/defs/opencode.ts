import type { AgentDef } from '../types.ts';
import { modelArguments, modelOptions, parseLineSeparatedModels } from './arguments.ts';

export const opencodeAgentDef: AgentDef = {
  id: 'opencode',
  name: 'OpenCode',
  bin: 'opencode-cli',
  fallbackBins: ['opencode'],
  versionArgs: ['--version'],
  listModels: { args: ['models'], parse: parseLineSeparatedModels, timeoutMs: 8000 },
  fallbackModels: modelOptions(
    'anthropic/claude-sonnet-4-5',
    'openai/gpt-5',
    'google/gemini-2.5-pro',
  ),
  promptViaStdin: true,
  streamFormat: 'json-event-stream',
  eventParser: 'opencode',
  buildArgs: (_prompt, _imagePaths, _extraAllowedDirs, options) => [
    ...['run', '--format', 'json', '--dangerously-skip-permissions'],
    ...modelArguments(options),
  ],
};
