import type { ProjectStatus, ProjectStatusValue } from '@vantrel/contracts/projects';

/** What a run tells about its project. */
export interface RunState {
  id: string;
  projectId: string | null;
  status: ProjectStatusValue;
  updatedAt: number;
}

/**
 * Per project, the status of its active run, else of the run that ended last. `stored` holds what
 * the messages tell of runs that the daemon may no longer remember.
 */
export function latestProjectStatuses(
  stored: ReadonlyMap<string, ProjectStatus>,
  runs: readonly RunState[],
  isTerminal: (status: string) => boolean,
): Map<string, ProjectStatus> {
  const ended = new Map(stored);
  const active = new Map<string, ProjectStatus>();
  for (const run of runs) {
    if (!run.projectId) continue;
    const statuses = isTerminal(run.status) ? ended : active;
    const known = statuses.get(run.projectId);
    if (!known || run.updatedAt > (known.updatedAt ?? 0)) {
      statuses.set(run.projectId, projectStatusFromRun(run));
    }
  }
  return new Map([...ended, ...active]);
}

export function projectStatusFromRun(run: RunState): ProjectStatus {
  return {
    value: normalizeProjectDisplayStatus(run.status),
    updatedAt: run.updatedAt,
    runId: run.id,
  };
}

/** A run that waits for its start is running to its user. */
export function normalizeProjectDisplayStatus(
  status: ProjectStatusValue | 'starting',
): ProjectStatusValue {
  return status === 'starting' || status === 'queued' ? 'running' : status;
}

export function composeProjectDisplayStatus(
  status: ProjectStatus,
  awaitingInput: ReadonlySet<string>,
  projectId: string,
): ProjectStatus {
  const asks = status.value === 'succeeded' && awaitingInput.has(projectId);
  return {
    ...status,
    value: asks ? 'awaiting_input' : normalizeProjectDisplayStatus(status.value),
  };
}
