/*
 * Creates the core tables, from projects down to routine runs, or brings those of an older file up
 * to date. The table definitions run first and skip a table that exists, the column lists then
 * append what is absent, and the run index comes last because it names appended columns. A
 * repeated call finds everything in place and changes nothing. Both constants sit below the
 * function that reads them, so it can't be called before this module has finished loading.
 */
import type { Database } from '../database.ts';
import { addMissingColumns } from './columns.ts';

/**
 * The core tables. The schema only grows: a new column goes into the upgrades below, which append
 * it on a fresh file as well as on an old one.
 */
export function migrateCore(db: Database): void {
  // IF NOT EXISTS looks at the table's name alone: an older messages table is left as it is, even
  // if it lacks columns listed in the text. The indexes in that text therefore name only columns
  // that the upgrades don't list, as one over an upgraded column could fail on an old table.
  db.exec(CORE_TABLES);
  // This has to run before the index below. The CREATE TABLE text of messages has neither run_id
  // nor run_status, so even a fresh file gets them only in this loop.
  for (const [table, columns] of Object.entries(CORE_COLUMN_UPGRADES)) {
    addMissingColumns(db, table, columns);
  }
  // Without it, listing the projects reads every message's events, which is most of the file.
  db.exec(`
    CREATE INDEX IF NOT EXISTS idx_messages_run
      ON messages(conversation_id, run_status, ended_at, started_at, created_at, run_id)
      WHERE run_status IS NOT NULL
  `);
}

/**
 * Where the connection enforces foreign keys, deleting a project also deletes its conversations
 * with their messages, its preview comments, tabs and deployments. Templates, routines and routine
 * runs hold a project id without a foreign key, so they stay. A project has at most one deployment
 * per file and provider, and one preview comment per conversation, file and element; a second
 * plain insert fails.
 */
const CORE_TABLES = `
  CREATE TABLE IF NOT EXISTS projects (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    skill_id TEXT,
    design_system_id TEXT,
    pending_prompt TEXT,
    metadata_json TEXT,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS templates (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    description TEXT,
    source_project_id TEXT,
    files_json TEXT NOT NULL,
    created_at INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS conversations (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL,
    title TEXT,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    FOREIGN KEY (project_id) REFERENCES projects(id) ON DELETE CASCADE
  );
  CREATE INDEX IF NOT EXISTS idx_conv_project ON conversations(project_id, updated_at DESC);

  CREATE TABLE IF NOT EXISTS messages (
    id TEXT PRIMARY KEY,
    conversation_id TEXT NOT NULL,
    role TEXT NOT NULL,
    content TEXT NOT NULL,
    agent_id TEXT,
    agent_name TEXT,
    events_json TEXT,
    attachments_json TEXT,
    produced_files_json TEXT,
    feedback_json TEXT,
    started_at INTEGER,
    ended_at INTEGER,
    position INTEGER NOT NULL,
    created_at INTEGER NOT NULL,
    FOREIGN KEY (conversation_id) REFERENCES conversations(id) ON DELETE CASCADE
  );
  CREATE INDEX IF NOT EXISTS idx_messages_conv ON messages(conversation_id, position);

  CREATE TABLE IF NOT EXISTS preview_comments (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    file_path TEXT NOT NULL,
    element_id TEXT NOT NULL,
    selector TEXT NOT NULL,
    label TEXT NOT NULL,
    text TEXT NOT NULL,
    position_json TEXT NOT NULL,
    html_hint TEXT NOT NULL,
    note TEXT NOT NULL,
    status TEXT NOT NULL,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    UNIQUE (project_id, conversation_id, file_path, element_id),
    FOREIGN KEY (project_id) REFERENCES projects(id) ON DELETE CASCADE,
    FOREIGN KEY (conversation_id) REFERENCES conversations(id) ON DELETE CASCADE
  );
  CREATE INDEX IF NOT EXISTS idx_preview_comments_conversation
    ON preview_comments(project_id, conversation_id, updated_at DESC);

  CREATE TABLE IF NOT EXISTS tabs (
    project_id TEXT NOT NULL,
    name TEXT NOT NULL,
    position INTEGER NOT NULL,
    is_active INTEGER NOT NULL DEFAULT 0,
    PRIMARY KEY (project_id, name),
    FOREIGN KEY (project_id) REFERENCES projects(id) ON DELETE CASCADE
  );
  CREATE INDEX IF NOT EXISTS idx_tabs_project ON tabs(project_id, position);

  CREATE TABLE IF NOT EXISTS deployments (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL,
    file_name TEXT NOT NULL,
    provider_id TEXT NOT NULL,
    url TEXT NOT NULL,
    deployment_id TEXT,
    deployment_count INTEGER NOT NULL DEFAULT 1,
    target TEXT NOT NULL DEFAULT 'preview',
    status TEXT NOT NULL DEFAULT 'ready',
    status_message TEXT,
    reachable_at INTEGER,
    provider_metadata_json TEXT,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL,
    UNIQUE (project_id, file_name, provider_id),
    FOREIGN KEY (project_id) REFERENCES projects(id) ON DELETE CASCADE
  );
  CREATE INDEX IF NOT EXISTS idx_deployments_project ON deployments(project_id, updated_at DESC);

  CREATE TABLE IF NOT EXISTS routines (
    id TEXT PRIMARY KEY,
    name TEXT NOT NULL,
    prompt TEXT NOT NULL,
    schedule_kind TEXT NOT NULL,
    schedule_value TEXT NOT NULL,
    schedule_json TEXT,
    project_mode TEXT NOT NULL,
    project_id TEXT,
    skill_id TEXT,
    agent_id TEXT,
    enabled INTEGER NOT NULL DEFAULT 1,
    created_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS routine_runs (
    id TEXT PRIMARY KEY,
    routine_id TEXT NOT NULL,
    trigger TEXT NOT NULL,
    status TEXT NOT NULL,
    project_id TEXT NOT NULL,
    conversation_id TEXT NOT NULL,
    agent_run_id TEXT NOT NULL,
    started_at INTEGER NOT NULL,
    completed_at INTEGER,
    summary TEXT,
    error TEXT,
    FOREIGN KEY (routine_id) REFERENCES routines(id) ON DELETE CASCADE
  );
  CREATE INDEX IF NOT EXISTS idx_routine_runs_routine ON routine_runs(routine_id, started_at DESC);
`;

/**
 * SQLite gives existing rows the default of an appended column, or null without one, and refuses
 * NOT NULL unless a non-null default comes with it. A deployment from before the status column
 * thus reads as 'ready'. On a fresh file eight columns are appended: custom_instructions, four for
 * messages and three for preview_comments. The others are already in the CREATE TABLE text and are
 * skipped.
 */
const CORE_COLUMN_UPGRADES: Record<string, Record<string, string>> = {
  projects: { metadata_json: 'TEXT', custom_instructions: 'TEXT' },
  messages: {
    agent_id: 'TEXT',
    agent_name: 'TEXT',
    run_id: 'TEXT',
    run_status: 'TEXT',
    last_run_event_id: 'TEXT',
    comment_attachments_json: 'TEXT',
    feedback_json: 'TEXT',
  },
  preview_comments: {
    selection_kind: 'TEXT',
    member_count: 'INTEGER',
    pod_members_json: 'TEXT',
  },
  deployments: {
    status: "TEXT NOT NULL DEFAULT 'ready'",
    status_message: 'TEXT',
    reachable_at: 'INTEGER',
    provider_metadata_json: 'TEXT',
  },
  routines: { schedule_json: 'TEXT' },
};
