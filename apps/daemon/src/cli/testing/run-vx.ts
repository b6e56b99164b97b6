import { resolve } from 'node:path';
import { runCommand } from '@vantrel/platform/processes';

export const VX = resolve(import.meta.dirname, '../../../bin/vx.mjs');

export interface VxSettings {
  /** The daemon to talk to; by default an address where none listens. */
  url?: string;
  env?: Record<string, string>;
  input?: string | Uint8Array;
}

/** Runs `vx` to its end as a user would. */
export const runVx = (args: string[], { url, env, input }: VxSettings = {}) =>
  runCommand(process.execPath, [VX, ...args], {
    env: { PATH: process.env['PATH'], VX_DAEMON_URL: url ?? 'http://127.0.0.1:9', ...env },
    timeoutMs: 20_000,
    maxOutputBytes: 8 * 1024 * 1024,
    ...(input === undefined ? {} : { input }),
  });
