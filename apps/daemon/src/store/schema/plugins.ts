/*
 * Creates the tables for plugins, marketplaces, applied snapshots, loop iterations and generated
 * surfaces, then appends the columns that older tables lack. It also links projects and
 * conversations to a snapshot by adding a column to each, so the core tables must exist before it
 * is called. Every step checks for what is already there, which lets the whole sequence run again
 * on a current file without effect.
 */
import type { Database } from '../database.ts';
import { addMissingColumns } from './columns.ts';

export function migratePlugins(db: Database): void {
  // On a fresh file this text already holds the columns of the next three upgrades, so those calls
  // find nothing to do. On an older file it skips the existing tables, and the upgrades do the
  // work. A column added to this text alone would never reach an existing table.
  db.exec(PLUGIN_TABLES);
  // Both columns are NOT NULL, which SQLite appends only with a non-null default. A marketplace
  // stored before they existed reads as spec_version '1.0.0' and version '0.0.0'.
  addMissingColumns(db, 'plugin_marketplaces', {
    spec_version: "TEXT NOT NULL DEFAULT '1.0.0'",
    version: "TEXT NOT NULL DEFAULT '0.0.0'",
  });
  // This index stands apart from the other plugin indexes because an older plugin_marketplaces may
  // lack the version column until the call above. Within PLUGIN_TABLES it would fail on such a
  // file and stop the migration.
  db.exec('CREATE INDEX IF NOT EXISTS idx_marketplaces_version ON plugin_marketplaces(version)');
  // These columns have no default, so a plugin installed before they existed holds null in each of
  // them, and readers must expect that.
  addMissingColumns(db, 'installed_plugins', {
    source_marketplace_entry_name: 'TEXT',
    source_marketplace_entry_version: 'TEXT',
    marketplace_trust: 'TEXT',
    resolved_source: 'TEXT',
    resolved_ref: 'TEXT',
    manifest_digest: 'TEXT',
    archive_integrity: 'TEXT',
  });
  // Only plugin_spec_version gets a value in older snapshots, '1.0.0'; the other columns are null
  // there.
  addMissingColumns(db, 'applied_plugin_snapshots', {
    plugin_spec_version: "TEXT NOT NULL DEFAULT '1.0.0'",
    source_marketplace_entry_name: 'TEXT',
    source_marketplace_entry_version: 'TEXT',
    marketplace_trust: 'TEXT',
    resolved_source: 'TEXT',
    resolved_ref: 'TEXT',
    archive_integrity: 'TEXT',
  });
  // These two columns are absent from the core CREATE TABLE text, so a fresh file gets them here
  // as well. If the table didn't exist, its column list would come back empty and the ALTER TABLE
  // would throw. The id has no foreign key: deleting a snapshot leaves it in place, so a lookup by
  // it may find nothing.
  addMissingColumns(db, 'projects', { applied_plugin_snapshot_id: 'TEXT' });
  addMissingColumns(db, 'conversations', { applied_plugin_snapshot_id: 'TEXT' });
}

