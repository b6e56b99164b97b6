import type { TestDaemon } from '../apps/daemon/src/testing/daemon.ts';

/** One line of the table: what was measured, beside what it is compared to. */
export interface Finding {
  what: string;
  unit: 'ms' | 'MB' | 'events/s';
  measured: number;
  comparedTo: string;
  reference: number;
  /** What the ratio of the two should keep to. */
  aim?: string;
}

/** Measures the two in turn, so that both meet the same machine; gives their medians. */
export async function sideBySide(
  rounds: number,
  measure: () => Promise<number>,
  measureReference: () => Promise<number>,
): Promise<Pick<Finding, 'measured' | 'reference'>> {
  const measured: number[] = [];
  const reference: number[] = [];
  for (let round = 0; round < rounds; round += 1) {
    measured.push(await measure());
    reference.push(await measureReference());
  }
  return { measured: median(measured), reference: median(reference) };
}

export function median(values: readonly number[]): number {
  return values.toSorted((one, other) => one - other)[values.length >> 1] ?? Number.NaN;
}

/** Asks the daemon something that it has to grant: a refusal would be quick and mean nothing. */
export async function ask(daemon: TestDaemon, ...request: Parameters<TestDaemon['api']>) {
  const { status, body } = await daemon.api(...request);
  if (status >= 300) throw new Error(`${request[1]} answered ${status}: ${JSON.stringify(body)}`);
  return body;
}

/** How many milliseconds a task takes. */
export async function timed(task: () => Promise<unknown>): Promise<number> {
  const start = performance.now();
  await task();
  return performance.now() - start;
}
