/*
 * Measures how much later an agent's process starts when a run is asked of the daemon than when
 * the agent is started directly. Both ways use the same one-word speech and subtract the moment of
 * asking from the agent's reported start, so the answer itself isn't part of the result. The
 * project is filled once, before the rounds, to give the daemon a realistic amount to gather.
 */
import { join } from 'node:path';
import type { TestDaemon } from '../apps/daemon/src/testing/daemon.ts';
import {
  agentStart,
  followTurn,
  now,
  readAgentLines,
  type Speech,
  withAgentDaemon,
} from './agent-daemon.ts';
import { ask, type Finding, sideBySide } from './measure.ts';
import { writePages } from './pages.ts';

const ROUNDS = 15;
const ONE_WORD: Speech = { events: 1 };
const PROJECT = 'bench';

/** What a turn costs before its agent starts: finding the project, gathering the prompt. */
export function measureTurnStart(): Promise<Finding[]> {
  return withAgentDaemon(ONE_WORD, async (daemon) => {
    await fillProject(daemon);
    const throughTheDaemon = async () => {
      const asked = now();
      // Without the default, a turn that brought no pieces would pass undefined to `agentStart`.
      const [pieces = []] = await followTurn(daemon, { projectId: PROJECT });
      return agentStart(pieces) - asked;
    };
    const byItself = async () => {
      const asked = now();
      return agentStart(await readAgentLines(ONE_WORD)) - asked;
    };
    return [
      {
        what: 'From `POST /api/runs` to the agent’s process',
        unit: 'ms',
        ...(await sideBySide(ROUNDS, throughTheDaemon, byItself)),
        comparedTo: 'starting the agent by itself',
      },
    ];
  });
}

/** A skill, a design system, 200 memory entries and 2,000 files. */
async function fillProject(daemon: TestDaemon): Promise<void> {
  const project = {
    id: PROJECT,
    name: 'Bench',
    skillId: 'design-system',
    designSystemId: 'plainfold',
  };
  await ask(daemon, 'POST', '/api/projects', project);
  for (let index = 0; index < 200; index += 1) {
    const name = `Preference ${index}`;
    await ask(daemon, 'POST', '/api/memory', {
      name,
      type: 'user',
      body: `The user likes colour ${index}.`,
    });
  }
  // 20 folders of 100 pages each, which makes the 2,000 files.
  for (let index = 0; index < 20; index += 1) {
    await writePages(join(daemon.dataDir, 'projects', PROJECT, `part-${index}`), 100);
  }
}
