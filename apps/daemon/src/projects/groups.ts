/*
 * Merges the store's groups with folder and display-status functions; those listed after a spread
 * replace store members of the same name.
 */
import * as store from '../store/groups.ts';
import { composeProjectDisplayStatus, normalizeProjectDisplayStatus } from './display-status.ts';
import { removeProjectDir } from './files/paths.ts';
import { validateLinkedDirs } from './linked-dirs.ts';

// The projects' groups of the route context.

export const projectStore = { ...store.projectStore, removeProjectDir, validateLinkedDirs };

export const status = {
  ...store.status,
  normalizeProjectDisplayStatus,
  composeProjectDisplayStatus,
};
