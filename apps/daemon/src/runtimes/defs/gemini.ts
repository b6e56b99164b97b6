import type { AgentDef } from '../types.ts';
import { modelArguments, modelOptions } from './arguments.ts';

export const geminiAgentDef: AgentDef = {
  id: 'gemini',
  name: 'Gemini CLI',
  bin: 'gemini',
  versionArgs: ['--version'],
  fallbackModels: modelOptions(
    'gemini-3-pro-preview',
    'gemini-3-flash-preview',
    'gemini-2.5-pro',
    'gemini-2.5-flash',
    'gemini-2.5-flash-lite',
  ),
  env: { GEMINI_CLI_TRUST_WORKSPACE: 'true' },
  promptViaStdin: true,
  streamFormat: 'json-event-stream',
  eventParser: 'gemini',
  buildArgs: (_prompt, _imagePaths, _extraAllowedDirs, options) => [
    ...['--output-format', 'stream-json', '--yolo'],
    ...modelArguments(options),
  ],
};
