/*
 * Checks, with a shell script in place of an agent, that requests arriving together are answered
 * from one detection.
 */
import assert from 'node:assert/strict';
import { chmod, readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { test } from 'node:test';
import { startTestDaemon } from '../testing/daemon.ts';
import { temporaryFolder } from '../testing/temporary-folder.ts';

test('clients that look for agents at the same time share one look', async (t) => {
  // Each start adds a line to a log beside the script. The second of sleep keeps the look
  // unfinished while the other requests arrive, since a finished one is no longer shared.
  const script = '#!/bin/sh\necho started >> "$0.log"\nsleep 1\necho 1.0\n';
  const folder = await temporaryFolder(t, { qwen: script });
  const agent = join(folder, 'qwen');
  await chmod(agent, 0o755);
  const daemon = await startTestDaemon({ path: [folder] });
  t.after(() => daemon.stop());

  await Promise.all(Array.from({ length: 6 }, () => daemon.api('GET', '/api/agents')));
  const starts = (await readFile(`${agent}.log`, 'utf8')).split('started').length - 1;
  // The daemon looks once by itself.
  assert.ok(starts <= 2, `${starts} starts`);
});
