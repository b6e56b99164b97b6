/*
 * Tests the joining of events on plain lists, then a whole export from a database in memory to a
 * temporary folder. The stored rows are chosen to be awkward: conversations inserted out of order,
 * incomplete references and events that are not valid JSON. The lock is tested last, on the folder
 * that the first export has filled.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, utimes, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { insertConversation } from '../../../store/conversations.ts';
import { Database } from '../../../store/database.ts';
import { upsertMessage } from '../../../store/messages.ts';
import { insertProject } from '../../../store/projects.ts';
import { migrate } from '../../../store/schema/migrate.ts';
import { coalesceBlocks } from './blocks.ts';
import { exportProjectTranscript, TranscriptExportLockedError } from './export-transcript.ts';

test('streamed events become the blocks that a reader sees', () => {
  const text = (value: string) => ({ kind: 'text', text: value });
  const thinking = (value: string) => ({ kind: 'thinking', text: value });
  // In the first case null and a piece without text stand between `Hel` and `lo` and must not
  // split the word. The next two differ in what lies between the thoughts: `usage` lets them join,
  // a thinking status does not.
  const cases: [events: unknown[], blocks: unknown[]][] = [
    [
      [text('Hel'), null, { kind: 'text' }, text('lo'), thinking('hmm'), text('!')],
      [
        { type: 'text', text: 'Hello' },
        { type: 'thinking', thinking: 'hmm' },
        { type: 'text', text: '!' },
      ],
    ],
    [
      [thinking('a'), { kind: 'usage' }, thinking('b'), { kind: 'status', label: 'thinking' }],
      [{ type: 'thinking', thinking: 'ab' }],
    ],
    [
      [thinking('a'), { kind: 'status', label: 'thinking' }, thinking('b')],
      [
        { type: 'thinking', thinking: 'a' },
        { type: 'thinking', thinking: 'b' },
      ],
    ],
    [
      [text('x'), { kind: 'tool_use', id: 't', name: 'Read' }, text('')],
      [
        { type: 'text', text: 'x' },
        { type: 'tool_use', id: 't', name: 'Read', input: null },
      ],
    ],
    [
      [{ kind: 'tool_result', toolUseId: 't', content: 42, isError: 0 }],
      [{ type: 'tool_result', toolUseId: 't', content: '42', isError: false }],
    ],
  ];
  for (const [events, blocks] of cases) assert.deepEqual(coalesceBlocks(events), blocks);
});

test('a transcript holds every message; a lock left behind does not block it for good', async (t) => {
  const root = await mkdtemp(join(tmpdir(), 'vx-transcript-'));
  t.after(() => rm(root, { recursive: true }));
  const db = new Database(':memory:');
  migrate(db);
  const at = (time: number) => ({ createdAt: time, updatedAt: time });
  // The linked folder must not steer the export; the file is expected below `root` all the same.
  insertProject(db, { id: 'p', name: 'P', metadata: { baseDir: '/elsewhere' }, ...at(1) });
  // Inserted first but created second, so the expected order can only come from the creation time.
  insertConversation(db, { id: 'later', projectId: 'p', ...at(2) });
  insertConversation(db, { id: 'first', projectId: 'p', title: 'Größe', ...at(1) });
  // `b.png` has no name or kind and is dropped, which leaves an attachment count of 1. The label 7
  // is no text and comes out empty, but its comment is kept.
  upsertMessage(db, 'first', {
    id: 'm1',
    role: 'user',
    content: 'Look',
    attachments: [{ path: 'a.png', name: 'a', kind: 'image', size: 3 }, { path: 'b.png' }],
    commentAttachments: [{ id: 'c', filePath: 'x.html', label: 7 }],
  });
  upsertMessage(db, 'first', { id: 'm2', role: 'assistant', content: 'Done', events: [] });
  // Puts broken JSON straight into the column, so that the export has to warn and use the content
  // `Done`.
  db.run("UPDATE messages SET events_json = '[{' WHERE id = 'm2'");
  const warn = t.mock.method(console, 'warn', () => {});

  // A fixed clock lets the header be compared as a whole line.
  const options = { now: () => new Date(0) };
  const exported = await exportProjectTranscript(db, root, 'p', options);
  const text = await readFile(join(root, 'p', '.transcript.jsonl'), 'utf8');
  // Bytes differ from characters here: `Größe` has five characters but takes seven bytes.
  assert.equal(exported.bytesWritten, Buffer.byteLength(text));
  assert.match(String(warn.mock.calls[0]?.arguments[0]), /message m2 .* non-null but malformed;/);
  const lines = text.trimEnd().split('\n');
  assert.equal(
    lines[0],
    '{"kind":"header","schemaVersion":2,"projectId":"p","exportedAt":"1970-01-01T00:00:00.000Z","conversationCount":2,"messageCount":2,"attachmentCount":1,"commentAttachmentCount":1,"attachmentsInlined":false}',
  );
  assert.match(
    lines[1] ?? '',
    /^\{"kind":"conversation","id":"first","title":"Größe","createdAt":1,"updatedAt":\d+\}$/,
  );
  const [, , m1, m2, later] = lines.map((line) => JSON.parse(line));
  assert.deepEqual(m1.attachments, [{ path: 'a.png', name: 'a', kind: 'image', size: 3 }]);
  assert.deepEqual(m1.commentAttachments, [
    { id: 'c', filePath: 'x.html', label: '', comment: '' },
  ]);
  assert.deepEqual(m2.blocks, [{ type: 'text', text: 'Done' }]);
  assert.equal('attachments' in m2, false);
  assert.equal(later.id, 'later');

  const lock = join(root, 'p', '.transcript.lock');
  await writeFile(lock, '');
  const again = () => exportProjectTranscript(db, root, 'p', options);
  await assert.rejects(again, TranscriptExportLockedError);
  // `utimes` counts in seconds. The lock is now 360 seconds old, beyond the limit of 300, so the
  // next export takes it over.
  const sixMinutesAgo = Date.now() / 1000 - 360;
  await utimes(lock, sixMinutesAgo, sixMinutesAgo);
  await again();
  // Neither the lock nor a temporary file may remain.
  assert.deepEqual(await readdir(join(root, 'p')), ['.transcript.jsonl']);
});
