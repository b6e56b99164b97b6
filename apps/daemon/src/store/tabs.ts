/*
 * Stores a project's tabs as rows numbered by position and reads them back as a list of names plus
 * the active one. Writing replaces the whole set and returns what a fresh read gives.
 */
import type { ProjectTabs } from '@vantrel/contracts/projects';
import type { Database } from './database.ts';

export function listTabs(db: Database, projectId: string): ProjectTabs {
  const rows = db.all<{ name: string; isActive: number }>(
    'SELECT name, is_active AS isActive FROM tabs WHERE project_id = ? ORDER BY position',
    projectId,
  );
  return {
    tabs: rows.map((row) => row.name),
    active: rows.find((row) => row.isActive)?.name ?? null,
  };
}

/** Replaces the project's tabs; a name given twice throws and leaves the earlier tabs. */
export function setTabs(
  db: Database,
  projectId: string,
  names: string[],
  activeName: string | null,
): ProjectTabs {
  db.transaction(() => {
    // The old rows must go first, since a kept name would otherwise collide with the primary key
    // of project and name.
    db.run('DELETE FROM tabs WHERE project_id = ?', projectId);
    // Names a and b with b active become positions 0 and 1, with is_active 0 and 1. An activeName
    // outside the list marks no row, so active reads as null.
    for (const [position, name] of names.entries()) {
      db.run(
        'INSERT INTO tabs (project_id, name, position, is_active) VALUES (?, ?, ?, ?)',
        projectId,
        name,
        position,
        name === activeName ? 1 : 0,
      );
    }
  });
  return listTabs(db, projectId);
}
