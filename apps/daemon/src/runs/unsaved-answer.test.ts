/*
 * Plays four runs through the real run service and an in-memory database, each with a message that
 * a client had saved to a different extent. The service forgets a run almost at once, which
 * triggers the saving, and the messages are read back when the last run is gone.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { createSseResponse } from '../http/event-stream.ts';
import { createSseErrorPayload } from '../http/responses.ts';
import { insertConversation } from '../store/conversations.ts';
import { Database } from '../store/database.ts';
import { listMessages, upsertMessage } from '../store/messages.ts';
import { insertProject } from '../store/projects.ts';
import { migrate } from '../store/schema/migrate.ts';
import { createChatRunService } from './run-service.ts';
import { saveUnsavedAnswer } from './unsaved-answer.ts';

test('an answer whose client left is complete once its run is forgotten', async () => {
  const db = new Database(':memory:');
  migrate(db);
  const times = { createdAt: 1, updatedAt: 1 };
  insertProject(db, { id: 'p', name: 'P', ...times });
  insertConversation(db, { id: 'c', projectId: 'p', ...times });

  // Each case holds the saved fields, then the content and status expected. "Hello " is event 1
  // and "there." event 2. Empty content without an event id gets both, an id of 1 gets only the
  // second, and content without an id gets nothing added. The last message already has its final
  // status and must stay untouched.
  const cases: [object, string, string][] = [
    [{ content: '' }, 'Hello there.', 'succeeded'],
    [{ content: 'Hello ', lastRunEventId: '1' }, 'Hello there.', 'succeeded'],
    [{ content: 'Hello, my' }, 'Hello, my', 'succeeded'],
    [{ content: 'Saved.', runStatus: 'canceled', lastRunEventId: '1' }, 'Saved.', 'canceled'],
  ];
  const forgotten = Promise.withResolvers<void>();
  let remaining = cases.length;
  const runs = createChatRunService({
    createSseResponse,
    createSseErrorPayload,
    ttlMs: 1,
    onForget(run) {
      saveUnsavedAnswer(db, run);
      remaining -= 1;
      if (remaining === 0) forgotten.resolve();
    },
  });
  for (const [index, [saved]] of cases.entries()) {
    const id = `m${index}`;
    const events = [{ kind: 'text', text: 'Hello ' }];
    const message = { id, role: 'assistant', content: '', runStatus: 'running', events };
    upsertMessage(db, 'c', { ...message, ...saved });
    const run = runs.create({ assistantMessageId: id });
    for (const delta of ['Hello ', 'there.'])
      runs.emit(run, 'agent', { type: 'text_delta', delta });
    runs.finish(run, 'succeeded', 0);
  }
  // The service's own timers are unreferenced, so this one also keeps the process alive until they
  // have fired.
  const waiting = setTimeout(() => forgotten.reject(new Error('not forgotten')), 5000);
  await forgotten.promise;
  clearTimeout(waiting);

  const messages = listMessages(db, 'c');
  assert.deepEqual(
    messages.map(({ content, runStatus }) => [content, runStatus]),
    cases.map(([, content, status]) => [content, status]),
  );
  // The missed text is added as an event of its own and not merged into the saved one.
  assert.deepEqual(messages[1]?.events, [
    { kind: 'text', text: 'Hello ' },
    { kind: 'text', text: 'there.' },
  ]);
});
