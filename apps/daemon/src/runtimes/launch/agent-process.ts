import type { ChildProcess } from 'node:child_process';
import { createCommandInvocation } from '@vantrel/platform/command-invocation';
import { isClosedPipe } from '@vantrel/platform/failure-text';
import { spawnTree } from '@vantrel/platform/process-tree';
import { endWithProcess } from '@vantrel/platform/processes';
import type { AgentDef, ProcessEnv } from '../types.ts';

export interface AgentCommand {
  path: string;
  args: readonly string[];
  env: ProcessEnv;
  cwd: string;
}

/** Starts an agent program, which ends with the daemon at the latest. */
export function startAgent(
  { promptViaStdin, streamFormat }: Pick<AgentDef, 'promptViaStdin' | 'streamFormat'>,
  { path, args, env, cwd }: AgentCommand,
): ChildProcess {
  const invocation = createCommandInvocation({ command: path, args, env });
  const readsInput = promptViaStdin || streamFormat === 'acp-json-rpc';
  const child = spawnTree(invocation.command, invocation.args, {
    cwd,
    env,
    stdio: [readsInput ? 'pipe' : 'ignore', 'pipe', 'pipe'],
    windowsHide: true,
    windowsVerbatimArguments: invocation.windowsVerbatimArguments,
  });
  endWithProcess(child);
  closeOutputAfterExit(child);
  return child;
}

/** Closes the input behind the prompt. */
export function writePrompt(
  { stdin }: ChildProcess,
  prompt: string,
  onFailure: (message: string) => void,
): void {
  stdin?.on('error', (error) => {
    // An agent that ends without reading on tells why by its exit.
    if (!isClosedPipe(error)) onFailure(`stdin: ${error.message}`);
  });
  stdin?.end(prompt);
}

const OUTPUT_GRACE_MS = 1000;

/** What an agent leaves running may hold its output open; the agent itself has ended all the same. */
function closeOutputAfterExit(child: ChildProcess): void {
  child.once('exit', () => {
    const timer = setTimeout(() => {
      child.stdout?.destroy();
      child.stderr?.destroy();
    }, OUTPUT_GRACE_MS);
    child.once('close', () => clearTimeout(timer));
  });
}
