import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { setTimeout as delay } from 'node:timers/promises';
import { startTestDaemon } from '../apps/daemon/src/testing/daemon.ts';
import { ask, type Finding, sideBySide } from './measure.ts';

const ROUNDS = 5;
const SETTLING_MS = 3000;

const BARE_SERVER = `
  const server = require('node:http').createServer((request, response) => response.end('ok'));
  server.listen(0, '127.0.0.1', () => console.log('http://127.0.0.1:' + server.address().port));
`;

/** What the daemon takes of the machine's memory while nobody uses it. */
export async function measureMemory(): Promise<Finding[]> {
  return [
    {
      what: 'Memory of the idle daemon',
      unit: 'MB',
      ...(await sideBySide(ROUNDS, idleDaemon, idleBareServer)),
      comparedTo: 'a bare `node:http` server',
      aim: '≤ 1.5',
    },
  ];
}

async function idleDaemon(): Promise<number> {
  const daemon = await startTestDaemon();
  await ask(daemon, 'GET', '/api/health');
  const memory = await settledMemory(daemon.child.pid);
  await daemon.stop();
  return memory;
}

async function idleBareServer(): Promise<number> {
  const child = spawn(process.execPath, ['-e', BARE_SERVER], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [url] = await once(createInterface({ input: child.stdout }), 'line');
  await (await fetch(url)).text();
  const memory = await settledMemory(child.pid);
  child.kill();
  await once(child, 'close');
  return memory;
}

/** The resident memory of a process, in megabytes, once it has come to rest. */
async function settledMemory(pid: number | undefined): Promise<number> {
  await delay(SETTLING_MS);
  return Number(execFileSync('ps', ['-o', 'rss=', '-p', String(pid)])) / 1024;
}
