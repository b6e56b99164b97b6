import type { Database } from '../database.ts';
import { migrateCore } from './core.ts';
import { migrateCritique } from './critique.ts';
import { migrateMediaTasks } from './media-tasks.ts';
import { migratePlugins } from './plugins.ts';

/** Brings a file of any age to the current schema; every step may be repeated. */
export function migrate(db: Database): void {
  migrateCore(db);
  migrateCritique(db);
  migrateMediaTasks(db);
  migratePlugins(db);
}
