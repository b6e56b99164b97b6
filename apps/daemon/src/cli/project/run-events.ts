import { type DaemonClient, route } from '../daemon-client.ts';
import { readEventFrames } from '../event-frames.ts';
import { exitWithMessage, writeOut } from '../exit.ts';
import { isBrokenConnection } from '../http-request.ts';

/** Prints a run's events from its first one, a JSON line each, and returns when the run ends. */
export async function streamRunEvents(daemon: DaemonClient, runId: string): Promise<void> {
  const path = route`/api/runs/${runId}/events`;
  const response = await daemon.request('GET', path, undefined, 'text/event-stream');
  if (!response.ok) {
    exitWithMessage(1, `run watch failed: ${response.status}`);
  }
  try {
    for await (const { event, data } of readEventFrames(response.body)) {
      await writeOut(`${JSON.stringify({ event, data })}\n`);
      if (event === 'end') return;
    }
  } catch (error) {
    // Lost output has its own message.
    if (!isBrokenConnection(error)) throw error;
  }
  exitWithMessage(1, 'run watch failed: stream ended before the run did');
}
