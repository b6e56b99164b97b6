/*
 * Exercises the project routes through one test daemon that the whole file shares, and checks the
 * answers together with the files and streams behind them. Since database and folders outlive each
 * test, the tests use ids of their own; repeating one would break the unique constraint. The
 * linked-project test also writes to the database directly, to set up a state that the create
 * route refuses.
 */
import assert from 'node:assert/strict';
import { mkdir, readdir, realpath, symlink, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { after, before, test } from 'node:test';
import { startTestDaemon, type TestDaemon } from '../testing/daemon.ts';

let daemon: TestDaemon;
before(async () => {
  daemon = await startTestDaemon();
});
after(() => daemon.stop());

// biome-ignore lint/suspicious/noExplicitAny: each test knows the form of the answers it asks for
const api = (method: string, path: string, body?: unknown) => daemon.api<any>(method, path, body);

/**
 * A failed creation stops the test here with the answer's body as the message. `more` is spread
 * last, so a test can replace the default name, as 'shop' does.
 */
async function newProject(id: string, more: Record<string, unknown> = {}) {
  const { status, body } = await api('POST', '/api/projects', { id, name: id, ...more });
  assert.equal(status, 200, JSON.stringify(body));
  return body;
}

test('a project is created with a first conversation, listed, changed and removed', async () => {
  // The name shows the trimming, and 5000 characters sit exactly on the limit.
  const { project, conversationId } = await newProject('shop', {
    name: '  Shop ',
    skipDiscoveryBrief: true,
    customInstructions: 'x'.repeat(5000),
  });
  assert.equal(project.name, 'Shop');
  assert.deepEqual(project.metadata, { skipDiscoveryBrief: true });
  const found = await api('GET', '/api/projects/shop');
  assert.equal(found.body.resolvedDir, join(daemon.dataDir, 'projects', 'shop'));
  const listed = await api('GET', `/api/projects/shop/conversations`);
  assert.equal(listed.body.conversations[0].id, conversationId);
  const direct = await api('GET', `/api/conversations/${conversationId}`);
  assert.equal(direct.body.conversation.projectId, 'shop');

  // The id in the body has no effect, because the patch is built from named fields and id isn't
  // among them.
  const changed = await api('PATCH', '/api/projects/shop', { skillId: 'deck', id: 'other' });
  assert.deepEqual([changed.body.project.id, changed.body.project.skillId], ['shop', 'deck']);
  // Gives the project a file on disk, so that the later look into the projects folder has
  // something whose removal it can prove.
  await api('POST', '/api/projects/shop/files', { name: 'a.html', content: 'x' });
  assert.deepEqual((await api('DELETE', '/api/projects/shop')).body, { ok: true });
  assert.equal((await api('GET', '/api/projects/shop')).status, 404);
  assert.equal((await api('GET', `/api/conversations/${conversationId}`)).status, 404);
  assert.ok(!(await readdir(join(daemon.dataDir, 'projects'))).includes('shop'));
  // Removing a project twice is no error: the second request finds nothing and still answers 200.
  assert.equal((await api('DELETE', '/api/projects/shop')).status, 200);
});

test('what a project may not be is refused with a reason', async () => {
  await newProject('taken');
  const byImport = 'can only be set via POST /api/import/folder';
  // Each case spoils one field of an otherwise valid project. The taken id is the odd one: it
  // passes the input checks and fails at the insert, so the store's own error text comes through.
  // An id of 129 characters is refused for its length.
  const cases: [Record<string, unknown>, string][] = [
    [{ id: 'a b' }, 'invalid project id'],
    [{ id: 'x'.repeat(129) }, 'invalid project id'],
    [{ id: '..' }, 'invalid project id'],
    [{ id: 'taken' }, 'Error: UNIQUE constraint failed: projects.id'],
    [{ name: ' ' }, 'name required'],
    [{ metadata: { baseDir: null } }, `baseDir ${byImport}`],
    [{ metadata: { fromTrustedPicker: true } }, `fromTrustedPicker ${byImport}`],
    [{ customInstructions: 5 }, 'customInstructions must be a string or null'],
    [{ customInstructions: 'x'.repeat(5001) }, 'customInstructions exceeds 5 000 character limit'],
    [{ skipDiscoveryBrief: 'yes' }, 'skipDiscoveryBrief must be a boolean'],
  ];
  for (const [fault, message] of cases) {
    // `fault` comes last so that it overrides the valid id or name.
    const answer = await api('POST', '/api/projects', { id: 'new', name: 'New', ...fault });
    assert.deepEqual([answer.status, answer.body.error.message], [400, message]);
  }
});

test('a linked project keeps its folder whatever a client saves', async () => {
  const folder = join(daemon.folder, 'site');
  await mkdir(folder);
  await writeFile(join(folder, 'index.html'), 'mine');
  await newProject('linked');
  const stored = { baseDir: folder, importedFrom: 'folder' };
  // The create route refuses baseDir, so the row is made to look imported by writing its metadata
  // straight into the daemon's database.
  const db = new DatabaseSync(join(daemon.dataDir, 'app.sqlite'));
  db.prepare("UPDATE projects SET metadata_json = ? WHERE id = 'linked'").run(
    JSON.stringify(stored),
  );
  db.close();

  const patch = (metadata: unknown) => api('PATCH', '/api/projects/linked', { metadata });
  // New metadata replaces the old, yet the folder and its origin come back although the client
  // sent neither.
  assert.deepEqual((await patch({ kind: 'deck' })).body.project.metadata, {
    kind: 'deck',
    ...stored,
  });
  // Null clears what the client had set, here `kind`, and leaves just the import's keys.
  assert.deepEqual((await patch(null)).body.project.metadata, stored);
  assert.equal((await patch({ baseDir: '/elsewhere' })).status, 400);
  assert.equal((await patch({ fromTrustedPicker: true })).status, 400);
  // The listing shows the file of the linked folder, so the project really works there and not in
  // a folder under the data directory.
  const { body } = await api('GET', '/api/projects/linked/files');
  assert.deepEqual(
    body.files.map((file: { name: string }) => file.name),
    ['index.html'],
  );
  await api('DELETE', '/api/projects/linked');
  // Deleting the project must leave the user's own folder and its contents alone.
  assert.deepEqual(await readdir(folder), ['index.html']);
});

test('linked code folders are real folders outside the system', async () => {
  const code = join(daemon.folder, 'code');
  await mkdir(code);
  await symlink(code, join(daemon.folder, 'code-link'));
  await symlink('/etc', join(daemon.folder, 'system'));
  await newProject('reader');
  // Gives the stored list when the patch was accepted and the error when it was refused, so one
  // helper serves both kinds of check.
  const link = async (linkedDirs: unknown) => {
    const { body } = await api('PATCH', '/api/projects/reader', { metadata: { linkedDirs } });
    return body.project?.metadata.linkedDirs ?? body.error;
  };
  // The folder and the symlink to it resolve to the same real path, so two entries end up as one.
  assert.deepEqual(await link([code, join(daemon.folder, 'code-link')]), [await realpath(code)]);
  const system = join(daemon.folder, 'system');
  // One bad entry refuses the whole list, as the good `code` next to the relative path shows. The
  // symlink to /etc is refused for where it leads, but the message names the path that was sent.
  const cases: [unknown, string][] = [
    ['x', 'linkedDirs must be an array'],
    [[code, 'code'], 'linked dir must be an absolute path: code'],
    [['/nowhere/at/all'], 'directory does not exist or is not accessible: /nowhere/at/all'],
    [[system], `system directory not allowed: ${system}`],
    [['/'], 'system directory not allowed: /'],
  ];
  for (const [dirs, message] of cases) {
    assert.deepEqual(await link(dirs), { code: 'INVALID_LINKED_DIR', message });
  }
});

test('messages, comments and tabs belong to their own project', async () => {
  const { conversationId } = await newProject('talk');
  await newProject('other');
  const path = `/conversations/${conversationId}`;
  // An assistant's message with a question form, from a run that succeeded, is what makes the
  // project show as awaiting input below.
  const message = { role: 'assistant', content: '<question-form>', runStatus: 'succeeded' };
  const saved = await api('PUT', `/api/projects/talk${path}/messages/m1`, message);
  assert.equal(saved.body.message.id, 'm1');
  // The body has neither role nor content, yet the answer speaks of the id, so the ids are
  // compared before the message itself is checked.
  const mismatch = await api('PUT', `/api/projects/talk${path}/messages/m1`, { id: 'm2' });
  assert.deepEqual([mismatch.status, mismatch.body], [400, { error: 'id mismatch' }]);
  const { projects } = (await api('GET', '/api/projects')).body;
  // 'talk' leads the list although 'other' was created after it.
  assert.deepEqual([projects[0].id, projects[0].status.value], ['talk', 'awaiting_input']);

  const target = { filePath: 'a.html', elementId: 'h1', selector: 'h1', label: 'Title' };
  const comments = `/api/projects/talk${path}/comments`;
  const { comment } = (await api('POST', comments, { note: 'bigger', target })).body;
  const one = `${comments}/${comment.id}`;
  assert.equal((await api('PATCH', one, { status: 'resolved' })).body.comment.status, 'resolved');
  assert.equal((await api('PATCH', one, { status: 'lost' })).status, 400);
  assert.equal((await api('POST', comments, { target })).body.error, 'comment note required');

  // The conversation and the comment exist, but under 'talk'. Asking for them through 'other' has
  // to look the same as if they didn't exist, whatever the method.
  for (const [method, rest] of [
    ['PATCH', ''],
    ['DELETE', ''],
    ['GET', '/messages'],
    ['PUT', '/messages/m1'],
    ['GET', '/comments'],
    ['POST', '/comments'],
    ['DELETE', `/comments/${comment.id}`],
  ] as const) {
    const answer = await api(
      method,
      `/api/projects/other${path}${rest}`,
      method === 'GET' ? undefined : message,
    );
    assert.equal(answer.status, 404, `${method} ${rest}`);
  }

  // An active tab that isn't among the tabs, here 'c', is stored as null.
  const tabs = await api('PUT', '/api/projects/talk/tabs', { tabs: ['a', 'b'], active: 'c' });
  assert.deepEqual(tabs.body, { tabs: ['a', 'b'], active: null });
  // The doubled tab makes the save fail, and the next line proves that the earlier tabs survive
  // it: the list is replaced as a whole or not at all.
  assert.equal((await api('PUT', '/api/projects/talk/tabs', { tabs: ['a', 'a'] })).status, 500);
  assert.deepEqual((await api('GET', '/api/projects/talk/tabs')).body.tabs, ['a', 'b']);
});

test('a template carries text files from one project to the next', async () => {
  await newProject('source');
  const save = (name: string, content: string) =>
    api('POST', '/api/projects/source/files', { name, content });
  await save('pages/index.html', 'one');
  // Saved to show that it is left out: an image isn't one of the file kinds a snapshot takes.
  await save('photo.png', 'pixels');
  const template = { name: 'Start', sourceProjectId: 'source' };
  const first = (await api('POST', '/api/templates', template)).body.template;
  await save('pages/index.html', 'two');
  const second = (await api('POST', '/api/templates', template)).body.template;
  // The same name and source project update the existing template, so the id stays and the files
  // are those of the second snapshot.
  assert.equal(second.id, first.id);
  assert.deepEqual(second.files, [{ name: 'pages/index.html', content: 'two' }]);

  await newProject('seeded', { metadata: { kind: 'template', templateId: first.id } });
  assert.equal((await api('GET', '/api/projects/seeded/raw/pages/index.html')).body, 'two');
});

// Reading the next event waits until one arrives, so a lost event would hang the test without the
// time limit.
test('every open stream of a project hears of its files', { timeout: 10_000 }, async () => {
  await newProject('watched');
  const open = async () => {
    const leaving = new AbortController();
    const events = daemon.events('/api/projects/watched/events', { signal: leaving.signal });
    // Waiting for 'ready' matters: a file written before the watcher is up might never be
    // reported.
    assert.deepEqual((await events.next()).value, {
      event: 'ready',
      data: { projectId: 'watched' },
    });
    return { events, leaving };
  };
  const [one, two] = [await open(), await open()];
  await api('POST', '/api/projects/watched/files', { name: 'a.html', content: 'x' });
  // The event's type appears both as the name of the stream event and within its data, since the
  // whole event is sent.
  const added = { type: 'file-changed', path: 'a.html', kind: 'add' };
  assert.deepEqual((await one.events.next()).value, { event: 'file-changed', data: added });
  assert.deepEqual((await two.events.next()).value.data, added);
  // One client leaves while the other stays, so the deletion that follows shows that closing a
  // stream doesn't end the watching for the rest.
  one.leaving.abort();
  await api('DELETE', '/api/projects/watched/files/a.html');
  assert.equal((await two.events.next()).value.data.kind, 'unlink');
  two.leaving.abort();
  assert.equal((await api('GET', '/api/projects/nothing/events')).status, 404);
});
