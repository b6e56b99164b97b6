import type { ProcessEnv } from '../types.ts';

/** What a lookup depends on beside the file system. */
export interface Machine {
  platform: NodeJS.Platform;
  arch: string;
  env: ProcessEnv;
}

export const thisMachine = (): Machine => ({
  platform: process.platform,
  arch: process.arch,
  env: process.env,
});

export const pathSeparator = (platform: NodeJS.Platform) => (platform === 'win32' ? ';' : ':');
