/*
 * Issues, checks and revokes the short-lived tokens with which agents call the daemon's tool
 * routes. A grant is stored under the SHA-256 hash of its token, and a second map lists the hashes
 * of each run, so that a run's tokens can end together. The two maps must agree: minting adds to
 * both, and a single private method removes from both, whether the cause is a caller, the timer or
 * a late validation.
 */
import { createHash, randomBytes } from 'node:crypto';

/**
 * 15 * 60,000 = 900,000 ms, used when a mint names no lifetime.
 */
export const DEFAULT_TOOL_TOKEN_TTL_MS = 15 * 60_000;

/**
 * What a token may call when its mint lists no endpoints. An endpoint that is added here usually
 * needs its operation in the list below, as validation tests each of the two that it is given.
 */
export const CHAT_TOOL_ENDPOINTS: readonly string[] = [
  '/api/tools/live-artifacts/create',
  '/api/tools/live-artifacts/list',
  '/api/tools/live-artifacts/refresh',
  '/api/tools/live-artifacts/update',
  '/api/tools/connectors/list',
  '/api/tools/connectors/execute',
];

export const CHAT_TOOL_OPERATIONS: readonly string[] = [
  'live-artifacts:create',
  'live-artifacts:list',
  'live-artifacts:refresh',
  'live-artifacts:update',
  'connectors:list',
  'connectors:execute',
];

/** What the plugin that a run applies may do. */
export interface PluginGrant {
  pluginSnapshotId?: string;
  /** "restricted", "trusted" or "bundled". */
  pluginTrust?: string;
  /**
   * `connector:<id>` grants one connector, a bare `connector` all of them.
   */
  pluginCapabilitiesGranted?: readonly string[];
}

/** What the holder of a tool token may do, for the run and project that it stands for. */
export interface ToolTokenGrant extends PluginGrant {
  token: string;
  runId: string;
  projectId: string;
  allowedEndpoints: readonly string[];
  allowedOperations: readonly string[];
  issuedAt: string;
  expiresAt: string;
}

export interface MintOptions extends PluginGrant {
  runId: string;
  projectId: string;
  allowedEndpoints?: readonly string[];
  allowedOperations?: readonly string[];
  ttlMs?: number;
  nowMs?: number;
}

export interface ValidateOptions {
  endpoint?: string;
  operation?: string;
  nowMs?: number;
}

export type ToolTokenFailureCode =
  | 'TOOL_TOKEN_MISSING'
  | 'TOOL_TOKEN_INVALID'
  | 'TOOL_TOKEN_EXPIRED'
  | 'TOOL_ENDPOINT_DENIED'
  | 'TOOL_OPERATION_DENIED';

export type ToolTokenValidation =
  { ok: true; grant: ToolTokenGrant } | { ok: false; code: ToolTokenFailureCode; message: string };

interface StoredToken {
  grant: ToolTokenGrant;
  /**
   * The same instant as the grant's `expiresAt`, kept as a number for comparison.
   */
  expiresAtMs: number;
  timer: NodeJS.Timeout;
}

/** The tokens of running agents, found by their hash. In memory only: a restart ends them all. */
export class ToolTokenRegistry {
  readonly #byHash = new Map<string, StoredToken>();
  readonly #hashesByRun = new Map<string, Set<string>>();

  mint(options: MintOptions): ToolTokenGrant {
    const { runId, projectId, nowMs = Date.now(), ttlMs = DEFAULT_TOOL_TOKEN_TTL_MS } = options;
    if (!runId) throw new Error('runId is required');
    if (!projectId) throw new Error('projectId is required');
    // NaN and Infinity are refused too: neither gives a valid date, and `toISOString` would throw
    // on it.
    if (!Number.isFinite(ttlMs) || ttlMs <= 0) throw new Error('ttlMs must be positive');

    // 32 random bytes give 43 base64url characters, so a token has 48 with its prefix.
    const token = `vxtt_${randomBytes(32).toString('base64url')}`;
    const expiresAtMs = nowMs + ttlMs;
    // The lists are copied, so a caller that changes its own arrays later does not widen the
    // token.
    const grant: ToolTokenGrant = {
      token,
      runId,
      projectId,
      allowedEndpoints: [...(options.allowedEndpoints ?? CHAT_TOOL_ENDPOINTS)],
      allowedOperations: [...(options.allowedOperations ?? CHAT_TOOL_OPERATIONS)],
      issuedAt: new Date(nowMs).toISOString(),
      expiresAt: new Date(expiresAtMs).toISOString(),
      ...pluginGrantOf(options),
    };
    const hash = tokenHash(token);
    // Removes the token even if nobody presents it again. Being unreferenced, the timer does not
    // keep the process alive.
    const timer = setTimeout(() => this.revokeToken(token), ttlMs).unref();
    this.#byHash.set(hash, { grant, expiresAtMs, timer });
    const ofRun = this.#hashesByRun.get(runId) ?? new Set();
    this.#hashesByRun.set(runId, ofRun.add(hash));
    return { ...grant };
  }

