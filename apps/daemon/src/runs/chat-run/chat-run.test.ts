/*
 * Drives chat runs end to end over HTTP, against a daemon whose search path holds fake agents. The
 * setup starts one daemon that most tests share, along with its data folder and the file in which
 * fake agents note how they were started. A test usually starts a run, reads its event stream to
 * the end, and then checks the events or the newest notes. Reading the last notes relies on the
 * tests running one after another. Tests that need other agents or time limits start a daemon of
 * their own.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readFile, realpath, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { after, before, test } from 'node:test';
import { isProcessAlive, waitForProcessExit } from '@vantrel/platform/processes';
import { startTestDaemon, type TestDaemon } from '../../testing/daemon.ts';
import type { SentEvent } from '../../testing/event-reader.ts';
import {
  fakeAgentRuns,
  installFakeAgents,
  nextFakeAgentRun,
  USUAL_FAKE_AGENTS,
} from '../../testing/fake-agents.ts';

/**
 * The same value goes into the daemon's environment and to the stderr of the fake opencode, so the
 * redaction test can search the events for it.
 */
const KEY = 'secret-0123456789';

let folder: string;
let record: string;
let daemon: TestDaemon;

before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-chat-run-'));
  record = join(folder, 'record.jsonl');
  const bin = join(folder, 'bin');
  await installFakeAgents(bin, {
    ...USUAL_FAKE_AGENTS,
    kimi: { script: 'acp-agent', env: { FAKE_AGENT_SWITCHES: 'fail-prompt' } },
    gemini: 'hanging',
    opencode: { script: 'failing', env: { FAKE_AGENT_EXIT_CODE: '3', FAKE_AGENT_STDERR: KEY } },
  });
  // It answers and ends; what it leaves running holds its output open.
  await writeFile(join(bin, 'deepseek'), '#!/bin/sh\necho Done.\nsleep 4 &\n', { mode: 0o755 });
  // Written without an executable bit, so the agent is found but starting it fails with EACCES.
  await writeFile(join(bin, 'kilo'), 'not a program');
  daemon = await startTestDaemon({
    path: [bin],
    env: { FAKE_AGENT_RECORD: record, FAKE_API_KEY: KEY },
  });
});

after(async () => {
  // The daemon goes first, so that it is not still running agents that use the folder while it is
  // removed.
  await daemon.stop();
  await rm(folder, { recursive: true, force: true });
});

/**
 * Fields of the body replace the defaults. The 202 only says that the run was accepted; a refusal
 * or failure shows up later in its events.
 */
async function startRun(body: object, on = daemon): Promise<string> {
  const answer = await on.api('POST', '/api/runs', {
    projectId: 'project-1',
    message: 'make a page',
    ...body,
  });
  assert.equal(answer.status, 202);
  return String(answer.body['runId']);
}

/**
 * Collects until the daemon closes the stream, so awaiting this also waits for the run to end.
 */
const eventsOf = (runId: string, headers = {}): Promise<SentEvent[]> =>
  Array.fromAsync(daemon.events(`/api/runs/${runId}/events`, { headers }));

/**
 * Agents' text arrives as either a delta or a chunk; events with neither add nothing.
 */
const textOf = (events: SentEvent[]) =>
  events.map(({ data }) => data.delta ?? data.chunk ?? '').join('');

test('a turn of each kind of agent streams its answer, numbered from one', async () => {
  await Promise.all(
    ['claude', 'codex', 'qwen', 'copilot', 'qoder', 'hermes', 'pi'].map(async (agentId) => {
      const events = await eventsOf(await startRun({ agentId }));
      assert.match(textOf(events), /Hello from the agent\.\n?$/, agentId);
      assert.deepEqual(
        events.map(({ id }) => Number(id)),
        events.map((_event, index) => index + 1),
      );
      assert.deepEqual([events[0]?.event, events.at(-1)?.event], ['start', 'end']);
      assert.equal(events.at(-1)?.data.status, 'succeeded', agentId);
    }),
  );
});

