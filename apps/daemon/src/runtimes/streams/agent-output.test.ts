/*
 * Runs each fake agent program with the arguments its definition builds and checks that the
 * matching reader gets the answer back out of the output. It also compares the arguments, input
 * and working folder that the program recorded with those it was given.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { mkdtemp, readdir, realpath, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { text } from 'node:stream/consumers';
import { test } from 'node:test';
import { fakeAgentRuns, installFakeAgents } from '../../testing/fake-agents.ts';
import { getAgentDef } from '../registry.ts';
import { createAgentOutput } from './agent-output.ts';

test('an agent program takes the prompt and its reader gives the answer', async (t) => {
  // A process reports its working folder with links resolved, so the path must be resolved too for
  // the comparison below to hold.
  const folder = await mkdtemp(path.join(await realpath(tmpdir()), 'vx-agents-'));
  t.after(() => rm(folder, { recursive: true }));
  const bin = path.join(folder, 'bin');
  const record = path.join(folder, 'record');
  // The apostrophe and the characters outside ASCII show that quoting and encoding keep the answer
  // whole.
  const FAKE_AGENT_ANSWER = "It's done: 2 × “ok”";
  const play = (script: string) => ({ script, env: { FAKE_AGENT_ANSWER } });
  const scripts = { claude: 'page-writer', codex: 'codex', copilot: 'copilot', qodercli: 'qoder' };
  const agents = Object.entries(scripts).map(([name, script]) => [name, play(script)]);
  await installFakeAgents(bin, Object.fromEntries(agents));

  for (const id of ['claude', 'codex', 'copilot', 'qoder']) {
    const def = getAgentDef(id);
    assert(def?.bin);
    let answer = '';
    const output = createAgentOutput(def, (event) => {
      // A raw event would mean that the reader met a line it couldn't parse.
      assert.notEqual(event.type, 'raw');
      if (event.type === 'text_delta') answer += event.delta;
    });
    const args = def.buildArgs('', []);
    const child = spawn(path.join(bin, def.bin), args, {
      cwd: folder,
      env: { FAKE_AGENT_RECORD: record },
    });
    child.stdin.end('the prompt');
    output?.feed(await text(child.stdout));
    output?.flush();
    assert.equal(answer, FAKE_AGENT_ANSWER, id);
    // The record grows with each run, so the last entry belongs to this agent.
    const run = (await fakeAgentRuns(record)).at(-1);
    assert.deepEqual([run?.args, run?.input, run?.cwd], [args, 'the prompt', folder]);
  }
  assert((await readdir(folder)).includes('index.html'));
});
