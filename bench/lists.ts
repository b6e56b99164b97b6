/*
 * Times three long lists over HTTP, in a daemon with all the data and in one with a tenth of it. A
 * cost that grows with the length gives a ratio of up to 10; more means that it grows faster. The
 * data is written straight to the disk and the database before each daemon starts, which spares
 * thousands of requests. Both data folders lie in one temporary folder, which is removed once the
 * daemons have stopped.
 */
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { insertConversation } from '../apps/daemon/src/store/conversations.ts';
import { closeDatabase, openDatabase } from '../apps/daemon/src/store/database.ts';
import { upsertMessage } from '../apps/daemon/src/store/messages.ts';
import { insertProject } from '../apps/daemon/src/store/projects.ts';
import { startTestDaemon, type TestDaemon } from '../apps/daemon/src/testing/daemon.ts';
import { ask, type Finding, sideBySide, timed } from './measure.ts';
import { writePages } from './pages.ts';

const ROUNDS = 15;

const LISTS = [
  { what: 'Files of a project with 10,000', path: '/api/projects/project-0/files' },
  { what: 'Projects, 5,000 of them', path: '/api/projects' },
  {
    what: 'A conversation of 2,000 messages',
    path: '/api/projects/project-0/conversations/conversation-0/messages',
  },
];

/** Whether the long lists take more than their length explains. */
export async function measureLists(): Promise<Finding[]> {
  const folder = await mkdtemp(join(tmpdir(), 'vx-bench-'));
  const daemons = await Promise.all(
    [1, 0.1].map(async (share) => {
      const dataDir = join(folder, String(share));
      await fill(dataDir, share);
      return startTestDaemon({ dataDir });
    }),
  );
  const [full, tenth] = daemons;
  const findings: Finding[] = [];
  // Two shares give two daemons; the check only tells the type checker so.
  if (full && tenth) {
    for (const { what, path } of LISTS) {
      const times = await sideBySide(ROUNDS, reading(full, path), reading(tenth, path));
      findings.push({ what, unit: 'ms', ...times, comparedTo: 'a tenth as many', aim: '≤ 10' });
    }
  }
  await Promise.all(daemons.map((daemon) => daemon.stop()));
  await rm(folder, { recursive: true });
  return findings;
}

/**
 * Gives a function, not a time, so that `sideBySide` can repeat the request in each round. A
 * refusal throws in `ask` and never counts as a quick list.
 */
const reading = (daemon: TestDaemon, path: string) => () => timed(() => ask(daemon, 'GET', path));

/**
 * With a share of 0.1 this makes 1,000 pages, 500 projects with a conversation each, and 200
 * messages.
 */
async function fill(dataDir: string, share: number): Promise<void> {
  await writePages(join(dataDir, 'projects', 'project-0'), 10_000 * share);
  const db = openDatabase(dataDir, { dataDir });
  const times = { createdAt: Date.now(), updatedAt: Date.now() };
  // A single transaction for all rows: a commit for each would take far longer.
  db.transaction(() => {
    for (let index = 0; index < 5000 * share; index += 1) {
      const projectId = `project-${index}`;
      insertProject(db, { id: projectId, name: `Project ${index}`, ...times });
      insertConversation(db, { id: `conversation-${index}`, projectId, ...times });
    }
    for (let index = 0; index < 2000 * share; index += 1) {
      const role = index % 2 ? 'assistant' : 'user';
      const events = [{ type: 'text_delta', delta: 'A page, as you asked.' }];
      const message = { id: `message-${index}`, role, content: 'A page, please.', events };
      // All messages go to the one conversation whose list is timed, in the project that also has
      // the pages.
      upsertMessage(db, 'conversation-0', message);
    }
  });
  // Closed before the daemon opens the same folder.
  closeDatabase();
}
