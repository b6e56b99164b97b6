import { isAbsolute } from 'node:path';
import { execAgentFile } from '../launch/exec-agent-file.ts';
import { parsePiModels } from '../sessions/pi/models.ts';
import type { AgentDef, ModelOption, ProcessEnv } from '../types.ts';
import { chosen, eachWith, modelArguments, modelOptions } from './arguments.ts';

export const piAgentDef: AgentDef = {
  id: 'pi',
  name: 'Pi',
  bin: 'pi',
  versionArgs: ['--version'],
  fetchModels: fetchPiModels,
  fallbackModels: modelOptions(
    ['anthropic/claude-sonnet-4-5', 'Claude Sonnet 4.5 (anthropic)'],
    ['anthropic/claude-opus-4-5', 'Claude Opus 4.5 (anthropic)'],
    ['openai/gpt-5', 'GPT-5 (openai)'],
    ['openai/o4-mini', 'o4-mini (openai)'],
    ['google/gemini-2.5-pro', 'Gemini 2.5 Pro (google)'],
    ['google/gemini-2.5-flash', 'Gemini 2.5 Flash (google)'],
  ),
  reasoningOptions: [
    { id: 'default', label: 'Default' },
    { id: 'off', label: 'Off' },
    { id: 'minimal', label: 'Minimal' },
    { id: 'low', label: 'Low' },
    { id: 'medium', label: 'Medium' },
    { id: 'high', label: 'High' },
    { id: 'xhigh', label: 'XHigh' },
  ],
  promptViaStdin: true,
  streamFormat: 'pi-rpc',
  supportsImagePaths: true,
  buildArgs(_prompt, _imagePaths, extraAllowedDirs = [], options) {
    const thinking = chosen(options?.reasoning);
    return [
      ...['--mode', 'rpc'],
      ...modelArguments(options),
      ...(thinking ? ['--thinking', thinking] : []),
      ...eachWith('--append-system-prompt', extraAllowedDirs.filter(isAbsolute)),
    ];
  },
};

async function fetchPiModels(
  executablePath: string,
  env: ProcessEnv,
): Promise<ModelOption[] | null> {
  const limits = { env, timeoutMs: 20_000, maxOutputBytes: 8 * 1024 * 1024 };
  try {
    // pi prints its model table on standard error.
    const { stderr } = await execAgentFile(executablePath, ['--list-models'], limits);
    return parsePiModels(stderr);
  } catch {
    return null; // The built-in list stands in.
  }
}
