/*
 * Runs a real watcher on a temporary project folder with two subscribers, one of which throws on
 * every event. Writes are awaited through `heard`, which the working subscriber resolves, and the
 * collected events are compared at the end.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { writeProjectFile } from './operations.ts';
import { type FileChangedEvent, subscribe } from './watchers.ts';

test('subscribers of a project share its file events', async (t) => {
  const root = await mkdtemp(join(tmpdir(), 'vx-watch-'));
  const folder = join(root, 'p1');
  t.after(() => rm(root, { recursive: true, force: true }));
  await mkdir(join(folder, 'node_modules', 'pkg'), { recursive: true });
  await writeFile(join(folder, 'old.md'), 'x');

  const events: FileChangedEvent[] = [];
  let heard = Promise.withResolvers<void>();
  // Only the first subscription's settings count, since the second joins the watcher already made
  // for the folder.
  const settings = { awaitWriteFinish: { stabilityThreshold: 60, pollInterval: 20 } };
  const failing = subscribe(
    root,
    'p1',
    () => {
      throw new Error('broken client');
    },
    settings,
  );
  const listening = subscribe(root, 'p1', (event) => {
    events.push(event);
    heard.resolve();
  });
  t.after(() => Promise.all([failing.unsubscribe(), listening.unsubscribe()]));
  // Files found by the first scan raise no event, so writing must wait for it.
  await Promise.all([failing.ready, listening.ready]);

  await writeFile(join(folder, 'node_modules', 'pkg', 'readme.md'), 'x');
  await writeProjectFile(root, 'p1', 'src/page.md', 'one');
  await heard.promise;
  // Leaves the watcher open for the other subscriber; the repeated call finds nothing to remove.
  await failing.unsubscribe();
  await failing.unsubscribe();
  heard = Promise.withResolvers();
  await writeProjectFile(root, 'p1', 'src/page.md', 'longer');
  await heard.promise;

  assert.deepEqual(events, [
    { type: 'file-changed', path: 'src/page.md', kind: 'add' },
    { type: 'file-changed', path: 'src/page.md', kind: 'change' },
  ]);
  assert.throws(() => subscribe(root, '..', () => {}), { message: 'invalid project id' });
});
