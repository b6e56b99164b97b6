/*
 * Compares the resident memory of idle daemons with that of bare HTTP servers, as medians of five
 * each. Every process has answered one request before the waiting begins, and the same processes
 * are looked at twice, after 3 seconds and after 4 minutes more. They all run side by side, so the
 * long wait is needed only once.
 */
import { execFileSync, spawn } from 'node:child_process';
import { once } from 'node:events';
import { createInterface } from 'node:readline';
import { setTimeout as delay } from 'node:timers/promises';
import { startTestDaemon } from '../apps/daemon/src/testing/daemon.ts';
import { ask, type Finding, median } from './measure.ts';

const PAIRS = 5;
const JUST_STARTED_MS = 3000;
/** V8 gives back what loading the code took only after about two minutes without work. */
const LEFT_ALONE_MS = 4 * 60_000;

/**
 * Port 0 lets the system choose a free one. The printed address tells `idleBareServer` where to
 * ask, and that the server is listening.
 */
const BARE_SERVER = `
  const server = require('node:http').createServer((request, response) => response.end('ok'));
  server.listen(0, '127.0.0.1', () => console.log('http://127.0.0.1:' + server.address().port));
`;

interface IdleServer {
  pid: number | undefined;
  stop(): Promise<void>;
}

/** What the daemon takes of the machine's memory while nobody uses it. */
export async function measureMemory(): Promise<Finding[]> {
  const pairs = Array.from({ length: PAIRS });
  const daemons = await Promise.all(pairs.map(idleDaemon));
  const bareServers = await Promise.all(pairs.map(idleBareServer));
  // Asks `ps` anew at each call, so the moment of the call decides what is measured.
  const finding = (what: string, aim?: string): Finding => ({
    what,
    unit: 'MB',
    measured: median(daemons.map(residentMemory)),
    comparedTo: 'a bare `node:http` server',
    reference: median(bareServers.map(residentMemory)),
    ...(aim && { aim }),
  });
  await delay(JUST_STARTED_MS);
  const justStarted = finding('Memory of the daemon, 3 seconds after its first answer');
  await delay(LEFT_ALONE_MS);
  const idle = finding('Memory of the idle daemon, 4 minutes later', '≤ 1.5');
  await Promise.all([...daemons, ...bareServers].map((server) => server.stop()));
  return [justStarted, idle];
}

async function idleDaemon(): Promise<IdleServer> {
  const daemon = await startTestDaemon();
  await ask(daemon, 'GET', '/api/health');
  return { pid: daemon.child.pid, stop: daemon.stop };
}

async function idleBareServer(): Promise<IdleServer> {
  const child = spawn(process.execPath, ['-e', BARE_SERVER], {
    stdio: ['ignore', 'pipe', 'inherit'],
  });
  const [url] = await once(createInterface({ input: child.stdout }), 'line');
  // One request, as the daemon gets too, so that both have put their HTTP code to use before they
  // are compared.
  await (await fetch(url)).text();
  return {
    pid: child.pid,
    async stop() {
      child.kill();
      // The exit is awaited, so no server is left when the measurement returns.
      await once(child, 'close');
    },
  };
}

/** In megabytes. */
const residentMemory = ({ pid }: IdleServer): number =>
  Number(execFileSync('ps', ['-o', 'rss=', '-p', String(pid)])) / 1024;
