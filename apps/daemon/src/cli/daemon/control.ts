/*
 * Asks a running daemon for its state or its shutdown. Both requests go through one helper, which
 * reports a failed connection as a structured error with the same code that an unrecognised HTTP
 * failure falls back to.
 */
import { ask, type DaemonClient, DaemonUnreachable, readReply } from '../daemon-client.ts';
import { exitWithStructuredError } from '../exit.ts';
import { type Flags, isSet } from '../flags.ts';
import { printJson } from '../formats.ts';
import type { HttpAnswer } from '../http-request.ts';

export async function runDaemonStatus(daemon: DaemonClient, flags: Flags): Promise<void> {
  const reply = await readReply(await askOrReport(daemon, 'GET', '/api/daemon/status'));
  if (isSet(flags, 'json')) return printJson(reply);
  const { bindHost, port, version, pid, installedPlugins } = reply;
  console.log(`[daemon] ${bindHost}:${port} v${version} pid=${pid} plugins=${installedPlugins}`);
}

export async function runDaemonStop(daemon: DaemonClient): Promise<void> {
  await askOrReport(daemon, 'POST', '/api/daemon/shutdown');
  // Only the reply has been awaited; the daemon's process may still be running.
  console.log('[daemon] shutdown scheduled');
}

/** Here a daemon that doesn't answer is an expected finding, told in a form that scripts can read. */
async function askOrReport(
  daemon: DaemonClient,
  method: string,
  path: string,
): Promise<HttpAnswer> {
  try {
    return await ask(daemon, 'daemon-not-running', method, path);
  } catch (error) {
    // Only a failed connection is translated here, since `ask` has already dealt with HTTP
    // failures.
    if (!(error instanceof DaemonUnreachable)) throw error;
    return exitWithStructuredError({ code: 'daemon-not-running', message: error.message });
  }
}
