const LONGEST_SLEEP_MS = 60_000;

/**
 * Runs the task once the wall clock reaches the instant, also when the machine slept or its clock
 * was set in between (within a minute). The wait does not keep the process alive. Returns a
 * function that cancels it.
 */
export function atWallClock(
  instant: { readonly epochMilliseconds: number },
  task: () => void,
): () => void {
  let timer: NodeJS.Timeout;
  const wait = () => {
    const left = instant.epochMilliseconds - Date.now();
    timer = setTimeout(
      () => (Date.now() >= instant.epochMilliseconds ? task() : wait()),
      Math.min(Math.max(left, 0), LONGEST_SLEEP_MS),
    ).unref();
  };
  wait();
  return () => clearTimeout(timer);
}
