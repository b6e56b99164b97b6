const DEFAULT_CHAT_RUN_INACTIVITY_TIMEOUT_MS = 10 * 60_000;
const MAX_CHAT_RUN_INACTIVITY_TIMEOUT_MS = 24 * 60 * 60_000;

/** How long an agent may be silent. 0, which an empty setting means too, is for ever. */
export function resolveChatRunInactivityTimeoutMs(env: NodeJS.ProcessEnv = process.env): number {
  const given = Number(env['VX_CHAT_RUN_INACTIVITY_TIMEOUT_MS']);
  if (!Number.isFinite(given)) return DEFAULT_CHAT_RUN_INACTIVITY_TIMEOUT_MS;
  return Math.min(Math.max(Math.floor(given), 0), MAX_CHAT_RUN_INACTIVITY_TIMEOUT_MS);
}

export interface InactivityWatchdog {
  /** Begins the time anew; also after a stop. */
  noteActivity(): void;
  stop(): void;
}

export function createInactivityWatchdog(
  timeoutMs: number,
  onStall: () => void,
): InactivityWatchdog {
  let timer: NodeJS.Timeout | undefined;
  const stop = () => {
    clearTimeout(timer);
    timer = undefined;
  };
  return {
    noteActivity() {
      if (timer) timer.refresh();
      else if (timeoutMs > 0) timer = setTimeout(onStall, timeoutMs).unref();
    },
    stop,
  };
}

/** What an agent was doing when it was last heard of. */
export interface LastSigns {
  stdoutSeen: boolean;
  phase: string;
  largestToolResult: number;
}

export function stallMessage(signs: LastSigns, timeoutMs: number, bin: string): string {
  const details = [
    `spawned agent binary ${bin}`,
    `stdout arrived: ${signs.stdoutSeen ? 'yes' : 'no'}`,
    `last agent event: ${signs.phase}`,
    `largest tool result observed: ${signs.largestToolResult} chars`,
  ].join('; ');
  return `Agent stalled without emitting any new output for ${Math.round(timeoutMs / 1000)}s. The model or CLI likely hung while generating. Phase details: ${details}. Retry the turn, pick a different model, or start a new conversation if the prior context is very large.`;
}
