const lastOfKey = new Map<string, Promise<unknown>>();

/**
 * Runs the tasks of one key one after another, in the order of the calls. A failed task fails its
 * own caller only. A task must not wait for another one of its own key.
 */
export function inTurn<T>(key: string, task: () => T | Promise<T>): Promise<T> {
  const previous = lastOfKey.get(key) ?? Promise.resolve();
  const result = previous.then(task);
  const settled = result.then(
    () => {},
    () => {},
  );
  lastOfKey.set(key, settled);
  void settled.then(() => {
    if (lastOfKey.get(key) === settled) lastOfKey.delete(key);
  });
  return result;
}
