import type { TokenBinding } from './token-store.ts';

/** A sign-in between its start and the browser's return. */
export interface McpPendingAuth extends TokenBinding {
  serverId: string;
  authServerIssuer: string;
  tokenEndpoint: string;
  clientId: string;
  redirectUri: string;
  codeVerifier: string;
  createdAt: number;
}

const SWEEP_INTERVAL_MS = 60_000;

/** The sign-ins under way, by their state value. Each can be taken once, within its lifetime. */
export class PendingAuthCache {
  readonly #ttlMs: number;
  readonly #pending = new Map<string, McpPendingAuth>();
  #sweeper: NodeJS.Timeout | undefined;

  constructor(ttlMs = 10 * 60_000) {
    this.#ttlMs = ttlMs;
  }

  get size(): number {
    return this.#pending.size;
  }

  put(state: string, pending: McpPendingAuth): void {
    this.#pending.set(state, pending);
    const interval = Math.min(this.#ttlMs, SWEEP_INTERVAL_MS);
    this.#sweeper ??= setInterval(() => this.#sweep(), interval).unref();
  }

  consume(state: string): McpPendingAuth | undefined {
    const pending = this.#pending.get(state);
    this.#pending.delete(state);
    return pending && !this.#isOver(pending) ? pending : undefined;
  }

  #isOver({ createdAt }: McpPendingAuth): boolean {
    return Date.now() - createdAt > this.#ttlMs;
  }

  /** They hold secrets, so none stays longer than it is of use. */
  #sweep(): void {
    for (const [state, pending] of this.#pending) {
      if (this.#isOver(pending)) this.#pending.delete(state);
    }
    if (this.#pending.size > 0) return;
    clearInterval(this.#sweeper);
    this.#sweeper = undefined;
  }
}
