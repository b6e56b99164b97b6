/*
 * Measures how an agent's events get through the daemon, beside a line reader on the output of the
 * same agent program. A burst without pauses gives the rate, a slow talk the delay between write
 * and read. Each speech has a daemon of its own, since the agent's settings are fixed in the
 * environment that the daemon starts with.
 */
import {
  followTurn,
  type Piece,
  readAgentLines,
  type Speech,
  withAgentDaemon,
} from './agent-daemon.ts';
import { type Finding, median, sideBySide } from './measure.ts';

const ROUNDS = 5;
const BURST: Speech = { events: 100_000 };
const TALK: Speech = { events: 1000, pauseMs: 5 };

/** How fast an agent's events reach those who follow it. */
export async function measureEvents(): Promise<Finding[]> {
  return [...(await measureBurst()), ...(await measureDelay())];
}

function measureBurst(): Promise<Finding[]> {
  return withAgentDaemon(BURST, async (daemon) => {
    const findings: Finding[] = [];
    for (const clients of [1, 3]) {
      // The slowest client counts: of three rates the lowest is taken.
      const throughTheDaemon = async () =>
        Math.min(...(await followTurn(daemon, { clients })).map(eventsPerSecond));
      const throughAPipe = async () => eventsPerSecond(await readAgentLines(BURST));
      findings.push({
        what: `Events of an agent in a hurry, to ${clients === 1 ? 'one client' : `each of ${clients} clients`}`,
        unit: 'events/s',
        ...(await sideBySide(ROUNDS, throughTheDaemon, throughAPipe)),
        comparedTo: 'a line reader on the agent’s output',
        ...(clients === 1 && { aim: '≥ 0.8' }),
      });
    }
    return findings;
  });
}

/**
 * Fit for `BURST` only: any other number of pieces throws, as lost events would make the rate
 * meaningless. 100,000 pieces, the last read 500 ms after the second was written, make 200,000
 * events/s.
 */
function eventsPerSecond(pieces: Piece[]): number {
  const [first] = pieces;
  const last = pieces.at(-1);
  if (!first || !last || pieces.length !== BURST.events) {
    throw new Error(`${pieces.length} of ${BURST.events} events arrived`);
  }
  // The very first names the start of the process, not when it was written.
  return (pieces.length / (last.read - (pieces[1]?.written ?? first.read))) * 1000;
}

function measureDelay(): Promise<Finding[]> {
  return withAgentDaemon(TALK, async (daemon) => {
    // Both agents talk at the same time, so both ways meet the same load on the machine.
    const [[followed = []], piped] = await Promise.all([followTurn(daemon), readAgentLines(TALK)]);
    // Leaves out the first piece, whose time is the start of the process: its delay would include
    // all of the agent's loading.
    const delays = (pieces: Piece[]) => pieces.slice(1).map(({ written, read }) => read - written);
    const comparedTo = 'a line reader on the agent’s output';
    return [
      {
        what: 'From the agent’s write to the client’s read, median',
        unit: 'ms',
        measured: median(delays(followed)),
        comparedTo,
        reference: median(delays(piped)),
      },
      {
        what: 'The same, worst of a thousand',
        unit: 'ms',
        measured: Math.max(...delays(followed)),
        comparedTo,
        reference: Math.max(...delays(piped)),
      },
    ];
  });
}
