import type { ProjectStatus, ProjectStatusValue } from '@vantrel/contracts/projects';
import type { Database } from './database.ts';

/** Per project, the status of the run message that ended (else started, else was made) last. */
export function listLatestProjectRunStatuses(db: Database): Map<string, ProjectStatus> {
  // Beside a lone max(), SQLite takes the other columns from the row that holds the maximum.
  const rows = db.all<{
    projectId: string;
    runId: string | null;
    runStatus: string;
    updatedAt: number;
  }>(
    `SELECT c.project_id AS projectId, m.run_id AS runId, m.run_status AS runStatus,
            MAX(COALESCE(m.ended_at, m.started_at, m.created_at)) AS updatedAt
     FROM messages m JOIN conversations c ON c.id = m.conversation_id
     WHERE m.run_status IS NOT NULL
     GROUP BY c.project_id`,
  );
  return new Map(
    rows.map(({ projectId, runId, runStatus, updatedAt }) => [
      projectId,
      { value: normalizeProjectRunStatus(runStatus), updatedAt, ...(runId ? { runId } : {}) },
    ]),
  );
}

/**
 * The projects whose newest question form has no later user message in its own conversation. An
 * older unanswered form no longer counts.
 */
export function listProjectsAwaitingInput(db: Database): Set<string> {
  const rows = db.all<{ projectId: string }>(
    `WITH forms AS (
       SELECT c.project_id AS projectId, m.conversation_id, m.created_at, m.position,
              ROW_NUMBER() OVER (
                PARTITION BY c.project_id ORDER BY m.created_at DESC, m.position DESC
              ) AS recency
       FROM messages m JOIN conversations c ON c.id = m.conversation_id
       WHERE m.role = 'assistant' AND m.content LIKE '%<question-form%'
     )
     SELECT projectId FROM forms
     WHERE recency = 1 AND NOT EXISTS (
       SELECT 1 FROM messages answer
       WHERE answer.conversation_id = forms.conversation_id AND answer.role = 'user'
         AND (answer.created_at, answer.position) > (forms.created_at, forms.position)
     )`,
  );
  return new Set(rows.map((row) => row.projectId));
}

export function normalizeProjectRunStatus(status: string): ProjectStatusValue {
  switch (status) {
    case 'starting':
      return 'running';
    case 'cancelled':
      return 'canceled';
    case 'queued':
    case 'running':
    case 'succeeded':
    case 'failed':
    case 'canceled':
      return status;
    default:
      return 'not_started';
  }
}
