/*
 * Tests messages together with the conversations that hold them, since saving a message also
 * touches its conversation and a conversation reports its latest run. Each database is built by
 * one helper: migrated, with one project and the conversations named. Expected values rely on the
 * helper's fixed times of 1, which any real clock reading exceeds.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import {
  getConversation,
  insertConversation,
  listConversations,
  updateConversation,
} from './conversations.ts';
import { Database } from './database.ts';
import { failInterruptedMessages, listMessages, upsertMessage } from './messages.ts';
import { insertProject } from './projects.ts';
import { migrate } from './schema/migrate.ts';

const times = { createdAt: 1, updatedAt: 1 };

/**
 * The order matters: the tables come first, then the project, then the conversations that name it.
 */
function databaseWith(...conversationIds: string[]): Database {
  const db = new Database(':memory:');
  migrate(db);
  insertProject(db, { id: 'p', name: 'P', ...times });
  for (const id of conversationIds) insertConversation(db, { id, projectId: 'p', ...times });
  return db;
}

test('saving a message again replaces every field but keeps its place', () => {
  const db = databaseWith('c', 'other');
  const first = upsertMessage(db, 'c', {
    id: 'm1',
    role: 'assistant',
    content: 'draft',
    runStatus: 'running',
    events: [],
    feedback: '',
    startedAt: 5,
  });
  // An empty list is stored and comes back, whereas the empty feedback text is stored as NULL and
  // its field is missing.
  assert.deepEqual(first.events, []);
  assert.equal('feedback' in first, false);
  upsertMessage(db, 'c', { id: 'm2', role: 'user', content: 'next' });

  // The known id stays in conversation c, although this call names another. Run status, events and
  // start time are gone because the new version lacks them.
  const again = upsertMessage(db, 'other', { id: 'm1', role: 'assistant', content: 'done' });
  assert.deepEqual(again, {
    id: 'm1',
    role: 'assistant',
    content: 'done',
    createdAt: first.createdAt,
  });
  assert.deepEqual(
    listMessages(db, 'c').map((message) => message.id),
    ['m1', 'm2'],
  );
  // The conversation named in the call is the one touched, even though the message lives
  // elsewhere.
  assert.ok((getConversation(db, 'other')?.updatedAt ?? 0) > 1);
});

test('a message that cannot be stored leaves its conversation as it was', () => {
  const db = databaseWith('c');
  // The missing content is passed on as NULL, so the table's own constraint refuses it.
  const fromRequest = JSON.parse('{ "id": "m", "role": "user" }');
  assert.throws(() => upsertMessage(db, 'c', fromRequest), /NOT NULL constraint failed/);
  const message = { id: 'm', role: 'user', content: '' };
  assert.throws(() => upsertMessage(db, 'missing', message), /FOREIGN KEY constraint failed/);
  // Still updatedAt 1: a failed save doesn't mark the conversation as changed.
  assert.deepEqual(listConversations(db, 'p'), [
    { id: 'c', projectId: 'p', title: null, ...times },
  ]);
});

test('the latest run is that of the last message with a run status', () => {
  const usage = (durationMs: unknown) => [{ kind: 'usage', durationMs }, { kind: 'text' }, null];
  // Each pair holds the run's fields and the summary expected. An end of 400 before a start of
  // 1000 gives 0, not -600. With no end time, the usage event's 5300 counts, and its -20 is raised
  // to 0. A duration given as text, or events that aren't a list, give no duration.
  const cases = [
    [
      { startedAt: 1000, endedAt: 400 },
      { startedAt: 1000, endedAt: 400, durationMs: 0 },
    ],
    [
      { startedAt: 7, events: usage(5300) },
      { startedAt: 7, durationMs: 5300 },
    ],
    [{ events: usage(-20) }, { durationMs: 0 }],
    [{ events: usage('12') }, {}],
    [{ events: {} }, {}],
  ];
  for (const [run, summary] of cases) {
    const db = databaseWith('c');
    const answer = { role: 'assistant', content: '' };
    upsertMessage(db, 'c', { id: '1', ...answer, runStatus: 'failed', startedAt: 1, endedAt: 9 });
    upsertMessage(db, 'c', { id: '2', ...answer, runStatus: 'succeeded', ...run });
    // The last message has no run status, so the summary must come from the one before it and not
    // from the failed first run.
    upsertMessage(db, 'c', { id: '3', ...answer });
    const expected = { status: 'succeeded', ...summary };
    assert.deepEqual(getConversation(db, 'c')?.latestRun, expected);
    assert.deepEqual(listConversations(db, 'p')[0]?.latestRun, expected);
  }
});

test('a conversation keeps its title until a patch names one', () => {
  const db = databaseWith('c');
  assert.equal(updateConversation(db, 'c', { title: 'Hero' })?.title, 'Hero');
  const touched = updateConversation(db, 'c', { updatedAt: 7 });
  assert.deepEqual([touched?.title, touched?.updatedAt], ['Hero', 7]);
  // Null is a title that the patch names, so it clears the old one; leaving the title out keeps
  // it.
  assert.equal(updateConversation(db, 'c', { title: null })?.title, null);
});

test('runs that an earlier daemon left behind end as failed, at their own time', () => {
  const db = databaseWith('c');
  const statuses = ['queued', 'starting', 'running', 'succeeded', undefined];
  for (const [index, runStatus] of statuses.entries()) {
    // Only the message at index 1 has no start time, to reach the fallback to its creation time.
    const times = index === 1 ? {} : { startedAt: 5 };
    upsertMessage(db, 'c', { id: `${index}`, role: 'assistant', content: '', runStatus, ...times });
  }
  // Queued, starting and running are the three that change; the finished run and the message
  // without a run stay untouched.
  assert.equal(failInterruptedMessages(db), 3);
  const messages = listMessages(db, 'c');
  assert.deepEqual(
    messages.map((message) => message.runStatus),
    ['failed', 'failed', 'failed', 'succeeded', undefined],
  );
  // The end is the start time 5, or the creation time where no start is known, and not the moment
  // of the cleanup.
  assert.deepEqual(
    messages.map((message) => message.endedAt),
    [5, messages[1]?.createdAt, 5, undefined, undefined],
  );
});
