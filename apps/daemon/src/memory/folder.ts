import { mkdir } from 'node:fs/promises';
import { join } from 'node:path';
import { inTurn } from '@vantrel/platform/in-turn';

export function memoryDir(dataDir: string): string {
  return join(dataDir, 'memory');
}

/** Changes of one memory folder run one after another: each reads what the one before it wrote. */
export function changeMemory<T>(
  dataDir: string,
  change: (folder: string) => Promise<T>,
): Promise<T> {
  const folder = memoryDir(dataDir);
  return inTurn(folder, async () => {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    return change(folder);
  });
}
