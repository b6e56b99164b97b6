/*
 * Tests projects together with the stores around them, each time on a migrated SQLite database in
 * memory. It covers how patches merge, what a project's deletion takes along, how templates are
 * saved again, and the two queries that derive a project's state from its messages. Messages are
 * saved through the store, and some have their times set by SQL afterwards, because those queries
 * depend on exact order.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { insertConversation } from './conversations.ts';
import { Database } from './database.ts';
import { upsertMessage } from './messages.ts';
import { listLatestProjectRunStatuses, listProjectsAwaitingInput } from './project-status.ts';
import { deleteProject, getProject, insertProject, updateProject } from './projects.ts';
import { insertRoutine, insertRoutineRun, listRoutineRuns } from './routines.ts';
import { migrate } from './schema/migrate.ts';
import { findTemplateByNameAndProject, insertTemplate, updateTemplate } from './templates.ts';

const times = { createdAt: 1, updatedAt: 1 };

/**
 * Every call gives a separate database, so tests and cases can reuse the same ids without
 * clashing.
 */
function databaseWith(...projectIds: string[]): Database {
  const db = new Database(':memory:');
  migrate(db);
  for (const id of projectIds) insertProject(db, { id, name: id, ...times });
  return db;
}

test('a patch replaces what it carries, metadata whole; an empty one only moves the time', () => {
  const db = databaseWith();
  const metadata = { kind: 'deck', baseDir: '/x' };
  const made = insertProject(db, { id: 'p', name: 'One', skillId: 's', metadata, ...times });
  // skillId and designSystemId appear even when null, whereas pendingPrompt and the other unset
  // fields are missing altogether; deepEqual from the strict module tells the two apart.
  assert.deepEqual(made, {
    id: 'p',
    name: 'One',
    skillId: 's',
    designSystemId: null,
    metadata,
    ...times,
  });
  // No time in the patch means the current one, which is far above the 1 it was made with.
  // Resetting it shows that nothing else moved.
  const touched = updateProject(db, 'p', {});
  assert.ok(touched && touched.updatedAt > 1);
  assert.deepEqual({ ...touched, updatedAt: 1 }, made);

  // The new metadata has no baseDir, and the old one must not shine through: the object is
  // replaced, not merged.
  const patch = { skillId: null, metadata: { kind: 'page' }, updatedAt: 5 };
  assert.deepEqual(updateProject(db, 'p', patch), { ...made, ...patch });

  // Metadata that can't be parsed reads as absent, and the project can still be loaded.
  db.run("UPDATE projects SET metadata_json = '{broken'");
  assert.equal('metadata' in (getProject(db, 'p') ?? {}), false);
  assert.equal(updateProject(db, 'missing', {}), null);
});

test('deleting a project takes its conversations along, not its templates and routine runs', () => {
  const db = databaseWith('p');
  insertConversation(db, { id: 'c', projectId: 'p', ...times });
  upsertMessage(db, 'c', { id: 'm', role: 'user', content: 'hi' });
  insertTemplate(db, { id: 't', name: 'T', sourceProjectId: 'p', createdAt: 1 });
  const schedule = { scheduleKind: 'daily', scheduleValue: '09:00', projectMode: 'reuse' };
  insertRoutine(db, { id: 'r', name: 'R', prompt: '', ...schedule, enabled: true, ...times });
  const run = { trigger: 'manual', status: 'succeeded', agentRunId: 'a', startedAt: 1 };
  // The run names both the project and the conversation that are about to go, yet it must outlive
  // them.
  insertRoutineRun(db, { id: 'x', routineId: 'r', projectId: 'p', conversationId: 'c', ...run });
  deleteProject(db, 'p');
  // Messages hang off the conversation and not directly off the project, so an empty table shows
  // that the deletion went down both levels.
  assert.deepEqual(db.all('SELECT id FROM messages'), []);
  assert.ok(findTemplateByNameAndProject(db, 'T', 'p'));
  assert.equal(listRoutineRuns(db, 'r').length, 1);
});

test('saving a template again replaces description and files only', () => {
  const db = databaseWith();
  const files = [{ name: 'a.html', content: '<p>' }];
  insertTemplate(db, { id: 't', name: 'T', description: 'old', createdAt: 1 });
  // The null description clears the old one, so the key is gone from the result, while name and
  // creation time stay.
  assert.deepEqual(updateTemplate(db, 't', { description: null, files }), {
    id: 't',
    name: 'T',
    files,
    createdAt: 1,
  });
});

test('the status of a project is that of the run that ended last', () => {
  const db = databaseWith('a', 'b', 'silent');
  // In both projects the message saved first ended at 900 and the second only started at 800. The
  // later time wins, not the later save, so the 'odd' status doesn't show.
  for (const id of ['a', 'b']) {
    insertConversation(db, { id, projectId: id, ...times });
    const message = { role: 'assistant', content: '' };
    upsertMessage(db, id, { id: `${id}1`, ...message, runStatus: 'failed', endedAt: 900 });
    upsertMessage(db, id, { id: `${id}2`, ...message, runStatus: 'odd', startedAt: 800 });
  }
  // This message has neither an end nor a start, so its creation time of 950 counts and beats 900.
  // Its 'cancelled' must come out with the contract's spelling.
  upsertMessage(db, 'b', { id: 'b3', role: 'assistant', content: '', runStatus: 'cancelled' });
  db.run("UPDATE messages SET created_at = 950, run_id = 'r' WHERE id = 'b3'");
  // The project 'silent' has no run message and therefore no entry at all. A runId appears only
  // where the message has one.
  assert.deepEqual(Object.fromEntries(listLatestProjectRunStatuses(db)), {
    a: { value: 'failed', updatedAt: 900 },
    b: { value: 'canceled', updatedAt: 950, runId: 'r' },
  });
});

test('a project awaits input until a user message follows its newest question form', () => {
  // The capitals are deliberate: SQLite's LIKE ignores the case of ASCII letters, so this still
  // matches the lower-case pattern in the query.
  const form = 'Pick one: <Question-Form id="x">';
  // Each message: conversation, role, content, created at.
  const cases: [string, boolean, [string, string, string, number][]][] = [
    ['a form', true, [['c', 'assistant', form, 1]]],
    ['quoted by the user', false, [['c', 'user', form, 1]]],
    [
      'answered in the same instant',
      false,
      [
        ['c', 'assistant', form, 1],
        ['c', 'user', 'A', 1],
      ],
    ],
    [
      'answered elsewhere',
      true,
      [
        ['c', 'assistant', form, 1],
        ['d', 'user', 'A', 2],
      ],
    ],
    [
      'followed by the agent',
      true,
      [
        ['c', 'assistant', form, 1],
        ['c', 'assistant', 'ok', 2],
      ],
    ],
    [
      'an older form left open',
      false,
      [
        ['c', 'assistant', form, 1],
        ['d', 'assistant', form, 2],
        ['d', 'user', 'A', 3],
      ],
    ],
  ];
  for (const [name, awaits, messages] of cases) {
    const db = databaseWith('p');
    for (const id of ['c', 'd']) insertConversation(db, { id, projectId: 'p', ...times });
    // The creation time is set after the save so that each case controls it exactly; the order of
    // saving gives the positions that break ties.
    for (const [index, [conversation, role, content, createdAt]] of messages.entries()) {
      upsertMessage(db, conversation, { id: `m${index}`, role, content });
      db.run('UPDATE messages SET created_at = ? WHERE id = ?', createdAt, `m${index}`);
    }
    assert.equal(listProjectsAwaitingInput(db).has('p'), awaits, name);
  }
});
