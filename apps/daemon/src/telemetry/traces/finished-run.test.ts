import assert from 'node:assert/strict';
import { mkdtemp, rm, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { createSseResponse } from '../../http/event-stream.ts';
import { createSseErrorPayload } from '../../http/responses.ts';
import { createChatRunService } from '../../runs/run-service.ts';
import { insertConversation } from '../../store/conversations.ts';
import { openDatabase } from '../../store/database.ts';
import { upsertMessage } from '../../store/messages.ts';
import { insertProject } from '../../store/projects.ts';
import { sendJson, startFakeProvider } from '../../testing/model-provider.ts';
import { reportRunCompletedFromDaemon } from './finished-run.ts';

const SECRETS = [
  `sk-ant-${'a1'.repeat(12)}`,
  `ghp_${'b2'.repeat(18)}`,
  'ann.lee@example.com',
  '192.168.17.23',
  '4111 1111 1111 1111',
  'opaque-value-of-a-key',
];

test('the trace of a run full of secrets holds none of them', async (t) => {
  const dataDir = await mkdtemp(join(tmpdir(), 'vx-trace-'));
  const relay = await startFakeProvider((_request, response) => sendJson(response, 200, {}));
  const db = openDatabase(dataDir, { dataDir });
  t.after(async () => {
    db.close();
    await relay.stop();
    await rm(dataDir, { recursive: true, force: true });
  });
  process.env['VANTREL_TELEMETRY_RELAY_URL'] = relay.url;
  const telemetry = { metrics: true, content: true, artifactManifest: true };
  await writeFile(join(dataDir, 'app-config.json'), JSON.stringify({ telemetry }));

  const [key, token, mail, address, card, value] = SECRETS;
  const listed = [key, token, mail, address, card].join('\n');
  const header = `curl -H "x-api-key: ${value}"`;
  const settings = JSON.stringify({ 'api-key': value, hosts: `a\n${listed}` });
  const coloured = SECRETS.slice(0, 5)
    .map((secret) => `\x1b[32m${secret}\x1b[0m`)
    .join(' ');
  const text = [listed, header, settings, coloured, JSON.stringify(coloured)].join('\n');

  const now = Date.now();
  insertProject(db, { id: 'shop', name: 'Shop', createdAt: now, updatedAt: now });
  insertConversation(db, { id: 'talk', projectId: 'shop', createdAt: now, updatedAt: now });
  const producedFiles = [{ path: `${mail}.html`, kind: 'html', size: 1 }];
  upsertMessage(db, 'talk', { id: 'answer', role: 'assistant', content: text, producedFiles });

  const runs = createChatRunService({ createSseResponse, createSseErrorPayload });
  const run = runs.create({
    projectId: 'shop',
    conversationId: 'talk',
    assistantMessageId: 'answer',
  });
  run.userPrompt = text;
  run.model = key;
  const input = { file: 'config.json', content: text, lines: [settings], 'x-api-key': value };
  runs.emit(run, 'agent', { type: 'tool_use', id: 'call', name: header, input });
  runs.emit(run, 'agent', { type: 'tool_result', toolUseId: 'call', content: text });
  runs.fail(run, 'AGENT_EXECUTION_FAILED', text);

  await reportRunCompletedFromDaemon({
    db,
    dataDir,
    run,
    status: 'failed',
    endedAt: run.createdAt - 5000,
    appVersion: undefined,
  });
  const sent = JSON.stringify(relay.requests[0]?.body);
  assert.match(sent, /\[REDACTED:credit_card\]/);
  assert.deepEqual(
    SECRETS.filter((secret) => sent.includes(secret)),
    [],
  );
  const kinds = relay.requests[0]?.body.batch.map(
    ({ body }: { body: { name: string } }) => body.name,
  );
  assert.deepEqual(kinds.slice(4), ['artifact-summary', 'run-error']);
});
