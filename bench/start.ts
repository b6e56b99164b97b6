/*
 * Times, in milliseconds, a daemon from its start to its first answer, and a client command
 * against a daemon that already runs. Both are set beside an empty Node program, which shows how
 * much of the time is Node's own start. The client command shares one daemon, stopped even when a
 * measurement throws, while `firstAnswer` starts and stops its own.
 */
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { resolve } from 'node:path';
import { startTestDaemon } from '../apps/daemon/src/testing/daemon.ts';
import { ask, type Finding, sideBySide, timed } from './measure.ts';

const ROUNDS = 15;
const VX = resolve(import.meta.dirname, '../apps/daemon/bin/vx.mjs');

/** How long a user waits for the daemon, and for a command that asks it something. */
export async function measureStart(): Promise<Finding[]> {
  const emptyProgram = () => runNode(['-e', '0']);
  const daemon = await startTestDaemon();
  const clientCommand = () => runNode([VX, 'project', 'list', '--daemon-url', daemon.url]);
  try {
    return [
      {
        what: 'Daemon start to its first answer',
        unit: 'ms',
        ...(await sideBySide(ROUNDS, firstAnswer, emptyProgram)),
        comparedTo: '`node -e 0`',
        aim: '≤ 5',
      },
      {
        what: 'Client command (`vx project list`)',
        unit: 'ms',
        ...(await sideBySide(ROUNDS, clientCommand, emptyProgram)),
        comparedTo: '`node -e 0`',
        aim: '≤ 2',
      },
    ];
  } finally {
    await daemon.stop();
  }
}

async function firstAnswer(): Promise<number> {
  const start = performance.now();
  const daemon = await startTestDaemon();
  await ask(daemon, 'GET', '/api/health');
  const elapsed = performance.now() - start;
  // Stopped only after the clock was read, so that shutting down doesn't count.
  await daemon.stop();
  return elapsed;
}

function runNode(args: string[]): Promise<number> {
  return timed(async () => {
    const child = spawn(process.execPath, args, { stdio: 'ignore' });
    // A child killed by a signal closes with code null, so it throws too instead of passing for a
    // fast run.
    const [code] = await once(child, 'close');
    if (code !== 0) throw new Error(`node ${args.join(' ')} ended with code ${code}`);
  });
}
