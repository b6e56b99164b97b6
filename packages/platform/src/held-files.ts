import { rename } from 'node:fs/promises';
import { setTimeout as sleep } from 'node:timers/promises';
import { errorCode } from './failure-text.ts';

/** What Windows answers as long as a virus scanner, an editor or another reader holds a file. */
const HELD: readonly unknown[] = ['EACCES', 'EPERM', 'EBUSY'];
const LONGEST_PAUSE_MS = 640;

/** Tries again for a good second where files are held; elsewhere such a failure is there to stay. */
export async function onceReleased<T>(
  task: () => Promise<T>,
  platform: NodeJS.Platform = process.platform,
): Promise<T> {
  for (let pauseMs = 10; ; pauseMs *= 2) {
    try {
      return await task();
    } catch (error) {
      const mayPass = platform === 'win32' && HELD.includes(errorCode(error));
      if (!mayPass || pauseMs > LONGEST_PAUSE_MS) throw error;
    }
    await sleep(pauseMs);
  }
}

export const renameOnceReleased = (from: string, to: string): Promise<void> =>
  onceReleased(() => rename(from, to));