test('a key that an agent prints is not shown', async () => {
  const said = JSON.stringify(await eventsOf(await startRun({ agentId: 'opencode' })));
  // Shows that the output did reach the stream; without it, the next check would also pass on a
  // run that printed nothing.
  assert.match(said, /"chunk":"\[REDACTED\]/);
  assert.equal(said.includes(KEY), false);
});

test('a client that drops and comes back misses nothing', async () => {
  const runId = await startRun({ agentId: 'claude' });
  const seen: SentEvent[] = [];
  for await (const event of daemon.events(`/api/runs/${runId}/events`)) {
    seen.push(event);
    // Leaving the loop closes the stream after events 1 and 2, so the second request sends 2 as
    // the last id and should go on from 3.
    if (seen.length === 2) break;
  }
  const rest = await eventsOf(runId, { 'last-event-id': String(seen.at(-1)?.id) });
  assert.deepEqual([...seen, ...rest], await eventsOf(runId));
});

test('an agent gets its project, and only what belongs to it', async () => {
  const projectFolder = join(daemon.dataDir, 'projects', 'project-2');
  // This turn brings the project folder into being; the notes file could not be written before it.
  await eventsOf(await startRun({ agentId: 'qwen', projectId: 'project-2' }));
  await writeFile(join(projectFolder, 'notes.md'), 'Blue.');
  // Of the attachments only notes.md survives: the second lies outside the project folder and the
  // third doesn't exist. The image is dropped because it isn't in the upload folder, and the odd
  // model name must not reach the arguments.
  await eventsOf(
    await startRun({
      agentId: 'qwen',
      projectId: 'project-2',
      attachments: ['notes.md', '../project-1', 'gone.md'],
      imagePaths: [join(projectFolder, 'notes.md')],
      model: '.hidden',
    }),
  );
  // Not a safe id and no linked folder, so the run gets no working folder, and therefore no tool
  // token either.
  await eventsOf(await startRun({ agentId: 'qwen', projectId: '../project-2' }));
  const [given, outside] = (await fakeAgentRuns(record)).slice(-2);
  // The agent reports its folder with symbolic links resolved, and the temporary folder may be
  // reached through one.
  assert.equal(given?.cwd, await realpath(projectFolder));
  assert.equal(given.env['VX_PROJECT_ID'], 'project-2');
  assert.match(given.env['VX_TOOL_TOKEN'] ?? '', /^vxtt_/);
  assert.deepEqual(given.args, ['--yolo', '-']);
  assert.match(given.input, /\n- notes\.md\n/);
  assert.match(given.input, /make a page\n\nAttached project files: `notes\.md`$/);
  assert.equal(outside?.env['VX_TOOL_TOKEN'], undefined);
  assert.doesNotMatch(outside?.input ?? '', /Your working directory/);
});

test('an agent is told what its project and its user have chosen', async () => {
  const library = {
    'skills/poster/SKILL.md': '---\nname: Poster Art\n---\nRead assets/seed.html first.',
    'skills/poster/assets/seed.html': '<h1>',
    'design-systems/slate/DESIGN.md': '# Slate\n\nGreys only.',
    'design-systems/slate/tokens.css': ':root { --bg: grey; }',
  };
  for (const [path, text] of Object.entries(library)) {
    await mkdir(dirname(join(daemon.dataDir, path)), { recursive: true });
    await writeFile(join(daemon.dataDir, path), text);
  }
  // Applies to the whole daemon and stays set for the tests that follow.
  await daemon.api('PUT', '/api/app-config', { customInstructions: 'British spelling.' });
  await daemon.api('POST', '/api/projects', {
    id: 'chosen',
    name: 'Chosen',
    skillId: 'Poster Art',
    designSystemId: 'slate',
    customInstructions: 'No photographs.',
  });
  const comment = { filePath: 'a.html', elementId: 'h1', selector: 'h1', comment: 'Larger.' };
  const turn = { agentId: 'claude', projectId: 'chosen', message: '' };
  // An empty message is accepted here because a comment comes with it.
  await eventsOf(await startRun({ ...turn, commentAttachments: [comment] }));
  // The request's own choices take precedence over the project's, and neither of these two names
  // anything to load.
  await eventsOf(
    await startRun({ ...turn, message: 'Go', skillId: 'none', designSystemId: '../slate' }),
  );
  const [first, second] = (await fakeAgentRuns(record)).slice(-2).map(({ input }) => input);
  const blocks = [
    'British spelling.',
    'No photographs.',
    '## Active design system — Slate',
    '--bg: grey',
    '## Active skill — Poster Art',
    '`.vx-skills/poster/`',
    '## Runtime tool environment',
    '# User request\n\n(No extra typed instruction.)\n\n<attached-preview-comments>',
    'comment: Larger.',
  ];
  // A missing block gives -1. Places of 10, -1, 40 would sort to -1, 10, 40 and fail, but leading
  // -1s keep their order, so the first place is checked separately. Together the two checks prove
  // that the blocks are all there and in this order.
  const places = blocks.map((block) => first?.indexOf(block) ?? -1);
  assert.deepEqual(
    places,
    places.toSorted((one, other) => one - other),
  );
  assert.notEqual(places[0], -1);
  assert.doesNotMatch(second ?? '', /## Active (skill|design system)/);
  const staged = join(daemon.dataDir, 'projects/chosen/.vx-skills/poster/assets/seed.html');
  assert.equal(await readFile(staged, 'utf8'), '<h1>');
});

test('a turn that fails tells why and ends as failed', async () => {
  // A plain file where the project folder belongs makes the workspace step refuse the turn.
  await writeFile(join(daemon.dataDir, 'projects', 'not-a-folder'), '');
  // Each case holds the request, the code of its first error event, a pattern for the messages and
  // the exit code at the end. Kimi reports an error without a code. Opencode sends no error event,
  // so its joined messages are empty and only its exit code of 3 tells of the failure.
  const cases: [object, string | undefined, RegExp, number][] = [
    [{ agentId: 'nobody' }, 'AGENT_UNAVAILABLE', /^unknown agent: nobody$/, 1],
    [{ agentId: 'devin' }, 'AGENT_UNAVAILABLE', /`devin`\) is not installed/, 1],
    [{ agentId: 'claude', message: ' ' }, 'BAD_REQUEST', /^message required$/, 1],
    [
      { agentId: 'claude', projectId: 'not-a-folder' },
      'AGENT_EXECUTION_FAILED',
      /^project folder is not available: /,
      1,
    ],
    [
      { agentId: 'deepseek', message: 'x'.repeat(130_000) },
      'AGENT_PROMPT_TOO_LARGE',
      /> 120000 bytes/,
      1,
    ],
    [{ agentId: 'kilo' }, 'AGENT_EXECUTION_FAILED', /EACCES/, 1],
    [{ agentId: 'kimi' }, undefined, /out of credit/, 1],
    [{ agentId: 'opencode' }, undefined, /^$/, 3],
  ];
  for (const [body, code, message, exitCode] of cases) {
    const request = {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ message: 'make a page', projectId: 'project-1', ...body }),
    };
    const events = await Array.fromAsync(daemon.events('/api/chat', request));
    const errors = events.filter(({ event }) => event === 'error');
    assert.match(errors.map(({ data }) => data.message).join('\n'), message);
    assert.equal(errors[0]?.data.error?.code, code);
    const end = events.at(-1)?.data;
    assert.deepEqual([end.status, end.code], ['failed', exitCode], JSON.stringify(body));
  }
});

