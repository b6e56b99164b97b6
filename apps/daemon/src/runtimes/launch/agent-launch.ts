import { dirname, isAbsolute } from 'node:path';
import type { AgentDef, ProcessEnv } from '../types.ts';
import { tryResolveCodexNativeBinary } from './codex-native.ts';
import { expandHomePath } from './environment.ts';
import { isExecutableFile } from './file-checks.ts';
import { type Machine, pathSeparator, thisMachine } from './machine.ts';
import { looksExecutableOnWindows, resolveOnPath } from './search-path.ts';

/** The user's settings environment of one agent. */
export type ConfiguredEnv = Readonly<Record<string, string | undefined>>;

export interface AgentExecutableResolution {
  configuredOverridePath: string | null;
  /** What the search path gives, also when the override is used. */
  pathResolvedPath: string | null;
  selectedPath: string | null;
}

export interface AgentLaunch extends AgentExecutableResolution {
  /** What is started. */
  launchPath: string | null;
  launchKind: 'selected' | 'codex-native';
  /** Folders to put in front of the child's `PATH`. */
  childPathPrepend: string[];
  diagnostic: string | null;
}

/** Agent id → the settings key that names its executable. */
export const AGENT_BIN_ENV_KEYS: Readonly<Record<string, string>> = {
  claude: 'CLAUDE_BIN',
  codex: 'CODEX_BIN',
  copilot: 'COPILOT_BIN',
  'cursor-agent': 'CURSOR_AGENT_BIN',
  deepseek: 'DEEPSEEK_BIN',
  devin: 'DEVIN_BIN',
  gemini: 'GEMINI_BIN',
  hermes: 'HERMES_BIN',
  kimi: 'KIMI_BIN',
  kiro: 'KIRO_BIN',
  kilo: 'KILO_BIN',
  opencode: 'OPENCODE_BIN',
  pi: 'PI_BIN',
  qoder: 'QODER_BIN',
  qwen: 'QWEN_BIN',
  vibe: 'VIBE_BIN',
};

/** The executable that the user names in the settings, when it can be one. */
export function configuredExecutableOverride(
  def: AgentDef,
  configuredEnv: ConfiguredEnv = {},
  machine: Machine = thisMachine(),
): string | null {
  const configured = configuredEnv[AGENT_BIN_ENV_KEYS[def.id] ?? '']?.trim();
  if (!configured) return null;
  const path = expandHomePath(configured);
  if (!isAbsolute(path) || !isExecutableFile(path, machine.platform)) return null;
  return machine.platform === 'win32' && !looksExecutableOnWindows(path, machine) ? null : path;
}

export function inspectAgentExecutableResolution(
  def: AgentDef,
  configuredEnv?: ConfiguredEnv,
  machine: Machine = thisMachine(),
): AgentExecutableResolution {
  if (!def.bin) return { configuredOverridePath: null, pathResolvedPath: null, selectedPath: null };
  const configuredOverridePath = configuredExecutableOverride(def, configuredEnv, machine);
  let pathResolvedPath: string | null = null;
  for (const name of [def.bin, ...(def.fallbackBins ?? [])]) {
    pathResolvedPath ??= resolveOnPath(name, machine);
  }
  const selectedPath = configuredOverridePath ?? pathResolvedPath;
  return { configuredOverridePath, pathResolvedPath, selectedPath };
}

/** What is found for an agent and what is started; never raises. */
export function resolveAgentLaunch(
  def: AgentDef,
  configuredEnv?: ConfiguredEnv,
  machine: Machine = thisMachine(),
): AgentLaunch {
  const resolution = inspectAgentExecutableResolution(def, configuredEnv, machine);
  const { selectedPath } = resolution;
  const launch: AgentLaunch = {
    ...resolution,
    launchPath: selectedPath,
    launchKind: 'selected',
    childPathPrepend: selectedPath === null ? [] : [dirname(selectedPath)],
    diagnostic: null,
  };
  if (selectedPath === null || def.id !== 'codex') return launch;

  const native = tryResolveCodexNativeBinary(selectedPath, machine);
  return {
    ...launch,
    launchPath: native.path ?? selectedPath,
    launchKind: native.path === null ? 'selected' : 'codex-native',
    childPathPrepend: [...launch.childPathPrepend, ...native.childPathPrepend],
    diagnostic: native.diagnostic,
  };
}

/** The child's environment with the launch's folders in front of `PATH`. */
export function applyAgentLaunchEnv(
  env: ProcessEnv,
  launch: Pick<AgentLaunch, 'childPathPrepend'>,
  platform: NodeJS.Platform = process.platform,
): ProcessEnv {
  if (launch.childPathPrepend.length === 0) return env;
  const key = pathKey(env, platform);
  const separator = pathSeparator(platform);
  const entries = [...launch.childPathPrepend, ...(env[key] ?? '').split(separator)];
  return { ...env, [key]: [...new Set(entries.filter(Boolean))].join(separator) };
}

/** Windows writes it "Path", and a second spelling beside it would hide the user's folders. */
function pathKey(env: ProcessEnv, platform: NodeJS.Platform): string {
  if (platform !== 'win32' || env['PATH'] !== undefined) return 'PATH';
  return Object.keys(env).find((key) => key.toUpperCase() === 'PATH') ?? 'PATH';
}
