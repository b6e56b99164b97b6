/*
 * Reads and writes the rows of the projects table and turns them into the contract's project type.
 * Inserts and updates share one mapping to columns, and reads share one mapping back, so a new
 * field has to be added to the column list, the SQL and both mappings. An update reads the current
 * project, lays the patch over it and writes all changeable columns again.
 */
import type { Project, ProjectMetadata } from '@vantrel/contracts/projects';
import { isRecord, withoutUndefined } from '@vantrel/platform/records';
import { type Database, parseJsonOrUndef } from './database.ts';

/**
 * For the optional fields, leaving one out and passing null mean the same on insert: the column is
 * null.
 */
export type NewProject = {
  id: string;
  name: string;
  skillId?: string | null;
  designSystemId?: string | null;
  pendingPrompt?: string | null;
  metadata?: ProjectMetadata | null;
  customInstructions?: string | null;
  createdAt: number;
  updatedAt: number;
};

/** Null clears a field; `metadata` replaces the stored object whole. */
export type ProjectPatch = Partial<Omit<NewProject, 'id' | 'createdAt'>>;

/**
 * appliedPluginSnapshotId is only read here; neither the insert nor the update below writes it, so
 * an update leaves it as it is.
 */
type ProjectRow = {
  id: string;
  name: string;
  skillId: string | null;
  designSystemId: string | null;
  pendingPrompt: string | null;
  metadataJson: string | null;
  appliedPluginSnapshotId: string | null;
  customInstructions: string | null;
  createdAt: number;
  updatedAt: number;
};

/**
 * The aliases have to match the keys of ProjectRow, since the query result is taken as that type
 * without a check.
 */
const PROJECT_COLS = `
  id, name, skill_id AS skillId, design_system_id AS designSystemId,
  pending_prompt AS pendingPrompt, metadata_json AS metadataJson,
  applied_plugin_snapshot_id AS appliedPluginSnapshotId,
  custom_instructions AS customInstructions, created_at AS createdAt, updated_at AS updatedAt`;

/** Every project, the most recently changed first. */
export function listProjects(db: Database): Project[] {
  return db
    .all<ProjectRow>(`SELECT ${PROJECT_COLS} FROM projects ORDER BY updated_at DESC`)
    .map(normalizeProject);
}

export function getProject(db: Database, id: string): Project | null {
  const row = db.get<ProjectRow>(`SELECT ${PROJECT_COLS} FROM projects WHERE id = ?`, id);
  return row ? normalizeProject(row) : null;
}

export function insertProject(db: Database, project: NewProject): Project {
  const row = db.one<ProjectRow>(
    `INSERT INTO projects
       (id, name, skill_id, design_system_id, pending_prompt, metadata_json,
        custom_instructions, created_at, updated_at)
     VALUES (:id, :name, :skillId, :designSystemId, :pendingPrompt, :metadataJson,
        :customInstructions, :createdAt, :updatedAt)
     RETURNING ${PROJECT_COLS}`,
    { id: project.id, createdAt: project.createdAt, ...writableColumns(project) },
  );
  return normalizeProject(row);
}

/** An empty patch marks the project as changed just now. Null when there is no such project. */
export function updateProject(db: Database, id: string, patch: ProjectPatch): Project | null {
  const current = getProject(db, id);
  if (!current) return null;
  // The caller may give the time, as when it must match another record; otherwise the change
  // counts as made now.
  const updatedAt = typeof patch.updatedAt === 'number' ? patch.updatedAt : Date.now();
  // Keys that are undefined are dropped before the merge, or { name: undefined } would wipe the
  // name. Null is kept and clears the column. updatedAt comes last so that the value chosen above
  // wins.
  const merged = { ...current, ...withoutUndefined({ ...patch }), updatedAt };
  db.run(
    `UPDATE projects
     SET name = :name, skill_id = :skillId, design_system_id = :designSystemId,
         pending_prompt = :pendingPrompt, metadata_json = :metadataJson,
         custom_instructions = :customInstructions, updated_at = :updatedAt
     WHERE id = :id`,
    { id, ...writableColumns(merged) },
  );
  // Read again so that the result is what the table now holds, in the same shape as any other
  // read.
  return getProject(db, id);
}

/** Removes the row and all rows that hang off it; the project's folder is the caller's. */
export function deleteProject(db: Database, id: string): void {
  // Conversations and their messages go with the project through the database itself, not through
  // code here. Templates made from it and routine runs that name it stay. An unknown id changes
  // nothing and raises no error.
  db.run('DELETE FROM projects WHERE id = ?', id);
}

/**
 * The keys are the named parameters of both statements. id and createdAt are left out: the insert
 * adds them itself, and an update can't change the creation time.
 */
function writableColumns(project: Omit<NewProject, 'id' | 'createdAt'>) {
  return {
    name: project.name,
    skillId: project.skillId ?? null,
    designSystemId: project.designSystemId ?? null,
    pendingPrompt: project.pendingPrompt ?? null,
    metadataJson: project.metadata ? JSON.stringify(project.metadata) : null,
    customInstructions: project.customInstructions ?? null,
    updatedAt: project.updatedAt,
  };
}

/**
 * Null becomes an absent key for four of the fields, while skillId and designSystemId stay as
 * null. Metadata that doesn't parse to a record is left out too.
 */
function normalizeProject({ metadataJson, ...row }: ProjectRow): Project {
  const metadata = parseJsonOrUndef(metadataJson);
  return withoutUndefined({
    ...row,
    pendingPrompt: row.pendingPrompt ?? undefined,
    metadata: isRecord(metadata) ? metadata : undefined,
    appliedPluginSnapshotId: row.appliedPluginSnapshotId ?? undefined,
    customInstructions: row.customInstructions ?? undefined,
  });
}