test('a run ends with its agent, whatever the agent leaves running', async () => {
  // The shell exits at once while its background sleep keeps the output open, so waiting for the
  // output to close would delay the end.
  const events = await eventsOf(await startRun({ agentId: 'deepseek' }));
  assert.deepEqual(events.at(-1)?.data, { code: 0, signal: null, status: 'succeeded' });
});

test('cancelling a run, or deleting its project, ends its agent', async () => {
  // The keys double as project ids, which is why the second request deletes the project named
  // "deleted".
  const stop = {
    cancelled: (runId: string) => daemon.api('POST', `/api/runs/${runId}/cancel`),
    deleted: () => daemon.api('DELETE', '/api/projects/deleted'),
  };
  for (const [projectId, stopRun] of Object.entries(stop)) {
    // Counted before the start, so that the lookup below finds this run's agent and not an earlier
    // one.
    const earlier = (await fakeAgentRuns(record)).length;
    const runId = await startRun({ agentId: 'gemini', projectId });
    const { pid } = await nextFakeAgentRun(record, earlier);
    await stopRun(runId);
    const events = await eventsOf(runId);
    assert.deepEqual(events.at(-1)?.data, { code: null, signal: 'SIGTERM', status: 'canceled' });
    assert.equal(isProcessAlive(pid), false);
  }
});

