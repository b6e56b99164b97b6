/*
 * Tests routines and digests over the HTTP API of a test daemon that finds fake agents on its
 * path. The tests share one daemon, one folder and one record of agent runs, so their order
 * counts: the second reads the first run on record, the third the last. To wait for a run they
 * read its event stream to the end, and then look at what was stored.
 */
import assert from 'node:assert/strict';
import { mkdir, mkdtemp, readdir, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { setTimeout as delay } from 'node:timers/promises';
import type { ChatMessage } from '@vantrel/contracts/projects';
import { startTestDaemon, type TestDaemon } from '../testing/daemon.ts';
import { fakeAgentRuns, installFakeAgents } from '../testing/fake-agents.ts';
import type { OrbitStatus } from './digest/orbit-service.ts';
import type { Routine } from './routines/routine-record.ts';

let folder: string;
/**
 * The fake agents learn this path from `FAKE_AGENT_RECORD`; `fakeAgentRuns` reads it back.
 */
let record: string;
let daemon: TestDaemon;

before(async () => {
  folder = await mkdtemp(join(tmpdir(), 'vx-unattended-'));
  record = join(folder, 'record.jsonl');
  const bin = join(folder, 'bin');
  // With both installed, a routine that names no agent is expected to run `claude`.
  await installFakeAgents(bin, { claude: 'claude', qwen: 'plain' });
  daemon = await startTestDaemon({ path: [bin], env: { FAKE_AGENT_RECORD: record } });
});

after(async () => {
  await daemon.stop();
  await rm(folder, { recursive: true, force: true });
});

/**
 * The spaces around the name are there to be trimmed: the first test expects "Standup".
 */
const standup = {
  name: ' Standup ',
  prompt: 'Write the standup page.',
  schedule: { kind: 'weekly', weekday: 1, time: '09:00', timezone: 'Europe/Berlin' },
  target: { mode: 'create_each_run' },
};

/**
 * The changes are spread last, so they win over the fields of `standup`. The status is checked
 * here, so that a refused routine fails at its creation and not in a later step.
 */
async function createRoutine(changes: object = {}): Promise<Routine> {
  const answer = await daemon.api<{ routine: Routine }>('POST', '/api/routines', {
    ...standup,
    ...changes,
  });
  assert.equal(answer.status, 201);
  return answer.body.routine;
}

/**
 * Takes the first conversation listed, which will do for a project that was made for a single run.
 */
async function messagesOf(projectId: string): Promise<ChatMessage[]> {
  const conversations = `/api/projects/${projectId}/conversations`;
  const list = await daemon.api<{ conversations: { id: string }[] }>('GET', conversations);
  const path = `${conversations}/${list.body.conversations[0]?.id}/messages`;
  return (await daemon.api<{ messages: ChatMessage[] }>('GET', path)).body.messages;
}

test('a routine is kept, changed and removed', async () => {
  const routine = await createRoutine();
  assert.equal(routine.name, 'Standup');
  assert.deepEqual([routine.schedule, routine.enabled], [standup.schedule, true]);
  assert.ok(routine.nextRunAt && routine.nextRunAt > Date.now());

  const path = `/api/routines/${routine.id}`;
  // A number in place of a boolean: the answer must hold a real `false`, and a routine that is off
  // has no next run.
  const patch = { enabled: 0, skillId: 'deck' };
  const changed = await daemon.api<{ routine: Routine }>('PATCH', path, patch);
  // Taken from the answer itself, as its value can't be foretold; the other fields must be as they
  // were or as the patch has them.
  const { updatedAt } = changed.body.routine;
  assert.deepEqual(changed.body.routine, {
    ...routine,
    enabled: false,
    skillId: 'deck',
    nextRunAt: null,
    updatedAt,
  });
  // A project to reuse has to exist already when the routine is changed.
  const refused = await daemon.api('PATCH', path, { target: { mode: 'reuse', projectId: 'gone' } });
  assert.deepEqual(
    [refused.status, refused.body],
    [400, { error: 'target project gone not found' }],
  );

  assert.equal((await daemon.api('DELETE', path)).status, 204);
  // The same path once more: a routine that is gone gives an error, not a second success.
  assert.deepEqual((await daemon.api('DELETE', path)).body, { error: 'routine not found' });
  const nameless = await daemon.api('POST', '/api/routines', { ...standup, name: ' ' });
  assert.deepEqual([nameless.status, nameless.body], [400, { error: 'name is required' }]);
});

test('what a routine made and said is there to read after its run', async () => {
  // The first round leaves the choice of the agent to the daemon, the second names one.
  for (const agentId of [null, 'qwen']) {
    // Switched off, so that only the request below starts it; running by hand must work all the
    // same.
    const { id } = await createRoutine({ enabled: false, agentId });
    const started = await daemon.api('POST', `/api/routines/${id}/run`);
    assert.equal(started.status, 202);
    const { agentRunId, projectId } = started.body;
    // The loop has no body: it waits until the stream ends.
    for await (const _event of daemon.events(`/api/runs/${agentRunId}/events`));

    const { lastRun } = (await daemon.api<{ routine: Routine }>('GET', `/api/routines/${id}`)).body
      .routine;
    assert.equal(lastRun?.summary, 'Routine "Standup" succeeded.');
    const [question, answer] = await messagesOf(String(projectId));
    assert.equal(question?.content, standup.prompt);
    assert.deepEqual(
      [answer?.content.trim(), answer?.runStatus, answer?.agentId],
      ['Hello from the agent.', 'succeeded', agentId ?? 'claude'],
    );
  }
  // The first record is of the round without an agent, as the test before asks for no run.
  const [run] = await fakeAgentRuns(record);
  assert.match(run?.input ?? '', /unattended, scheduled routine named "Standup"/);
});

test('a digest follows its template and tells how it went', async () => {
  const skill = join(daemon.dataDir, 'skills', 'quiet-digest');
  await mkdir(skill, { recursive: true });
  await writeFile(
    join(skill, 'SKILL.md'),
    '---\nname: quiet-digest\nvx:\n  scenario: orbit\n---\nKeep it quiet.\n',
  );
  const orbit = { enabled: true, time: '07:30', templateSkillId: 'quiet-digest' };
  const saved = await daemon.api('PUT', '/api/app-config', { orbit });
  // Just what was put comes back, with no defaults filled in.
  assert.deepEqual(saved.body, { config: { orbit } });
  assert.deepEqual((await daemon.api('GET', '/api/app-config')).body, saved.body);

  const { agentRunId, projectId } = (await daemon.api('POST', '/api/orbit/run')).body;
  for await (const _event of daemon.events(`/api/runs/${agentRunId}/events`));
  const readStatus = async () => (await daemon.api<OrbitStatus>('GET', '/api/orbit/status')).body;
  let status = await readStatus();
  // The agent's events can end before the digest has noted its result, so the status is asked for
  // until it no longer says running.
  for (; status.running; status = await readStatus()) await delay(5);
  assert.ok(status.nextRunAt);
  assert.equal(status.lastRun?.templateSkillId, 'quiet-digest');
  // Both parts must be there in this order: the note on what was not registered, then a blank line
  // and the agent's own words.
  assert.match(
    status.lastRun?.results[0]?.summary ?? '',
    /did not register .*\n\nHello from the agent\.$/,
  );

  // The digest's run is the latest on record. The `s` flag lets the pattern reach across the lines
  // of the prompt.
  const run = (await fakeAgentRuns(record)).at(-1);
  assert.match(run?.input ?? '', /template skill — quiet-digest.*Keep it quiet\..*Time window: /s);
  // The skill's files must lie in the project's own folder, where its agent works.
  const staged = join(daemon.dataDir, 'projects', String(projectId), '.vx-skills', 'quiet-digest');
  assert.deepEqual(await readdir(staged), ['SKILL.md']);

  // The same request from a page of another origin must not start a run.
  const foreign = await daemon.api('POST', '/api/orbit/run', {}, { origin: 'http://example.com' });
  assert.equal(foreign.status, 403);
});