  /** An endpoint or operation that is not given is not tested. */
  validate(
    token: string | undefined,
    { endpoint, operation, nowMs = Date.now() }: ValidateOptions = {},
  ): ToolTokenValidation {
    if (!token) return refused('TOOL_TOKEN_MISSING', 'tool token is required');
    const stored = this.#byHash.get(tokenHash(token));
    if (!stored) return refused('TOOL_TOKEN_INVALID', 'tool token is invalid or revoked');
    // A timer can fire late and a caller can pass its own time, so expiry is tested here as well.
    // Revoking at once means that a second try is answered with `TOOL_TOKEN_INVALID`.
    if (nowMs >= stored.expiresAtMs) {
      this.revokeToken(token);
      return refused('TOOL_TOKEN_EXPIRED', 'tool token expired');
    }
    const { grant } = stored;
    if (endpoint && !grant.allowedEndpoints.includes(endpoint)) {
      return refused('TOOL_ENDPOINT_DENIED', 'tool endpoint is not allowed for this run');
    }
    if (operation && !grant.allowedOperations.includes(operation)) {
      return refused('TOOL_OPERATION_DENIED', 'tool operation is not allowed for this run');
    }
    return { ok: true, grant: { ...grant } };
  }

  /** False for a token that is not live (any more). */
  revokeToken(token: string | undefined): boolean {
    return token ? this.#revoke(tokenHash(token)) : false;
  }

  /** The number of tokens that the run still had. */
  revokeRun(runId: string): number {
    // Copied, because `#revoke` deletes from the same set while the hashes are being walked.
    const hashes = [...(this.#hashesByRun.get(runId) ?? [])];
    return hashes.filter((hash) => this.#revoke(hash)).length;
  }

  activeTokenCount(): number {
    return this.#byHash.size;
  }

  activeRunTokenCount(runId: string): number {
    return this.#hashesByRun.get(runId)?.size ?? 0;
  }

  clear(): void {
    // Timers go first, while the map still holds them.
    for (const { timer } of this.#byHash.values()) clearTimeout(timer);
    this.#byHash.clear();
    this.#hashesByRun.clear();
  }

  #revoke(hash: string): boolean {
    const stored = this.#byHash.get(hash);
    if (!stored) return false;
    clearTimeout(stored.timer);
    this.#byHash.delete(hash);
    const { runId } = stored.grant;
    const ofRun = this.#hashesByRun.get(runId);
    ofRun?.delete(hash);
    // Otherwise an empty set would stay behind for every run that has ended.
    if (ofRun?.size === 0) this.#hashesByRun.delete(runId);
    return true;
  }
}

/** The daemon's one registry. */
export const toolTokenRegistry = new ToolTokenRegistry();

/**
 * Declared below the shared registry, which works because constructing one hashes nothing; a mint
 * at load time above this line would throw.
 */
const tokenHash = (token: string) => createHash('sha256').update(token).digest('hex');

const refused = (code: ToolTokenFailureCode, message: string): ToolTokenValidation => ({
  ok: false,
  code,
  message,
});

/**
 * Picks out the plugin fields alone, so that `ttlMs` and the like stay out of the grant. An absent
 * value or empty string leaves no key, but an empty capability list is kept.
 */
function pluginGrantOf(options: PluginGrant): PluginGrant {
  const { pluginSnapshotId, pluginTrust, pluginCapabilitiesGranted } = options;
  return {
    ...(pluginSnapshotId && { pluginSnapshotId }),
    ...(pluginTrust && { pluginTrust }),
    ...(pluginCapabilitiesGranted && {
      pluginCapabilitiesGranted: [...pluginCapabilitiesGranted],
    }),
  };
}
