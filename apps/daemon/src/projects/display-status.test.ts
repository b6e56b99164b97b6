/*
 * Sends a table of cases through the two steps behind a project's shown status: one status is
 * picked from the stored and the live runs, then adapted for display. The expected text joins run
 * id and value, so a case proves both which run won and how it reads.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import type { ProjectStatus, ProjectStatusValue } from '@vantrel/contracts/projects';
import { composeProjectDisplayStatus, latestProjectStatuses } from './display-status.ts';

test('a project shows its active run, else the run that ended last, else what it asks', () => {
  const run = (id: string, status: ProjectStatusValue, updatedAt: number) => ({
    id,
    projectId: 'p',
    status,
    updatedAt,
  });
  const stored = { value: 'succeeded', updatedAt: 50, runId: 'old' } as const;
  // The columns are stored status, live runs, projects that await input, and result. A run that
  // ended at 50 doesn't displace the stored 50, but one at 51 does; a queued run at 10 beats one
  // that ended at 99.
  const cases: [ProjectStatus | undefined, ReturnType<typeof run>[], string[], string][] = [
    [undefined, [], ['p'], 'none not_started'],
    [stored, [], [], 'old succeeded'],
    [stored, [], ['p'], 'old awaiting_input'],
    [stored, [run('same-time', 'failed', 50)], [], 'old succeeded'],
    [stored, [run('newer', 'failed', 51)], ['p'], 'newer failed'],
    [stored, [run('ended', 'failed', 99), run('waits', 'queued', 10)], ['p'], 'waits running'],
    [undefined, [run('first', 'running', 10), run('second', 'running', 10)], [], 'first running'],
  ];
  const isTerminal = (status: string) => status === 'succeeded' || status === 'failed';
  for (const [known, runs, awaiting, expected] of cases) {
    const statuses = latestProjectStatuses(new Map(known && [['p', known]]), runs, isTerminal);
    const latest = statuses.get('p') ?? { value: 'not_started' };
    const shown = composeProjectDisplayStatus(latest, new Set(awaiting), 'p');
    assert.equal(`${shown.runId ?? 'none'} ${shown.value}`, expected);
  }
});
