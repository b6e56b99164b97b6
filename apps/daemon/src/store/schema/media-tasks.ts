/*
 * Creates the table of media tasks and its two indexes, and does nothing where they exist.
 */
import type { Database } from '../database.ts';

export function migrateMediaTasks(db: Database): void {
  // The CHECK list is fixed when the table is created: a status added here doesn't reach an
  // existing table, which goes on rejecting it on insert and update.
  db.exec(`
    CREATE TABLE IF NOT EXISTS media_tasks (
      id TEXT PRIMARY KEY,
      project_id TEXT NOT NULL,
      status TEXT NOT NULL CHECK (status IN (
        'queued', 'running', 'done', 'failed', 'interrupted'
      )),
      surface TEXT,
      model TEXT,
      progress_json TEXT NOT NULL DEFAULT '[]',
      file_json TEXT,
      error_json TEXT,
      started_at INTEGER NOT NULL,
      ended_at INTEGER,
      created_at INTEGER NOT NULL,
      updated_at INTEGER NOT NULL,
      FOREIGN KEY (project_id) REFERENCES projects(id) ON DELETE CASCADE
    );
    CREATE INDEX IF NOT EXISTS idx_media_tasks_project
      ON media_tasks(project_id, updated_at DESC);
    CREATE INDEX IF NOT EXISTS idx_media_tasks_status ON media_tasks(status, updated_at DESC);
  `);
}
