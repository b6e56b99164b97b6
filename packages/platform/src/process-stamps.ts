import { readFlagValue } from './flags.ts';

/** What a process is (its app, mode, …), told by flags on its command line. */
export interface ProcessStampContract<Stamp extends object> {
  readonly stampFields: readonly (keyof Stamp & string)[];
  readonly stampFlags: Readonly<Record<keyof Stamp & string, string>>;
  /** Raises an error for a missing, unexpected or invalid field. */
  normalizeStamp(stamp: unknown): Stamp;
}

export function createProcessStampArgs<Stamp extends object>(
  stamp: Stamp,
  contract: ProcessStampContract<Stamp>,
): string[] {
  const normalized = contract.normalizeStamp(stamp);
  return contract.stampFields.map((field) => {
    const value: unknown = normalized[field];
    if (typeof value !== 'string') {
      throw new Error(`process stamp field ${field} must normalize to a string`);
    }
    return `${contract.stampFlags[field]}=${value}`;
  });
}

/** The stamp on a command line; null when it is missing, incomplete or invalid. */
export function readProcessStamp<Stamp extends object>(
  args: readonly string[],
  contract: ProcessStampContract<Stamp>,
): Stamp | null {
  const fields = contract.stampFields.map((field) => [
    field,
    readFlagValue(args, contract.stampFlags[field]),
  ]);
  try {
    return contract.normalizeStamp(Object.fromEntries(fields));
  } catch {
    return null;
  }
}
