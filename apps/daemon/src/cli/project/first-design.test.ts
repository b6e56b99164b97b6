/*
 * Takes the CLI through whole tasks against a running test daemon: creating a project, having a
 * fake agent write a page, and moving files in and out. Both tests share one daemon and one
 * folder. The first expects an empty project list, so a test that creates projects must not be
 * placed before it.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { startTestDaemon, type TestDaemon } from '../../testing/daemon.ts';
import { installFakeAgents } from '../../testing/fake-agents.ts';
import { runVx } from '../testing/run-vx.ts';

let folder: string;
let daemon: TestDaemon;
before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-cli-'));
  await installFakeAgents(folder, { claude: 'page-writer' });
  // The agents are installed before the daemon starts with their folder as its path.
  daemon = await startTestDaemon({ path: [folder] });
});
after(async () => {
  // The daemon stops first, since it was given the folder that is removed next.
  await daemon.stop();
  await rm(folder, { recursive: true });
});

async function vx(args: string[], input?: string | Uint8Array): Promise<string> {
  // Compared with undefined and not by truth, so that an empty string still counts as input.
  const settings = input === undefined ? {} : { input };
  const { code, stdout, stderr } = await runVx(args, { url: daemon.url, ...settings });
  assert.equal(code, 0, `vx ${args.join(' ')}: ${stderr}`);
  return stdout;
}

test('from nothing to a page that an agent wrote', async () => {
  assert.match(await vx(['project', 'list']), /^No projects\. Create one with `vx project create/);
  const created = await vx(['project', 'create', '--name', 'First']);
  const [, id = ''] = /^\[project\] created (\S+) \(conversation \S+\)$/m.exec(created) ?? [];
  // The full comparison also shows that there is just one project; `-` stands for no skill.
  assert.equal(await vx(['project', 'list']), `${id}\tFirst\t-\n`);

  const start = ['run', 'start', '--project', id, '--agent', 'claude', '--message', 'A page'];
  const lines = (await vx([...start, '--follow'])).trim().split('\n');
  assert.match(lines[0] ?? '', /^\[run\] started /);
  // With `--follow` the last line is the run's end event, as JSON.
  assert.equal(JSON.parse(lines.at(-1) ?? '').data.status, 'succeeded');
  assert.match(await vx(['files', 'list', id]), /^\d+\tindex\.html$/m);
  assert.match(await vx(['files', 'read', id, './index.html']), /A page by the agent/);
});

test('files keep their bytes on the way in', async () => {
  const { project } = JSON.parse(await vx(['project', 'create', '--json']));
  // Not valid UTF-8: 0x89 cannot begin a character and 0xff never occurs. Treated as text, these
  // bytes would be replaced on the way.
  const bytes = Buffer.from([0x89, 0x50, 0xff, 0x00, 0xc3]);
  const local = join(folder, 'logo.png');
  await writeFile(local, bytes);

  // `--as` stands before the local path on purpose: its value must not be mistaken for the file to
  // upload.
  await vx(['files', 'upload', project.id, '--as', 'assets/logo.png', local]);
  await vx(['files', 'write', project.id, 'piped.png'], bytes);
  await vx(['files', 'write', project.id, 'empty.md'], '');
  for (const [name, content] of Object.entries({
    'assets/logo.png': bytes,
    'piped.png': bytes,
    'empty.md': Buffer.alloc(0),
  })) {
    // Fetched directly because `vx` returns standard output as a string, which could not hold
    // these bytes unchanged.
    const response = await fetch(`${daemon.url}/api/projects/${project.id}/files/${name}`);
    assert.deepEqual(Buffer.from(await response.arrayBuffer()), content, name);
  }
  await vx(['files', 'delete', project.id, 'assets/logo.png']);
  assert.doesNotMatch(await vx(['files', 'list', project.id]), /logo/);
});
