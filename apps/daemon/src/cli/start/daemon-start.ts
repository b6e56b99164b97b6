import { DEFAULT_PORT } from '../../startup/daemon.ts';
import { type Flags, flagText, isSet } from '../flags.ts';
import { openBrowser } from './browser.ts';
import { checkPort, startDaemonHere } from './serve.ts';

/** `vx daemon start`: a daemon in this process, with or without the browser. */
export async function runDaemonStart(flags: Flags): Promise<void> {
  // An empty VX_PORT counts as 0 here, which takes any free port.
  const port = checkPort(flagText(flags, 'port') ?? process.env['VX_PORT'] ?? DEFAULT_PORT);
  const host = flagText(flags, 'host') || process.env['VX_BIND_HOST'] || '127.0.0.1';
  const headless = ['headless', 'no-open', 'serve-web'].some((name) => isSet(flags, name));
  process.env['VX_BIND_HOST'] = host;
  process.env['VX_PORT'] = String(port);
  const url = await startDaemonHere(port, host);
  console.log(`[vx] listening on ${url} (${headless ? 'headless' : 'desktop'})`);
  if (!headless) openBrowser(url);
  // A command that returns ends the process; a signal ends this one.
  await new Promise<never>(() => {});
}
