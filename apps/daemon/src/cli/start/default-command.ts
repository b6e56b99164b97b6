/*
 * Reads its own few options, starts the daemon in this process, then prints its address and a
 * first command to try. Words are read from left to right, so a repeated option's last value
 * counts, and unknown words are passed over.
 */
import { DEFAULT_PORT } from '../../startup/daemon.ts';
import { DEFAULT_DAEMON_URL } from '../daemon-url.ts';
import { CommandEnd } from '../exit.ts';
import { openBrowser } from './browser.ts';
import { checkPort, startDaemonHere } from './serve.ts';

/** `vx` without a command word: the daemon, and its user interface in the browser. */
export async function runDefaultCommand(words: readonly string[]): Promise<void> {
  let port: string | number | undefined = Number(process.env['VX_PORT']) || DEFAULT_PORT;
  let host = process.env['VX_BIND_HOST'] || '127.0.0.1';
  let opens = true;
  for (let index = 0; index < words.length; index += 1) {
    const word = words[index];
    // As the last word, `--port` leaves `undefined`, which `checkPort` refuses; `--host` without a
    // value keeps the host it had.
    if (word === '-p' || word === '--port') port = words[++index];
    else if (word === '--host') host = words[++index] ?? host;
    else if (word === '--no-open') opens = false;
    else if (word === '-h' || word === '--help') {
      const { ROOT_HELP } = await import('./root-help.ts');
      console.log(ROOT_HELP);
      throw new CommandEnd(0);
    }
  }
  const url = await startDaemonHere(checkPort(port), host);
  console.log(`[vx] listening on ${url}`);
  console.log(`[vx] next, in another terminal: ${firstCommand(url)}`);
  if (opens) openBrowser(url);
}

const firstCommand = (url: string): string => {
  // The URLs are compared as text; a daemon on another port gets `--daemon-url` added to the
  // command.
  const address = url === DEFAULT_DAEMON_URL ? '' : ` --daemon-url ${url}`;
  return `npx vx project create --name "My first design"${address}`;
};
