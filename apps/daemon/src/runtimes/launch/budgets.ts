import { quoteWindowsCommandArg } from '@vantrel/platform/command-invocation';
import type { AgentDef } from '../types.ts';

export interface PromptBudgetError {
  code: 'AGENT_PROMPT_TOO_LARGE';
  message: string;
  /** UTF-8 bytes of the prompt. */
  bytes?: number;
  /** UTF-16 units, the measure of the Windows limit. */
  commandLineLength?: number;
  limit: number;
}

type BudgetedDef = Pick<AgentDef, 'name' | 'maxPromptArgBytes'>;

export const WINDOWS_CREATE_PROCESS_LIMIT = 32_767;
export const WINDOWS_CREATE_PROCESS_HEADROOM = 256;
const WINDOWS_SAFE_LIMIT = WINDOWS_CREATE_PROCESS_LIMIT - WINDOWS_CREATE_PROCESS_HEADROOM;
const CMD_PREFIX = 'cmd.exe /d /s /c ';
const ADVICE =
  'Reduce quote-heavy content in the selected skills/design-system context, shorten the conversation, or pick an adapter with stdin support.';

/** Linux takes 131072 bytes for one argument, macOS more. */
const POSIX_PROMPT_ARG_BYTES = 120_000;

/** The definition with the prompt budget that this system allows: its own is that of Windows. */
export function withSystemPromptBudget(
  def: AgentDef,
  platform: NodeJS.Platform = process.platform,
): AgentDef {
  if (def.maxPromptArgBytes === undefined || platform === 'win32') return def;
  return { ...def, maxPromptArgBytes: POSIX_PROMPT_ARG_BYTES };
}

/** The rule by which the shim's line is really written. */
export const quoteForWindowsCmdShim = quoteWindowsCommandArg;

/** An error when the prompt is too large to be an argument; nothing when it fits. */
export function checkPromptArgvBudget(
  def: BudgetedDef,
  prompt: string,
): PromptBudgetError | undefined {
  const limit = def.maxPromptArgBytes;
  if (limit === undefined) return undefined;
  const bytes = Buffer.byteLength(prompt);
  if (bytes <= limit) return undefined;
  return {
    code: 'AGENT_PROMPT_TOO_LARGE',
    message: `${def.name} requires the prompt as a command-line argument and this run's composed prompt exceeds the safe size (${bytes} > ${limit} bytes). Reduce the selected skills/design-system context, shorten the conversation, or pick an adapter with stdin support.`,
    bytes,
    limit,
  };
}

/** The same for the line that the Windows command interpreter gets for a `.cmd` or `.bat` shim. */
export function checkWindowsCmdShimCommandLineBudget(
  def: BudgetedDef,
  launchPath: string | null | undefined,
  args: readonly string[] = [],
): PromptBudgetError | undefined {
  if (def.maxPromptArgBytes === undefined || !launchPath || !isShim(launchPath)) return undefined;
  const inner = [launchPath, ...args].map(quoteForWindowsCmdShim).join(' ');
  return commandLineError(
    CMD_PREFIX.length + inner.length + 2,
    (measure) =>
      `${def.name} on Windows runs through a .cmd shim and this run's prompt would expand past the CreateProcess command-line limit after cmd.exe quote-doubling ${measure}. ${ADVICE}`,
  );
}

/** The same for a program that Windows starts directly. */
export function checkWindowsDirectExeCommandLineBudget(
  def: BudgetedDef,
  launchPath: string | null | undefined,
  args: readonly string[] = [],
): PromptBudgetError | undefined {
  if (def.maxPromptArgBytes === undefined || !launchPath) return undefined;
  if (isShim(launchPath) || !looksLikeWindowsPath(launchPath)) return undefined;
  return commandLineError(
    [launchPath, ...args].map(quoteForWindowsDirectExe).join(' ').length,
    (measure) =>
      `${def.name} on Windows builds a CreateProcess command line and this run's prompt would expand past the limit after libuv quote-escaping ${measure}. ${ADVICE}`,
  );
}

function commandLineError(
  commandLineLength: number,
  message: (measure: string) => string,
): PromptBudgetError | undefined {
  const limit = WINDOWS_SAFE_LIMIT;
  if (commandLineLength <= limit) return undefined;
  const measure = `(${commandLineLength} > ${limit} chars)`;
  return { code: 'AGENT_PROMPT_TOO_LARGE', message: message(measure), commandLineLength, limit };
}

const isShim = (path: string) => /\.(bat|cmd)$/i.test(path);

export const looksLikeWindowsPath = (path: string) => /^([a-z]:[/\\]|\\\\)/i.test(path);

export function quoteForWindowsDirectExe(value: string): string {
  if (value === '') return '""';
  if (!/[\s"]/.test(value)) return value;
  // Backslashes count only in front of a quote, also the closing one: there each is doubled.
  const escaped = value.replace(
    /(?<!\\)(\\*)("|$)/g,
    (_match, run: string, quote: string) => run + run + (quote && '\\"'),
  );
  return `"${escaped}"`;
}
