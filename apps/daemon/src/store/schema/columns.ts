import type { Database } from '../database.ts';

/** Appends the columns that a table written by an earlier release lacks, in the given order. */
export function addMissingColumns(
  db: Database,
  table: string,
  columns: Record<string, string>,
): void {
  const present = new Set(
    db.all<{ name: string }>(`PRAGMA table_info(${table})`).map((column) => column.name),
  );
  for (const [name, declaration] of Object.entries(columns)) {
    if (!present.has(name)) db.exec(`ALTER TABLE ${table} ADD COLUMN ${name} ${declaration}`);
  }
}
