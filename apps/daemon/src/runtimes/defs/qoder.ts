import { isAbsolute } from 'node:path';
import type { AgentDef } from '../types.ts';
import { eachWith, modelArguments, modelOptions } from './arguments.ts';

export const qoderAgentDef: AgentDef = {
  id: 'qoder',
  name: 'Qoder CLI',
  bin: 'qodercli',
  versionArgs: ['--version'],
  fallbackModels: modelOptions(
    ['lite', 'Lite'],
    ['efficient', 'Efficient'],
    ['auto', 'Auto'],
    ['performance', 'Performance'],
    ['ultimate', 'Ultimate'],
  ),
  promptViaStdin: true,
  streamFormat: 'qoder-stream-json',
  buildArgs: (_prompt, imagePaths, extraAllowedDirs = [], options, context) => [
    ...['-p', '--output-format', 'stream-json', '--yolo'],
    ...(context?.cwd ? ['-w', context.cwd] : []),
    ...modelArguments(options),
    ...eachWith('--add-dir', extraAllowedDirs.filter(isAbsolute)),
    ...eachWith('--attachment', imagePaths.filter(isAbsolute)),
  ],
};
