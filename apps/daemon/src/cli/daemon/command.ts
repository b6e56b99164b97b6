/*
 * Takes the words after `vx daemon` and passes them to the code that starts, queries or stops a
 * daemon. Help is answered first, then the flags are parsed, and only then is the module for the
 * subcommand loaded, so that `status` does not have to load what `start` needs. Starting needs no
 * client; the other subcommands reach the daemon over HTTP at the resolved address.
 */
import { createDaemonClient } from '../daemon-client.ts';
import { cliDaemonBaseUrl } from '../daemon-url.ts';
import { exitWithMessage } from '../exit.ts';
import { answerHelp } from '../family.ts';
import { parseFlags } from '../flags.ts';

export const DAEMON_STRING_FLAGS: ReadonlySet<string> = new Set(['daemon-url', 'port', 'host']);
export const DAEMON_BOOLEAN_FLAGS: ReadonlySet<string> = new Set([
  'help',
  'h',
  'json',
  'headless',
  'serve-web',
  'no-open',
]);

const DAEMON_USAGE = `Usage:
  vx daemon start [--headless] [--serve-web] [--port <n>] [--host <addr>] [--no-open]
                               Run a daemon in this terminal until Ctrl-C.
  vx daemon status             Show where a daemon listens, its version and process.
  vx daemon stop               Ask a daemon to end its runs and stop.
  vx daemon db status          Show the database's file, size and tables.
  vx daemon db verify [--quick]
                               Check the database.
  vx daemon db vacuum          Compact the database.

Options:
  --daemon-url <url>   The daemon's base URL (default VX_DAEMON_URL, else http://127.0.0.1:7456).
  --headless           Don't open the browser; the same as --no-open.
  --serve-web          The same: the web interface is served whenever it is installed.
  --json               Print the daemon's reply as JSON.`;

export async function runDaemon(words: string[]): Promise<void> {
  answerHelp(words, DAEMON_USAGE);
  const [subcommand = '', ...rest] = words;
  // `quick` joins the known flags for `db verify` alone. It is needed here because this parse
  // covers the same words that `runDaemonDb` later parses again with its own list.
  const verifies = subcommand === 'db' && rest[0] === 'verify';
  const flags = parseFlags(rest, {
    string: DAEMON_STRING_FLAGS,
    boolean: verifies ? new Set([...DAEMON_BOOLEAN_FLAGS, 'quick']) : DAEMON_BOOLEAN_FLAGS,
  });
  if (subcommand === 'start') {
    const { runDaemonStart } = await import('../start/daemon-start.ts');
    return runDaemonStart(flags);
  }
  if (subcommand === 'db') {
    const { runDaemonDb } = await import('./database.ts');
    return runDaemonDb(rest, flags);
  }
  // An unknown subcommand gets this far too, but is refused below before any request is sent.
  const { runDaemonStatus, runDaemonStop } = await import('./control.ts');
  const daemon = createDaemonClient(await cliDaemonBaseUrl(flags));
  if (subcommand === 'status') return runDaemonStatus(daemon, flags);
  if (subcommand === 'stop') return runDaemonStop(daemon);
  exitWithMessage(2, `unknown subcommand: vx daemon ${subcommand}`);
}
