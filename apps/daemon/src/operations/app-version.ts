/*
 * Works out which version and release channel is running and whether the app runs from an
 * installed package. readCurrentAppVersionInfo gathers the sources from the process and the
 * nearest package.json, and resolveAppVersionInfo decides from what it is handed. Nothing is
 * cached, so a call without its own manifestUrl searches the folders again.
 */
import { readFileSync, statSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { fileURLToPath, pathToFileURL } from 'node:url';
import { isRecord, trimmed } from '@vantrel/platform/records';

export const APP_VERSION_FALLBACK = '0.0.0';

export interface AppVersionInfo {
  version: string;
  channel: string;
  packaged: boolean;
  platform: string;
  arch: string;
}

export interface AppVersionSources {
  env: NodeJS.ProcessEnv;
  manifest?: Record<string, unknown> | undefined;
  resourcesPath?: string | undefined;
  execPath: string;
  platform?: string;
  arch?: string;
}

export function readCurrentAppVersionInfo(
  overrides: Partial<AppVersionSources> & { manifestUrl?: URL | undefined } = {},
): AppVersionInfo {
  // A manifestUrl given as undefined also takes this default, so it doesn't switch the search off.
  const { manifestUrl = findNearestPackageJsonUrl(import.meta.url), ...sources } = overrides;
  // The overrides are spread last and win, even a key that is present with the value undefined.
  return resolveAppVersionInfo({
    env: process.env,
    manifest: manifestUrl ? readManifest(manifestUrl) : undefined,
    resourcesPath: desktopResourcesPath(),
    execPath: process.execPath,
    ...sources,
  });
}

/** Only the desktop shell's runtime adds this member to `process`. */
export function desktopResourcesPath(): string | undefined {
  const reported = 'resourcesPath' in process ? process.resourcesPath : undefined;
  return typeof reported === 'string' ? reported : undefined;
}

export function resolveAppVersionInfo(sources: AppVersionSources): AppVersionInfo {
  const { env, manifest, platform = process.platform, arch = process.arch } = sources;
  const packaged = isPackagedRuntime(sources.resourcesPath, sources.execPath, platform);
  // The operator || lets an empty text fall through to the next source, which ?? would not.
  const version =
    trimmed(env['VX_APP_VERSION']) || trimmed(manifest?.['version']) || APP_VERSION_FALLBACK;
  // "1.4.0-beta.2" gives "beta", because the group stops at the dot; "1.4.0" gives undefined.
  const preRelease = /^\d+\.\d+\.\d+-([0-9A-Za-z-]+)/.exec(version)?.[1];
  const channel =
    trimmed(env['VX_RELEASE_CHANNEL']) ||
    trimmed(env['VX_APP_CHANNEL']) ||
    preRelease ||
    (packaged ? 'stable' : 'development');
  return { version, channel, packaged, platform, arch };
}

export function isPackagedRuntime(
  resourcesPath: string | undefined,
  execPath: string,
  platform: string,
): boolean {
  if (resourcesPath?.trim()) return true;
  // With one kind of slash and lower case, "C:\App\Resources\x.exe" becomes
  // "c:/app/resources/x.exe" and meets the mark "/resources/".
  const path = execPath.replaceAll('\\', '/').toLowerCase();
  const marks: Record<string, string[]> = {
    darwin: ['/contents/resources/'],
    linux: ['/usr/share/', '/opt/', '/resources/'],
  };
  return (marks[platform] ?? ['/resources/']).some((mark) => path.includes(mark));
}

export function findNearestPackageJsonUrl(fileUrl: string | URL): URL | undefined {
  // fileURLToPath throws on any other scheme, so such a URL ends the search here.
  if (!String(fileUrl).startsWith('file:')) return undefined;
  for (let folder = dirname(fileURLToPath(fileUrl)); ; folder = dirname(folder)) {
    const manifest = join(folder, 'package.json');
    if (statSync(manifest, { throwIfNoEntry: false })?.isFile()) return pathToFileURL(manifest);
    // The root is its own parent. Testing this after the lookup means that the root folder is
    // searched too.
    if (folder === dirname(folder)) return undefined;
  }
}

function readManifest(url: URL): Record<string, unknown> | undefined {
  try {
    const content: unknown = JSON.parse(readFileSync(url, 'utf8'));
    return isRecord(content) ? content : undefined;
  } catch {
    // A manifest that can't be read gives no version; the fallback stands in.
    return undefined;
  }
}