// Runs live only in memory, so a `run_id` is free text without a foreign key.
const PLUGIN_TABLES = `
  CREATE TABLE IF NOT EXISTS installed_plugins (
    id TEXT PRIMARY KEY,
    title TEXT NOT NULL,
    version TEXT NOT NULL,
    source_kind TEXT NOT NULL,
    source TEXT NOT NULL,
    pinned_ref TEXT,
    source_digest TEXT,
    source_marketplace_id TEXT,
    source_marketplace_entry_name TEXT,
    source_marketplace_entry_version TEXT,
    marketplace_trust TEXT,
    resolved_source TEXT,
    resolved_ref TEXT,
    manifest_digest TEXT,
    archive_integrity TEXT,
    trust TEXT NOT NULL,
    capabilities_granted TEXT NOT NULL,
    manifest_json TEXT NOT NULL,
    fs_path TEXT NOT NULL,
    installed_at INTEGER NOT NULL,
    updated_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_installed_plugins_source_kind ON installed_plugins(source_kind);

  CREATE TABLE IF NOT EXISTS plugin_marketplaces (
    id TEXT PRIMARY KEY,
    url TEXT NOT NULL,
    spec_version TEXT NOT NULL DEFAULT '1.0.0',
    version TEXT NOT NULL DEFAULT '0.0.0',
    trust TEXT NOT NULL,
    manifest_json TEXT NOT NULL,
    added_at INTEGER NOT NULL,
    refreshed_at INTEGER NOT NULL
  );

  CREATE TABLE IF NOT EXISTS applied_plugin_snapshots (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL,
    conversation_id TEXT,
    run_id TEXT,
    plugin_id TEXT NOT NULL,
    plugin_spec_version TEXT NOT NULL DEFAULT '1.0.0',
    plugin_version TEXT NOT NULL,
    manifest_source_digest TEXT NOT NULL,
    source_marketplace_id TEXT,
    source_marketplace_entry_name TEXT,
    source_marketplace_entry_version TEXT,
    marketplace_trust TEXT,
    resolved_source TEXT,
    resolved_ref TEXT,
    archive_integrity TEXT,
    pinned_ref TEXT,
    task_kind TEXT NOT NULL,
    inputs_json TEXT NOT NULL,
    resolved_context_json TEXT NOT NULL,
    pipeline_json TEXT,
    genui_surfaces_json TEXT NOT NULL DEFAULT '[]',
    capabilities_granted TEXT NOT NULL,
    capabilities_required TEXT NOT NULL DEFAULT '[]',
    assets_staged_json TEXT NOT NULL,
    connectors_required_json TEXT NOT NULL DEFAULT '[]',
    connectors_resolved_json TEXT NOT NULL DEFAULT '[]',
    mcp_servers_json TEXT NOT NULL DEFAULT '[]',
    plugin_title TEXT,
    plugin_description TEXT,
    query_text TEXT,
    status TEXT NOT NULL DEFAULT 'fresh',
    applied_at INTEGER NOT NULL,
    expires_at INTEGER,
    FOREIGN KEY (project_id) REFERENCES projects(id) ON DELETE CASCADE,
    FOREIGN KEY (conversation_id) REFERENCES conversations(id) ON DELETE SET NULL
  );
  CREATE INDEX IF NOT EXISTS idx_snapshots_project ON applied_plugin_snapshots(project_id);
  CREATE INDEX IF NOT EXISTS idx_snapshots_run ON applied_plugin_snapshots(run_id);
  CREATE INDEX IF NOT EXISTS idx_snapshots_plugin
    ON applied_plugin_snapshots(plugin_id, plugin_version);

  CREATE TABLE IF NOT EXISTS run_devloop_iterations (
    id TEXT PRIMARY KEY,
    run_id TEXT NOT NULL,
    stage_id TEXT NOT NULL,
    iteration INTEGER NOT NULL,
    artifact_diff_summary TEXT,
    critique_summary TEXT,
    tokens_used INTEGER,
    ended_at INTEGER NOT NULL
  );
  CREATE INDEX IF NOT EXISTS idx_devloop_run ON run_devloop_iterations(run_id);
  CREATE INDEX IF NOT EXISTS idx_devloop_run_stage ON run_devloop_iterations(run_id, stage_id);

  CREATE TABLE IF NOT EXISTS genui_surfaces (
    id TEXT PRIMARY KEY,
    project_id TEXT NOT NULL,
    conversation_id TEXT,
    run_id TEXT,
    plugin_snapshot_id TEXT,
    surface_id TEXT NOT NULL,
    kind TEXT NOT NULL,
    persist TEXT NOT NULL,
    schema_digest TEXT,
    value_json TEXT,
    status TEXT NOT NULL,
    responded_by TEXT,
    requested_at INTEGER NOT NULL,
    responded_at INTEGER,
    expires_at INTEGER,
    FOREIGN KEY (project_id) REFERENCES projects(id) ON DELETE CASCADE,
    FOREIGN KEY (plugin_snapshot_id) REFERENCES applied_plugin_snapshots(id) ON DELETE SET NULL
  );
  CREATE INDEX IF NOT EXISTS idx_genui_proj_surface ON genui_surfaces(project_id, surface_id);
  CREATE INDEX IF NOT EXISTS idx_genui_conv_surface ON genui_surfaces(conversation_id, surface_id);
  CREATE INDEX IF NOT EXISTS idx_genui_run ON genui_surfaces(run_id);
`;
