import { type AgentAuthStatus, classifyAgentAuthFailure } from '../diagnosis/cursor-login.ts';
import { ExecAgentError, execAgentFile } from '../launch/exec-agent-file.ts';
import type { AgentDef, ModelOption, ProcessEnv } from '../types.ts';
import { builtInModels } from './detected-agent.ts';

const MIB = 1024 * 1024;
/** A program that isn't there or can't be run, as the system or a shell reports it. */
const NOT_INVOCABLE: readonly unknown[] = ['ENOENT', 'EACCES', 'ENOTDIR', 126, 127];

export type VersionProbe =
  { outcome: 'spawned'; version: string | null } | { outcome: 'not-invocable' };

export async function probeVersionAtPath(
  def: AgentDef,
  path: string,
  env: ProcessEnv,
): Promise<VersionProbe> {
  try {
    const printed = await execAgentFile(path, def.versionArgs, { env, timeoutMs: 3000 });
    // pi prints its version on standard error.
    const [version = ''] = (printed.stdout.trim() || printed.stderr.trim()).split('\n', 1);
    return { outcome: 'spawned', version: version.trimEnd() };
  } catch (error) {
    const code = error instanceof ExecAgentError ? error.code : null;
    // Any other failure shows that the program is there and runs.
    return NOT_INVOCABLE.includes(code)
      ? { outcome: 'not-invocable' }
      : { outcome: 'spawned', version: null };
  }
}

/** Which of the definition's flags the help text names; nothing is known when there is none. */
export async function probeCapabilities(
  { helpArgs = [], capabilityFlags = {} }: AgentDef,
  path: string,
  env: ProcessEnv,
): Promise<Record<string, boolean>> {
  try {
    const limits = { env, timeoutMs: 5000, maxOutputBytes: 4 * MIB };
    const { stdout } = await execAgentFile(path, helpArgs, limits);
    return Object.fromEntries(
      Object.entries(capabilityFlags).map(([flag, key]) => [key, stdout.includes(flag)]),
    );
  } catch {
    return {};
  }
}

/** The models the agent lists, else the built-in ones; never fails. */
export async function fetchModels(
  def: AgentDef,
  path: string,
  env: ProcessEnv,
): Promise<ModelOption[]> {
  try {
    const models = def.fetchModels
      ? await def.fetchModels(path, env)
      : await listModels(def, path, env);
    if (models?.length) return models;
  } catch {
    // An agent that can't list its models can still be run.
  }
  return builtInModels(def);
}

async function listModels(
  { listModels: listing }: AgentDef,
  path: string,
  env: ProcessEnv,
): Promise<ModelOption[] | null> {
  if (!listing) return null;
  const limits = { env, timeoutMs: listing.timeoutMs ?? 5000, maxOutputBytes: 8 * MIB };
  const { stdout } = await execAgentFile(path, listing.args, limits);
  return listing.parse(stdout);
}

/** Whether the user is logged in; only Cursor Agent can be asked. */
export async function probeAgentAuthStatus(
  agentId: string,
  path: string,
  env: ProcessEnv,
): Promise<AgentAuthStatus | null> {
  if (agentId !== 'cursor-agent') return null;
  try {
    const { stdout, stderr } = await execAgentFile(path, ['status'], { env, timeoutMs: 5000 });
    return classifyAgentAuthFailure(agentId, `${stdout}\n${stderr}`) ?? { status: 'ok' };
  } catch (error) {
    const said =
      error instanceof ExecAgentError ? [error.message, error.stdout, error.stderr].join('\n') : '';
    return (
      classifyAgentAuthFailure(agentId, said) ?? {
        status: 'unknown',
        message:
          'Cursor Agent authentication status could not be verified with `cursor-agent status`.',
      }
    );
  }
}
