import type { AgentDef, ModelOption } from '../types.ts';
import { modelArguments, modelOptions, parseLineSeparatedModels } from './arguments.ts';

export const cursorAgentDef: AgentDef = {
  id: 'cursor-agent',
  name: 'Cursor Agent',
  bin: 'cursor-agent',
  versionArgs: ['--version'],
  listModels: { args: ['models'], parse: parseCursorModels, timeoutMs: 5000 },
  fallbackModels: modelOptions('auto', 'sonnet-4', 'sonnet-4-thinking', 'gpt-5'),
  promptViaStdin: true,
  streamFormat: 'json-event-stream',
  eventParser: 'cursor-agent',
  buildArgs: (_prompt, _imagePaths, _extraAllowedDirs, options, context) => [
    ...['--print', '--output-format', 'stream-json', '--stream-partial-output'],
    ...['--force', '--trust'],
    ...(context?.cwd ? ['--workspace', context.cwd] : []),
    ...modelArguments(options),
  ],
};

/** Null when the account has no models: a sentence says so in place of the list. */
function parseCursorModels(stdout: string): ModelOption[] | null {
  const text = stdout.trim();
  if (!text || /no models available/i.test(text)) return null;
  return parseLineSeparatedModels(text);
}
