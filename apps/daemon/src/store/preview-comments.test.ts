/*
 * Runs the preview comment store and the tab store against a SQLite database held in memory, so
 * the SQL constraints are tested along with the code. A freshly migrated database with one project
 * and two conversations is built before each test, so nothing carries over. The second
 * conversation shows that a comment can be reached only through the conversation it was made in.
 */
import assert from 'node:assert/strict';
import { beforeEach, test } from 'node:test';
import { insertConversation } from './conversations.ts';
import { Database } from './database.ts';
import {
  deletePreviewComment,
  listPreviewComments,
  updatePreviewCommentStatus,
  upsertPreviewComment,
} from './preview-comments.ts';
import { insertProject } from './projects.ts';
import { migrate } from './schema/migrate.ts';
import { listTabs, setTabs } from './tabs.ts';

const target = { filePath: 'a.html', elementId: 'e1', selector: '#hero', label: 'Hero' };
let db: Database;

beforeEach(() => {
  db = new Database(':memory:');
  migrate(db);
  const times = { createdAt: 1, updatedAt: 1 };
  insertProject(db, { id: 'p', name: 'P', ...times });
  for (const id of ['c', 'd']) insertConversation(db, { id, projectId: 'p', ...times });
});

test('an element has one comment in a conversation; saving it again opens it anew', () => {
  const first = upsertPreviewComment(db, 'p', 'c', {
    note: ' bigger ',
    target: {
      ...target,
      text: `Our\n\t${'story '.repeat(100)}`,
      position: { x: 10.5, y: -3.5, width: '9' },
    },
  });
  // The id is "cmt_" and the first eight hex digits of a random UUID.
  assert.match(first.id, /^cmt_[0-9a-f]{8}$/);
  assert.equal(first.note, 'bigger');
  // Line break and tab fold into one space, and then 160 characters are kept: "Our " takes 4, and
  // 26 times "story " takes the other 156. The cut comes after the trim, so the last space stays.
  assert.equal(first.text, `Our ${'story '.repeat(26)}`);
  // Math.round takes halves upwards, so 10.5 gives 11 and -3.5 gives -3. The string '9' is not
  // parsed and counts as 0, like the missing height.
  assert.deepEqual(first.position, { x: 11, y: -3, width: 0, height: 0 });
  assert.deepEqual([first.selectionKind, 'memberCount' in first], ['element', false]);

  // The id exists but belongs to conversation c, so through d nothing is changed.
  assert.equal(updatePreviewCommentStatus(db, 'p', 'd', first.id, 'resolved'), null);
  assert.equal(updatePreviewCommentStatus(db, 'p', 'c', first.id, 'resolved')?.status, 'resolved');
  // The same file and element in the same conversation hit the existing row, which keeps its id
  // and creation time.
  const again = upsertPreviewComment(db, 'p', 'c', { note: 'smaller', target });
  assert.deepEqual(
    [again.id, again.createdAt, again.note, again.status],
    [first.id, first.createdAt, 'smaller', 'open'],
  );
  // The conversation is part of the key, so the same element gets a row of its own in d.
  upsertPreviewComment(db, 'p', 'd', { note: 'mine', target });
  assert.equal(listPreviewComments(db, 'p', 'c').length, 1);
  assert.equal(deletePreviewComment(db, 'p', 'd', first.id), false);
  assert.equal(deletePreviewComment(db, 'p', 'c', first.id), true);
});

test('a comment on a group counts its members', () => {
  const pod = { ...target, selectionKind: 'pod' };
  const member = { elementId: 'm', selector: '#m', label: 'M' };
  // The junk entry is no record and is dropped; the one member left outweighs the count of 9 that
  // was sent.
  const withMembers = { ...pod, podMembers: [member, 'junk'], memberCount: 9 };
  const stored = upsertPreviewComment(db, 'p', 'c', { note: 'n', target: withMembers });
  assert.deepEqual([stored.memberCount, stored.podMembers?.[0]?.label], [1, 'M']);
  const empty = upsertPreviewComment(db, 'p', 'c', {
    note: 'n',
    target: { ...pod, memberCount: 2.6 },
  });
  // Without members the sent count is used, rounded from 2.6 to 3. The list is stored as an empty
  // array, so it reads back as one instead of being absent.
  assert.deepEqual([empty.memberCount, empty.podMembers], [3, []]);
});

test('an incomplete comment is refused in words for the client, before anything is written', () => {
  const pod = { ...target, selectionKind: 'pod', podMembers: [{ elementId: 'm', selector: '#m' }] };
  // The note is checked before the target, and filePath is the first of the target's texts, which
  // decides the message when several are missing.
  const cases: [unknown, string][] = [
    [undefined, 'comment note required'],
    [{ note: '  ', target: {} }, 'comment note required'],
    [{ note: 'n' }, 'filePath required'],
    [{ note: 'n', target: { ...target, label: ' ' } }, 'label required'],
    [{ note: 'n', target: pod }, 'podMember.label required'],
  ];
  for (const [input, message] of cases) {
    assert.throws(() => upsertPreviewComment(db, 'p', 'c', input), { message });
  }
  assert.throws(() => updatePreviewCommentStatus(db, 'p', 'c', 'x', 'done'), {
    message: 'invalid comment status',
  });
  assert.throws(() => upsertPreviewComment(db, 'p', 'gone', { note: 'n', target }), /FOREIGN KEY/);
  assert.deepEqual(db.all('SELECT id FROM preview_comments'), []);
});

test('tabs are replaced together or not at all', () => {
  const stored = { tabs: ['b', 'a', 'c'], active: 'a' };
  assert.deepEqual(setTabs(db, 'p', ['b', 'a', 'c'], 'a'), stored);
  // The doubled name fails while the new tabs are being written; the old ones must still be there
  // afterwards.
  assert.throws(() => setTabs(db, 'p', ['x', 'x'], 'x'), /constraint failed/);
  assert.deepEqual(listTabs(db, 'p'), stored);
  // An active tab that is not among the tabs is stored as none.
  assert.deepEqual(setTabs(db, 'p', ['a'], 'gone'), { tabs: ['a'], active: null });
});
