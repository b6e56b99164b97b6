/*
 * Creates the table of critique runs and its two indexes where they are absent.
 */
import type { Database } from '../database.ts';

export function migrateCritique(db: Database): void {
  // An existing table keeps its CHECK list, so a status added here is accepted only where the
  // table is created afterwards. With foreign keys enforced, deleting a conversation keeps its
  // runs with a null conversation_id, while deleting the project removes them.
  db.exec(`
    CREATE TABLE IF NOT EXISTS critique_runs (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL,
      conversation_id TEXT,
      artifact_path TEXT,
      status TEXT NOT NULL CHECK (status IN (
        'shipped', 'below_threshold', 'timed_out', 'interrupted',
        'degraded', 'failed', 'legacy', 'running'
      )),
      score REAL,
      rounds_json TEXT NOT NULL DEFAULT '[]',
      transcript_path TEXT,
      protocol_version INTEGER NOT NULL,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      FOREIGN KEY (project_id) REFERENCES projects(id) ON DELETE CASCADE,
      FOREIGN KEY (conversation_id) REFERENCES conversations(id) ON DELETE SET NULL
    );
    CREATE INDEX IF NOT EXISTS idx_critique_runs_project
      ON critique_runs(project_id, updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_critique_runs_status ON critique_runs(status);
  `);
}
