import { agentCapabilities } from '../model-cache.ts';
import type { AgentDef } from '../types.ts';
import { modelArguments, modelOptions, nonEmpty } from './arguments.ts';

export const claudeAgentDef: AgentDef = {
  id: 'claude',
  name: 'Claude Code',
  bin: 'claude',
  fallbackBins: ['openclaude'],
  versionArgs: ['--version'],
  helpArgs: ['-p', '--help'],
  capabilityFlags: { '--include-partial-messages': 'partialMessages', '--add-dir': 'addDir' },
  fallbackModels: modelOptions(
    ['sonnet', 'Sonnet (alias)'],
    ['opus', 'Opus (alias)'],
    ['haiku', 'Haiku (alias)'],
    'claude-opus-4-5',
    'claude-sonnet-4-5',
    'claude-haiku-4-5',
  ),
  promptViaStdin: true,
  streamFormat: 'claude-stream-json',
  buildArgs(_prompt, _imagePaths, extraAllowedDirs, options) {
    const { partialMessages, addDir } = agentCapabilities.get('claude') ?? {};
    const folders = nonEmpty(extraAllowedDirs);
    return [
      ...['-p', '--output-format', 'stream-json', '--verbose'],
      ...(partialMessages ? ['--include-partial-messages'] : []),
      ...modelArguments(options),
      // Passed as long as no help output has shown that the flag is missing.
      ...(folders.length > 0 && addDir !== false ? ['--add-dir', ...folders] : []),
      // Last: `--add-dir` takes every argument up to the next flag.
      ...['--permission-mode', 'bypassPermissions'],
    ];
  },
};
