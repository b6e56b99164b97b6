import { relative } from 'node:path';
import type { ProjectMetadata } from '@vantrel/contracts/projects';
import { failureMessage } from '@vantrel/platform/failure-text';
import type { FSWatcher } from 'chokidar';
import { projectDir, resolveProjectDir, toProjectPath } from './paths.ts';

export type FileChangedEvent = {
  type: 'file-changed';
  /** Project-relative, with "/" separators. */
  path: string;
  kind: 'add' | 'change' | 'unlink';
};

export type FileSubscriber = (event: FileChangedEvent) => void;

export type FileSubscription = {
  /** Resolves when the watcher is closed, or at once when others still listen. */
  unsubscribe: () => Promise<void>;
  /** Resolves after the watcher's first scan. */
  ready: Promise<void>;
};

export type WatchSettings = {
  ignored?: (path: string) => boolean;
  awaitWriteFinish?: { stabilityThreshold: number; pollInterval: number };
};

type WatcherEntry = {
  dir: string;
  /** None when its code could not be loaded. */
  watcher: Promise<FSWatcher | undefined>;
  ready: Promise<void>;
  subscribers: Set<FileSubscriber>;
  closing: Promise<void> | null;
};

/** Never hold a design, and can hold tens of thousands of files, each costing a watch. */
const IGNORE_NAMES: ReadonlySet<string> = new Set([
  '.git',
  'node_modules',
  '.vx',
  'debug',
  '.DS_Store',
  '.venv',
  'venv',
  '__pycache__',
  '.mypy_cache',
  '.pytest_cache',
  '.tox',
  '.ruff_cache',
]);

/** In milliseconds: a file has changed once its size stays the same for the threshold. */
const DEFAULT_AWAIT_WRITE_FINISH = { stabilityThreshold: 200, pollInterval: 50 };

/** By folder: however many clients listen, a folder has one watcher. */
const registry = new Map<string, WatcherEntry>();

/** Reports every file that appears, changes or goes in a project's folder from now on. */
export function subscribe(
  projectsRoot: string,
  projectId: string,
  onEvent: FileSubscriber,
  { metadata, ...settings }: WatchSettings & { metadata?: ProjectMetadata | null } = {},
): FileSubscription {
  const dir = metadata
    ? resolveProjectDir(projectsRoot, projectId, metadata)
    : projectDir(projectsRoot, projectId);
  const entry = registry.get(dir) ?? makeEntry(dir, settings);
  registry.set(dir, entry);
  // A function of its own, so that one callback can subscribe twice.
  const subscriber: FileSubscriber = (event) => onEvent(event);
  entry.subscribers.add(subscriber);
  return {
    ready: entry.ready,
    unsubscribe: async () => {
      if (!entry.subscribers.delete(subscriber) || entry.subscribers.size > 0) return;
      if (registry.get(dir) === entry) registry.delete(dir);
      entry.closing ??= entry.watcher.then((watcher) => watcher?.close());
      await entry.closing;
    },
  };
}

function makeEntry(
  dir: string,
  { ignored = makeIgnored(dir), awaitWriteFinish = DEFAULT_AWAIT_WRITE_FINISH }: WatchSettings,
): WatcherEntry {
  const subscribers = new Set<FileSubscriber>();
  const { promise: ready, resolve: markReady } = Promise.withResolvers<void>();
  const watcher = import('chokidar')
    .then(({ watch }) =>
      watch(dir, {
        ignored: (path) => ignored(path),
        ignoreInitial: true,
        awaitWriteFinish,
        persistent: true,
        followSymlinks: false,
      })
        .once('ready', () => markReady())
        .on('add', (path) => broadcast(dir, subscribers, path, 'add'))
        .on('change', (path) => broadcast(dir, subscribers, path, 'change'))
        .on('unlink', (path) => broadcast(dir, subscribers, path, 'unlink'))
        .on('error', (error) => logInDevelopment(dir, error)),
    )
    .catch((error: unknown) => {
      console.error(`[project-watchers] ${dir} is not watched: ${failureMessage(error)}`);
      return undefined;
    });
  return { dir, watcher, ready, subscribers, closing: null };
}

function broadcast(
  dir: string,
  subscribers: ReadonlySet<FileSubscriber>,
  absolutePath: string,
  kind: FileChangedEvent['kind'],
): void {
  const path = relative(dir, absolutePath);
  if (path === '' || path.startsWith('..')) return;
  const event: FileChangedEvent = { type: 'file-changed', path: toProjectPath(path), kind };
  for (const subscriber of subscribers) {
    try {
      subscriber(event);
    } catch (error) {
      logInDevelopment(event.path, error); // one broken client must not silence the others
    }
  }
}

export function makeIgnored(dir: string): (path: string) => boolean {
  return (absolutePath) => {
    const path = relative(dir, absolutePath);
    if (path === '' || path.startsWith('..')) return false;
    return path.split(/[/\\]/).some((segment) => IGNORE_NAMES.has(segment));
  };
}

function logInDevelopment(subject: string, error: unknown): void {
  if (process.env['NODE_ENV'] === 'development') {
    console.error('[project-watchers]', subject, error);
  }
}
