/*
 * Feeds chat messages to the extraction that works by patterns and checks the entries, ids, events
 * and log records that come out. The tests share one temporary data folder, so entries written by
 * an earlier test are still there for the later ones.
 */
import assert from 'node:assert/strict';
import { mkdtemp, rm } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { after, before, test } from 'node:test';
import { type MemoryEventMap, memoryEvents } from '../events.ts';
import { readMemoryEntry } from '../store.ts';
import { extractFromMessage } from './extract-from-message.ts';
import { listExtractions } from './extraction-log.ts';

let dataDir: string;
before(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'vx-extract-'));
});
after(() => rm(dataDir, { recursive: true, force: true }));

test('statements in English and Chinese become entries', async () => {
  // The expected text has 24 characters of introduction, 175 of the message and the ellipsis,
  // which makes 200.
  const long = 'x'.repeat(450);
  // A message without descriptions must write nothing. The one with two preferences yields only
  // the first, and a preference stated twice in Chinese yields one entry. The "$&" must survive as
  // typed, though replace() gives it a meaning in a replacement string.
  const cases: [message: string, ...descriptions: string[]][] = [
    ['Please remember that all decks use 16:9', 'User asked to remember: all decks use 16:9'],
    [
      "hi\nI'm a designer. I prefer dark mode. I prefer serif.",
      'User is a designer',
      'User prefers dark mode',
    ],
    ["I'm in Berlin, working", 'User is based in Berlin'],
    ['I live in LA'],
    ['I’m a designer'],
    ["I'd like to launch in May", 'User wants to launch in May'],
    ['note to self: price is $1 or $&', 'Note: price is $1 or $&'],
    [`remember: ${long}`, `User asked to remember: ${'x'.repeat(175)}…`],
    ['我喜欢极简风格，我偏好极简风格', '用户喜欢：极简风格'],
    ['我是产品设计师，我再上海工作', '用户的身份/职业：产品设计师', '用户所在地：上海工作'],
    ['备忘：看板在 Linear', '看板在 Linear'],
    ['Make the hero calmer'],
  ];
  for (const [message, ...descriptions] of cases) {
    const written = await extractFromMessage(dataDir, message);
    // The message is passed along so that a failure names its case.
    assert.deepEqual(
      written.map(({ description }) => description),
      descriptions,
      message,
    );
  }
});

test('different facts stay apart, a repeated one stays one', async () => {
  const idOf = async (message: string) => (await extractFromMessage(dataDir, message))[0]?.id ?? '';
  // Inter is the only Latin word in both facts, and ids keep only Latin letters and digits. The
  // second fact therefore has to get another id instead of overwriting the first, and repeating it
  // must lead back to that same id.
  const heading = await idOf('记住: 标题用 Inter 字体');
  const text = await idOf('记住: 正文不要用 Inter');
  assert.equal(heading, 'feedback_inter');
  assert.notEqual(text, heading);
  assert.equal(await idOf('记住: 正文不要用 Inter'), text);
  assert.match((await readMemoryEntry(dataDir, heading))?.body ?? '', /标题用 Inter 字体/);
});

test('one change is announced for a message, and the attempt is logged', async () => {
  const changes: MemoryEventMap['change'][0][] = [];
  memoryEvents.on('change', (change) => changes.push(change));
  const written = await extractFromMessage(dataDir, 'I am an engineer. I live in Lisbon');
  // The time is removed as it differs between runs. Two entries are written, yet no upsert is
  // announced for them.
  assert.deepEqual(
    changes.map(({ at: _, ...change }) => change),
    [{ kind: 'extract', count: 2, source: 'heuristic' }],
  );
  const [attempt] = listExtractions();
  assert.deepEqual([attempt?.phase, attempt?.writtenIds], ['success', written.map(({ id }) => id)]);
  await extractFromMessage(dataDir, ' ');
  // The newest attempt comes first, and a blank message is logged with its reason too.
  assert.equal(listExtractions()[0]?.reason, 'empty-message');
});
