import { mimeFor } from '../projects/files/mime.ts';
import type { DaemonPaths } from '../startup/folders.ts';
import { listAllDesignSystems } from './design-systems/design-systems.ts';
import { listSkills } from './skills/list-skills.ts';

/** The library's group of the route context. Each listing reads the folders anew. */
export const libraryResources = (paths: DaemonPaths) => ({
  listAllSkills: () => listSkills(paths.SKILL_ROOTS),
  listAllDesignTemplates: () => listSkills(paths.DESIGN_TEMPLATE_ROOTS),
  listAllSkillLikeEntries: () => listSkills(paths.ALL_SKILL_LIKE_ROOTS),
  listAllDesignSystems: () =>
    listAllDesignSystems(paths.DESIGN_SYSTEMS_DIR, paths.USER_DESIGN_SYSTEMS_DIR),
  mimeFor,
});
