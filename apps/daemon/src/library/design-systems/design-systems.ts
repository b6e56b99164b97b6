import { readFile, stat } from 'node:fs/promises';
import { join } from 'node:path';
import { errorCode } from '@vantrel/platform/failure-text';
import { isMissing } from '@vantrel/platform/files';
import { folderEntries } from '../folders/folder-entries.ts';
import {
  type DesignSurface,
  designTitle,
  extractCategory,
  extractSurface,
  summarize,
  withShortRuns,
} from './design-md.ts';
import { extractSwatches } from './swatches.ts';

export interface DesignSystemSummary {
  /** The folder's name. */
  id: string;
  title: string;
  category: string;
  summary: string;
  /** Background, support, foreground and accent, or nothing. */
  swatches: string[];
  surface: DesignSurface;
  /** The whole `DESIGN.md`. */
  body: string;
}

export interface ListedDesignSystem extends DesignSystemSummary {
  source: 'built-in' | 'installed';
}

/** An empty file is present with empty text. */
export interface DesignSystemAssets {
  tokensCss?: string;
  fixtureHtml?: string;
}

/** The design systems of one root. Folders that can't be read are left out; it never fails. */
export async function listDesignSystems(root: string): Promise<DesignSystemSummary[]> {
  const systems: DesignSystemSummary[] = [];
  for (const entry of await folderEntries(root).catch(() => [])) {
    if (!entry.isDirectory() && !entry.isSymbolicLink()) continue;
    const body = await readDesignFile(join(root, entry.name)).catch(() => undefined);
    if (body !== undefined) systems.push(summaryOf(entry.name, body));
  }
  return systems;
}

async function readDesignFile(folder: string): Promise<string | undefined> {
  const file = join(folder, 'DESIGN.md');
  return (await stat(file)).isFile() ? await readFile(file, 'utf8') : undefined;
}

function summaryOf(id: string, body: string): DesignSystemSummary {
  const text = withShortRuns(body);
  return {
    id,
    title: designTitle(text, id),
    category: extractCategory(text),
    summary: summarize(text),
    swatches: extractSwatches(text),
    surface: extractSurface(text),
    body,
  };
}

/** Both roots' design systems; a built-in one hides an installed one of the same id. */
export async function listAllDesignSystems(
  builtInRoot: string,
  userRoot: string,
): Promise<ListedDesignSystem[]> {
  const builtIn = await listDesignSystems(builtInRoot);
  const builtInIds = new Set(builtIn.map(({ id }) => id));
  const installed = (await listDesignSystems(userRoot)).filter(({ id }) => !builtInIds.has(id));
  return [
    ...builtIn.map((system) => ({ ...system, source: 'built-in' as const })),
    ...installed.map((system) => ({ ...system, source: 'installed' as const })),
  ];
}

/** The text of a design system's `DESIGN.md`; null when it can't be read. */
export async function readDesignSystem(root: string, id: string): Promise<string | null> {
  if (!isFolderName(id)) return null;
  return readFile(join(root, id, 'DESIGN.md'), 'utf8').catch(() => null);
}

/** Ids come from requests and project records: only a plain folder name is joined into a path. */
function isFolderName(id: string): boolean {
  return id !== '' && id !== '.' && id !== '..' && !/[/\\\0]/.test(id);
}

export async function readDesignSystemAssets(
  root: string,
  id: string,
): Promise<DesignSystemAssets> {
  if (!isFolderName(id)) return {};
  const [tokensCss, fixtureHtml] = await Promise.all([
    readIfPresent(join(root, id, 'tokens.css')),
    readIfPresent(join(root, id, 'components.html')),
  ]);
  return { tokensCss, fixtureHtml };
}

async function readIfPresent(path: string): Promise<string | undefined> {
  try {
    return await readFile(path, 'utf8');
  } catch (error) {
    if (isMissing(error) || errorCode(error) === 'ENOTDIR') return undefined;
    throw error;
  }
}

/** What a built-in design system lacks comes from an installed one of the same id. */
export async function resolveDesignSystemAssets(
  id: string,
  builtInRoot: string,
  userRoot: string,
  env: NodeJS.ProcessEnv = process.env,
): Promise<DesignSystemAssets> {
  if (!isDesignTokenChannelEnabled(env)) return {};
  const builtIn = await readDesignSystemAssets(builtInRoot, id);
  if (builtIn.tokensCss !== undefined && builtIn.fixtureHtml !== undefined) return builtIn;
  const installed = await readDesignSystemAssets(userRoot, id);
  return {
    tokensCss: builtIn.tokensCss ?? installed.tokensCss,
    fixtureHtml: builtIn.fixtureHtml ?? installed.fixtureHtml,
  };
}

export function isDesignTokenChannelEnabled(env: NodeJS.ProcessEnv): boolean {
  return env['VX_DESIGN_TOKEN_CHANNEL'] !== '0';
}
