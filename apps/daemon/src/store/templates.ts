/*
 * Stores project templates, with their files as one JSON text column, and reads them back. Queries
 * that return a template select the same aliased columns, so each row has the shape of TemplateRow
 * and passes through one normalizing step. Lookups and updates that match no row give null.
 */
import type { ProjectTemplate, ProjectTemplateFile } from '@vantrel/contracts/projects';
import { withoutUndefined } from '@vantrel/platform/records';
import { type Database, parseJsonOrUndef } from './database.ts';

export type NewTemplate = {
  id: string;
  name: string;
  description?: string | null;
  sourceProjectId?: string | null;
  files?: ProjectTemplateFile[];
  createdAt: number;
};

type TemplateRow = {
  id: string;
  name: string;
  description: string | null;
  sourceProjectId: string | null;
  filesJson: string;
  createdAt: number;
};

/**
 * The aliases must match the fields of TemplateRow, as the type argument of a query checks nothing
 * at run time. The list also serves the RETURNING clauses, which spares a second read after a
 * write.
 */
const TEMPLATE_COLS = `
  id, name, description, source_project_id AS sourceProjectId, files_json AS filesJson,
  created_at AS createdAt`;

/** Every template, the newest first. */
export function listTemplates(db: Database): ProjectTemplate[] {
  return db
    .all<TemplateRow>(`SELECT ${TEMPLATE_COLS} FROM templates ORDER BY created_at DESC`)
    .map(normalizeTemplate);
}

export function getTemplate(db: Database, id: string): ProjectTemplate | null {
  const row = db.get<TemplateRow>(`SELECT ${TEMPLATE_COLS} FROM templates WHERE id = ?`, id);
  return row ? normalizeTemplate(row) : null;
}

export function findTemplateByNameAndProject(
  db: Database,
  name: string,
  sourceProjectId: string,
): ProjectTemplate | null {
  // A template stored without a source project is never found here, because in SQL a comparison
  // with null doesn't hold.
  const row = db.get<TemplateRow>(
    `SELECT ${TEMPLATE_COLS} FROM templates WHERE name = ? AND source_project_id = ?`,
    name,
    sourceProjectId,
  );
  return row ? normalizeTemplate(row) : null;
}

export function insertTemplate(db: Database, template: NewTemplate): ProjectTemplate {
  // Omitted optional fields are stored as null, and omitted files as an empty list, since
  // files_json is NOT NULL. An id already in use violates the primary key.
  const row = db.one<TemplateRow>(
    `INSERT INTO templates (id, name, description, source_project_id, files_json, created_at)
     VALUES (:id, :name, :description, :sourceProjectId, :filesJson, :createdAt)
     RETURNING ${TEMPLATE_COLS}`,
    {
      id: template.id,
      name: template.name,
      description: template.description ?? null,
      sourceProjectId: template.sourceProjectId ?? null,
      filesJson: JSON.stringify(template.files ?? []),
      createdAt: template.createdAt,
    },
  );
  return normalizeTemplate(row);
}

/** Replaces description and files; name, source project and creation time stay. */
export function updateTemplate(
  db: Database,
  id: string,
  change: { description?: string | null; files: ProjectTemplateFile[] },
): ProjectTemplate | null {
  // An omitted description clears the stored one instead of keeping it.
  const row = db.get<TemplateRow>(
    `UPDATE templates SET description = ?, files_json = ? WHERE id = ? RETURNING ${TEMPLATE_COLS}`,
    change.description ?? null,
    JSON.stringify(change.files),
    id,
  );
  return row ? normalizeTemplate(row) : null;
}

export function deleteTemplate(db: Database, id: string): void {
  db.run('DELETE FROM templates WHERE id = ?', id);
}

/**
 * Turns the nulls of the database into undefined and swaps filesJson for the parsed files. Stored
 * JSON that holds something other than an array yields an empty list, so callers can iterate over
 * files without a check.
 */
function normalizeTemplate({ filesJson, ...row }: TemplateRow): ProjectTemplate {
  const files = parseJsonOrUndef(filesJson);
  return withoutUndefined({
    ...row,
    description: row.description ?? undefined,
    sourceProjectId: row.sourceProjectId ?? undefined,
    files: Array.isArray(files) ? files : [],
  });
}
