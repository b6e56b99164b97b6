/*
 * Tests the store with its neighbours, from ids and entry files through the index to the finished
 * prompt text, on the real file system. Each test gets an empty data folder of its own, so none
 * depends on another. Many checks go through `composeMemoryBody`, because an entry counts only if
 * its file can be read and its index line still parses as a link.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterEach, beforeEach, test } from 'node:test';
import { readMemoryConfig, writeMemoryConfig } from './config.ts';
import { deriveMemoryId } from './entry.ts';
import { memoryDir } from './folder.ts';
import { composeMemoryBody } from './prompt-block.ts';
import {
  deleteMemoryEntry,
  listMemoryEntries,
  readMemoryEntry,
  readMemoryIndex,
  upsertMemoryEntry,
  writeMemoryIndex,
} from './store.ts';

let dataDir: string;
beforeEach(async () => {
  dataDir = await mkdtemp(join(tmpdir(), 'vx-memory-'));
});
afterEach(() => rm(dataDir, { recursive: true, force: true }));

const inFolder = (name: string) => join(memoryDir(dataDir), name);

test('ids are made from names', () => {
  assert.equal(deriveMemoryId('user', 'Prefers dark mode'), 'user_prefers_dark_mode');
  // Nothing in this name can stand in an id, nor in the Chinese one below; each still gets a
  // distinct and repeatable one.
  assert.equal(deriveMemoryId('feedback', '!!!'), 'feedback_nckr8de');
  assert.equal(deriveMemoryId('user', '简洁'), 'user_n1i8imd6');
  // The name's part is cut to 48 characters: 47 times x, then the underscore made from the space,
  // while `yz` falls away.
  assert.equal(deriveMemoryId('user', `${'x'.repeat(47)} yz`), `user_${'x'.repeat(47)}_`);
});

test('every odd text survives writing, reading and the way to the prompt', async () => {
  // Each text is awkward somewhere on the way: quotes and backslashes need escaping, `2024`,
  // `true` and `~` would read as other types in YAML, `---` looks like the border of the front
  // matter, brackets can end the link's text, and `$&` has a meaning in `String.replace`.
  const texts = [
    '"Save" not "Submit"',
    "'Tone'",
    '"',
    'C:\\new "x"\\',
    '2024',
    'true',
    '~',
    '[WIP] header]',
    '|-',
    '---',
    '# not: a comment',
    '简洁 — 不要 "花哨" 🎨',
    '$& $1 $$',
  ];
  for (const text of texts) {
    const { id } = await upsertMemoryEntry(dataDir, {
      type: 'feedback',
      name: text,
      description: text,
      body: text,
    });
    const entry = await readMemoryEntry(dataDir, id);
    assert.deepEqual([entry?.name, entry?.description], [text, text]);
    // The file ends with a newline, which belongs to the body when it is read back.
    assert.equal(entry?.body, `${text}\n`);
    // An edit that changes nothing changes nothing.
    const file = await readFile(inFolder(`${id}.md`), 'utf8');
    // Saves the entry with the body as read, so the newline at its end must not double.
    await upsertMemoryEntry(dataDir, entry);
    assert.equal(await readFile(inFolder(`${id}.md`), 'utf8'), file);
  }
  const block = await composeMemoryBody(dataDir);
  for (const text of texts) assert.ok(block.includes(`- **${text}** — ${text}\n  ${text}`), text);
  // Each text was saved twice but holds one line, since the second save replaces the line with the
  // same target.
  assert.equal((await readMemoryIndex(dataDir)).match(/^- /gm)?.length, texts.length);
});

test('line breaks in titles neither break the file nor hide the entry', async () => {
  const { id } = await upsertMemoryEntry(dataDir, {
    type: 'user',
    name: 'a\r\nb',
    description: 'c\u2028d\re\n---',
    body: 'x',
  });
  // CRLF, a lone CR, LF and U+2028 each become one space, or the title would spill over its line.
  assert.match(await composeMemoryBody(dataDir), /\*\*a b\*\* — c d e ---\n {2}x/);
  assert.equal(id, 'user_a_b');
});

test('another entry whose id would be the same gets a file of its own', async () => {
  const save = (name: string) => upsertMemoryEntry(dataDir, { type: 'user', name, body: name });
  assert.equal((await save('标题 Inter')).id, 'user_inter');
  // Both names shorten to `user_inter`. The file there has a different name, so this one gets a
  // suffix made from its text, and saving it again leads to the same suffix.
  const other = await save('正文 Inter');
  assert.notEqual(other.id, 'user_inter');
  assert.equal((await save('正文 Inter')).id, other.id);
  // Names are compared trimmed and in lower case, so this is still the first entry.
  assert.equal((await save('标题 inter ')).id, 'user_inter');
  assert.equal((await listMemoryEntries(dataDir)).length, 2);
  // One character over the limit of 96. The form is valid, so the id is refused instead of being
  // replaced by a derived one.
  await assert.rejects(
    upsertMemoryEntry(dataDir, { id: 'a'.repeat(97), type: 'user', name: 'x' }),
    /invalid memory id/,
  );
  await assert.rejects(upsertMemoryEntry(dataDir, { type: 'mood', name: 'x' }), /valid `type`/);
});

test('an entry added by hand is read as it is; the index decides what prompts say', async () => {
  await upsertMemoryEntry(dataDir, { type: 'feedback', name: 'Tone', body: 'Keep copy short.' });
  // Without front matter, the id serves as name and the type is `user`.
  await writeFile(inFolder('role.md'), 'Designs a mobile app.\n\nPrefers muted colours.\n');
  // Front matter that can't be parsed: the listing leaves this file out and still gives the
  // others.
  await writeFile(inFolder('broken.md'), '---\na:\n  - b: 1\n- x\n  c: 2\nd\n---\n');
  // Only lines that start with `-` count as links, so the one with `*` is the user's own text and
  // must outlast the changes below.
  await writeMemoryIndex(
    dataDir,
    'Mine\r\n- [Tone](feedback_tone.md)\n- [Role](role.md) — who\n* [x](y.md)',
  );
  assert.equal(
    await composeMemoryBody(dataDir),
    '### User\n- **role** — (no description)\n  Designs a mobile app.\n  \n  Prefers muted colours.\n\n### Feedback\n- **Tone** — (no description)\n  Keep copy short.',
  );
  // The line is replaced where it stands, "who" giving way to "new", and the CRLF breaks become
  // LF.
  await upsertMemoryEntry(dataDir, { id: 'role', type: 'user', name: 'Role', description: 'new' });
  assert.equal(
    await readMemoryIndex(dataDir),
    'Mine\n- [Tone](feedback_tone.md)\n- [Role](role.md) — new\n* [x](y.md)',
  );
  await deleteMemoryEntry(dataDir, 'role');
  // This is no entry id, so no file is removed, and the call ends without an error.
  await deleteMemoryEntry(dataDir, '../../outside');
  assert.equal(await readMemoryIndex(dataDir), 'Mine\n- [Tone](feedback_tone.md)\n* [x](y.md)');
  await writeMemoryConfig(dataDir, { enabled: false });
  assert.equal(await composeMemoryBody(dataDir), '');
});

test('writes at the same time lose no line of the index', async () => {
  const names = Array.from({ length: 20 }, (_, number) => `fact ${number}`);
  // Each save reads the index, adds its line and writes the whole text back. If the 20 didn't take
  // turns, later writes would erase lines of earlier ones.
  await Promise.all(
    names.map((name) => upsertMemoryEntry(dataDir, { type: 'user', name, body: name })),
  );
  const block = await composeMemoryBody(dataDir);
  for (const name of names) assert.ok(block.includes(`**${name}**`), name);
});

test('the configuration with its key is for its owner only', async () => {
  // The key gets trimmed, the blank model and the unknown field are dropped, and `enabled`, not
  // given, reads as true.
  const extraction = { provider: 'openai', apiKey: ' sk-1 ', model: ' ', other: 1 };
  await writeMemoryConfig(dataDir, { extraction });
  // The mask removes the file type bits of `mode` and leaves the permissions.
  assert.equal((await stat(inFolder('.config.json'))).mode & 0o777, 0o600);
  assert.equal((await stat(memoryDir(dataDir))).mode & 0o777, 0o700);
  const stored = { enabled: true, extraction: { provider: 'openai', apiKey: 'sk-1' } };
  assert.deepEqual(await readMemoryConfig(dataDir), stored);
  // Edited by hand into nonsense: `"no"` is no boolean, so memory stays on, and an unknown
  // provider reads as no setting at all.
  await writeFile(inFolder('.config.json'), '{"enabled":"no","extraction":{"provider":"mistral"}}');
  assert.deepEqual(await readMemoryConfig(dataDir), { enabled: true, extraction: null });
});
