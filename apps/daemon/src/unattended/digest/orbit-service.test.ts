/*
 * Drives the digest service against a temporary data folder and a stub agent whose end each test
 * decides. The stub notes every request and gives each run the promise in `outcome`, so a run goes
 * on until a test settles that. Recording goes on after the agent has ended, so tests poll
 * `status()` until `running` is false before they look at the results.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { setImmediate as aMoment, setTimeout as delay } from 'node:timers/promises';
import { OrbitService } from './orbit-service.ts';
import type { OrbitAgentResult, OrbitRunRequest, OrbitTemplate } from './records.ts';
import { readSummaryStore } from './summary-store.ts';

/**
 * Its id is the service's default template, so a service that was never configured finds it.
 */
const template: OrbitTemplate = {
  id: 'orbit-general',
  name: 'General digest',
  examplePrompt: 'Sum up my day.',
  dir: '/skills/orbit-general',
  body: 'Body.',
  designSystemRequired: false,
};

let dataDir: string;
let requests: OrbitRunRequest[];
let outcome: PromiseWithResolvers<OrbitAgentResult>;
let service: OrbitService;

beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'vx-orbit-'));
  requests = [];
  outcome = Promise.withResolvers();
  service = new OrbitService(
    dataDir,
    async (request) => {
      // Noted before the id is built, so the first run is `run-1`.
      requests.push(request);
      return { projectId: 'p', agentRunId: `run-${requests.length}`, completion: outcome.promise };
    },
    async (id) => (id === template.id ? template : null),
  );
});

afterEach(async () => {
  service.stop();
  await rm(dataDir, { recursive: true, force: true });
});

async function endRun(result: Omit<OrbitAgentResult, 'agentRunId'>) {
  // The result says `run-1` even for a later run; the tests compare the ids that `start` gives
  // instead.
  outcome.resolve({ agentRunId: 'run-1', ...result });
  // A settled promise would end the next run at once, so that run gets a new one.
  outcome = Promise.withResolvers();
  while ((await service.status()).running) await delay(2);
}

test('there is one run at a time, which every trigger joins', async () => {
  // The second call comes while the first is still starting and shares its promise; the third,
  // below, finds the run already in flight.
  const [one, other] = await Promise.all([service.start('manual'), service.start('scheduled')]);
  assert.deepEqual([one, await service.start('manual')], [other, one]);
  assert.equal((await service.status()).running, true);
  await endRun({ status: 'succeeded', summary: 'Fine.' });
  // A second id, not a fourth: the three calls before it reached the agent once.
  assert.equal((await service.start('manual')).agentRunId, 'run-2');
});

test('the newest run of each template is kept, with its outcome', async () => {
  const run = async (result: Omit<OrbitAgentResult, 'agentRunId'>) => {
    await service.start('manual');
    await endRun(result);
  };
  // No `configure` yet, so this run has the default template. The stub resolver does not know
  // "other", so the second request carries no template, yet its summary is filed under the
  // configured id.
  await run({ status: 'failed', summary: 'Broken.' });
  service.configure({ enabled: false, time: '08:00', templateSkillId: 'other' });
  await run({ status: 'succeeded', summary: 'Fine.', artifactId: 'a', artifactProjectId: 'p' });
  service.configure({ enabled: false, time: '08:00', templateSkillId: null });
  await run({ status: 'canceled', summary: 'Stopped.' });

  const { lastRun, lastRunsByTemplate } = await service.status();
  // "canceled" is neither success nor failure and counts as skipped. With a null template id the
  // run shows up as `lastRun` only.
  assert.deepEqual([lastRun?.templateSkillId, lastRun?.results[0]?.status], [null, 'skipped']);
  assert.match(lastRun?.markdown ?? '', /0 succeeded, 1 skipped, 0 failed\.\n\n## Riviv Agent\n/);
  assert.deepEqual(Object.keys(lastRunsByTemplate).sort(), ['orbit-general', 'other']);
  assert.equal(lastRunsByTemplate['orbit-general']?.connectorsFailed, 1);
  assert.equal(lastRunsByTemplate['other']?.artifactId, 'a');
  assert.deepEqual(
    requests.map((request) => request.template?.id),
    ['orbit-general', undefined, undefined],
  );
});

test('the digest is armed again after a run, and after a run that could not be recorded', async (t) => {
  const log = t.mock.method(console, 'error', () => {});
  service.configure({ enabled: true, time: '08:00' });
  const { nextRunAt } = await service.status();
  assert.ok(Date.parse(nextRunAt ?? '') > Date.now());
  await service.start('manual');
  // Disarms the timer during the run, so the time seen at the end can only come from the run's own
  // end.
  service.stop();
  outcome.reject(new Error('lost'));
  while ((await service.status()).running) await delay(2);
  assert.equal(log.mock.callCount(), 1);
  assert.equal((await service.status()).nextRunAt, nextRunAt);
});

test('a digest that came under a wrong date does not silence the next ones', async (t) => {
  const today = Date.now();
  const inDays = (days: number) => today + days * 24 * 60 * 60_000;
  t.mock.timers.enable({ apis: ['setTimeout', 'Date'], now: inDays(300) });
  service.configure({ enabled: true, time: '08:00' });
  // `setTime` moves the mocked date without firing timers; the `tick` after it lets the due one
  // run.
  t.mock.timers.setTime(inDays(302));
  t.mock.timers.tick(60_000);
  // `setImmediate` is not mocked, so this loop lets real file work proceed while `setTimeout`
  // stands still.
  while (requests.length === 0) await aMoment();

  // The clock returns to the present, while the last fire time still lies some 300 days ahead. The
  // next run must nevertheless come within two days.
  t.mock.timers.setTime(today);
  outcome.resolve({ agentRunId: 'run-1', status: 'succeeded', summary: 'Fine.' });
  while ((await service.status()).running) await aMoment();
  const { nextRunAt } = await service.status();
  assert.ok(Date.parse(nextRunAt ?? '') < inDays(2), `${nextRunAt}`);
});

test('a summary file of an earlier form is read, a damaged one counts as empty', async () => {
  await service.start('manual');
  await endRun({ status: 'succeeded', summary: 'Fine.' });
  const { lastRun } = await readSummaryStore(dataDir);
  const file = join(dataDir, 'orbit', 'activity-summary.json');
  // The earlier form is a bare summary, without the `lastRun` wrapper.
  await writeFile(file, JSON.stringify(lastRun));
  assert.deepEqual(await readSummaryStore(dataDir), {
    lastRun,
    lastRunsByTemplate: { 'orbit-general': lastRun },
  });
  await writeFile(file, '{');
  assert.deepEqual(await readSummaryStore(dataDir), { lastRun: null, lastRunsByTemplate: {} });
});
