import { type ToolTokenGrant, toolTokenRegistry } from '../../agent-tools/tokens.ts';

/** What a run holds for as long as its agent lives. */
export interface RunLease {
  /** Absent without a project folder: the tools work on a project. */
  readonly grant: ToolTokenGrant | undefined;
  /** Adds something to be given back with the rest. */
  hold(giveBack: () => void): void;
  /** Gives everything back; a second call does nothing. */
  release(): void;
}

export function takeLease(
  runId: string,
  projectId: string | undefined,
  cwd: string | undefined,
): RunLease {
  const grant = projectId && cwd ? toolTokenRegistry.mint({ runId, projectId }) : undefined;
  const held: (() => void)[] = [() => toolTokenRegistry.revokeToken(grant?.token)];
  return {
    grant,
    hold: (giveBack) => void held.push(giveBack),
    release() {
      for (const giveBack of held.splice(0)) giveBack();
    },
  };
}