test('an agent that falls silent is stopped, also after a failure of its own', async () => {
  const bin = join(folder, 'silent');
  const error = '{"type":"error","message":"overloaded"}';
  await mkdir(bin);
  // With exec, sleep takes the place of the shell, so a signal to the agent's process reaches it
  // directly.
  await writeFile(join(bin, 'qwen'), '#!/bin/sh\nexec sleep 20\n', { mode: 0o755 });
  await writeFile(join(bin, 'codex'), `#!/bin/sh\necho '${error}'\nexec sleep 20\n`, {
    mode: 0o755,
  });
  const impatient = await startTestDaemon({
    path: [bin],
    env: { VX_CHAT_RUN_INACTIVITY_TIMEOUT_MS: '300' },
  });
  try {
    for (const [agentId, stdoutArrived] of [
      ['qwen', 'no'],
      ['codex', 'yes'],
    ]) {
      const runId = await startRun({ agentId }, impatient);
      const events = await Array.fromAsync(impatient.events(`/api/runs/${runId}/events`));
      // The error comes just before the closing event. For codex this must be the stall, not the
      // error that it printed itself.
      const { message } = events.at(-2)?.data ?? {};
      assert.match(message, new RegExp(`^Agent stalled .* stdout arrived: ${stdoutArrived}; `));
      assert.deepEqual(events.at(-1)?.data, { code: 1, signal: null, status: 'failed' });
    }
  } finally {
    await impatient.stop();
  }
});

test('a daemon that shuts down ends its runs and their agents', async () => {
  const bin = join(folder, 'stubborn');
  const ownRecord = join(folder, 'stubborn.jsonl');
  // This agent ignores SIGTERM, so the daemon has to kill it once the grace of 50 ms is over.
  await installFakeAgents(bin, {
    claude: { script: 'hanging', env: { FAKE_AGENT_IGNORE_SIGTERM: '1' } },
  });
  const leaving = await startTestDaemon({
    path: [bin],
    env: { FAKE_AGENT_RECORD: ownRecord, VX_CHAT_RUN_SHUTDOWN_GRACE_MS: '50' },
  });
  const runId = await startRun({ agentId: 'claude' }, leaving);
  // Opened before the shutdown and awaited after it, since a stopped daemon can't be asked for the
  // events any more.
  const events = Array.fromAsync(leaving.events(`/api/runs/${runId}/events`));
  const { pid } = await nextFakeAgentRun(ownRecord);
  await leaving.stop();
  assert.equal((await events).at(-1)?.data.status, 'canceled');
  assert.equal(await waitForProcessExit(pid, 10_000), true);
});
