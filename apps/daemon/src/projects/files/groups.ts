/*
 * Gathers the functions for a project's folder, files and tabs from their modules into one object,
 * so that they can be handed on as a single value. No state is held here.
 */
import { listTabs, setTabs } from '../../store/tabs.ts';
import { parseByteRange } from './byte-range.ts';
import { listFiles } from './listing.ts';
import {
  deleteProjectFile,
  readProjectFile,
  renameProjectFile,
  resolveProjectFilePath,
  writeProjectFile,
} from './operations.ts';
import { ensureProject, resolveProjectDir, sanitizeName } from './paths.ts';
import { searchProjectFiles } from './search.ts';
import { subscribe } from './watchers.ts';

export const projectFiles = {
  ensureProject,
  listFiles,
  searchProjectFiles,
  readProjectFile,
  resolveProjectDir,
  resolveProjectFilePath,
  parseByteRange,
  renameProjectFile,
  deleteProjectFile,
  writeProjectFile,
  sanitizeName,
  listTabs,
  setTabs,
};

/**
 * Stands apart from the object above, under a name that tells what is subscribed to.
 */
export const subscribeFileEvents = subscribe;
