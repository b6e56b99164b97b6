/**
 * Reads the time limits of connection tests from the environment and makes the signal that
 * enforces them. The variables are read at each call, so a change in `process.env` applies to the
 * next check.
 */
const DEFAULT_PROVIDER_TIMEOUT_MS = 12_000;
const DEFAULT_AGENT_TIMEOUT_MS = 45_000;
/** The longest delay of a timer. */
const MAX_CONNECTION_TEST_TIMEOUT_MS = 2 ** 31 - 1;

export const providerTimeoutMs = () =>
  resolveConnectionTestTimeoutMs(
    'VX_CONNECTION_TEST_PROVIDER_TIMEOUT_MS',
    DEFAULT_PROVIDER_TIMEOUT_MS,
  );

export const agentTimeoutMs = () =>
  resolveConnectionTestTimeoutMs('VX_CONNECTION_TEST_AGENT_TIMEOUT_MS', DEFAULT_AGENT_TIMEOUT_MS);

export function resolveConnectionTestTimeoutMs(
  key: string,
  fallback: number,
  env: NodeJS.ProcessEnv = process.env,
): number {
  const raw = env[key];
  if (!raw) return fallback;
  // Number also takes forms like "1e3", which counts as 1000. Beyond the maximum, Node would
  // replace the delay with 1 ms, so such a value is refused, not passed on.
  const limit = Number(raw);
  if (Number.isInteger(limit) && limit >= 1 && limit <= MAX_CONNECTION_TEST_TIMEOUT_MS) {
    return limit;
  }
  console.warn(
    `connection-test: ignoring ${key}=${JSON.stringify(raw)} (must be a positive integer between 1 and ${MAX_CONNECTION_TEST_TIMEOUT_MS} ms); using ${fallback}ms`,
  );
  return fallback;
}

/** One signal for all requests of a check; it fires after the limit or with the caller's own. */
export function limitedSignal(timeoutMs: number, caller?: AbortSignal) {
  const limit = new AbortController();
  const timer = setTimeout(() => {
    // networkErrorToKind recognises the name 'TimeoutError' and reports 'timeout'.
    limit.abort(new DOMException(`No answer within ${timeoutMs} ms`, 'TimeoutError'));
  }, timeoutMs);
  return {
    signal: caller ? AbortSignal.any([limit.signal, caller]) : limit.signal,
    // To be called once the check is over, or the pending timer keeps the process alive until it
    // fires.
    clear: () => clearTimeout(timer),
  };
}
