/*
 * Checks pi's session from the spawned process to the reported events, and its helpers on their
 * own. The session tests go through playTurn, which runs a fake agent as a real child process,
 * lets the test act on the session, waits for the close and returns what each side received. The
 * switches given to it choose how the fake agent behaves. The remaining tests call the mapping,
 * the interface replies, the image collection and the model table directly with small inputs. One
 * temporary folder serves the whole run and is removed at the end.
 */
import assert from 'node:assert/strict';
import { spawn } from 'node:child_process';
import { once } from 'node:events';
import { mkdir, mkdtemp, readFile, rm, symlink, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import path from 'node:path';
import { PassThrough } from 'node:stream';
import { after, before, test } from 'node:test';
import type { AgentSessionHandle } from '../../types.ts';
import { mapPiRpcEvent } from './events.ts';
import { collectImages } from './images.ts';
import { replyExtensionUi } from './interface.ts';
import { parsePiModels } from './models.ts';
import { attachPiRpcSession } from './session.ts';

const AGENT = path.join(import.meta.dirname, '../../../testing/agents/pi-agent.mjs');

let folder: string;
before(async () => {
  folder = await mkdtemp(path.join(tmpdir(), 'pi-session-'));
});
after(() => rm(folder, { recursive: true }));

/**
 * Numbers the record files, so that turns sharing the folder don't read each other's input.
 */
let turns = 0;
/**
 * Plays one turn to its end. The act callback runs right after the session has started, before any
 * output of the child can be handled.
 */
async function playTurn(
  switches: string,
  act: (session: AgentSessionHandle, endInput: () => void) => void = () => {},
) {
  turns += 1;
  const file = path.join(folder, `received-${turns}`);
  // The env given here replaces the inherited one, so the fake agent sees just these two
  // variables.
  const child = spawn(process.execPath, [AGENT], {
    env: { FAKE_AGENT_RECEIVED: file, FAKE_AGENT_SWITCHES: switches },
  });
  const reported: Record<string, unknown>[] = [];
  const session = attachPiRpcSession({
    child,
    prompt: 'Make a page',
    model: 'acme/fast',
    // Agent events are stored flat and any other event under its name, so a session error shows up
    // as { error: { message } }.
    send: (name: string, data: object) =>
      reported.push(name === 'agent' ? { ...data } : { [name]: data }),
  });
  act(session, () => child.stdin.end());
  // "close" comes after the output streams have ended too, so all events are in by then; its
  // arguments are the exit code and the signal.
  const exit = await once(child, 'close');
  // Every record ends with a line break, so the split leaves an empty last piece that isn't JSON.
  const lines = (await readFile(file, 'utf8')).split('\n').slice(0, -1);
  return { reported, received: lines.map((line) => JSON.parse(line)), session, exit };
}

test('a turn is prompted, its questions are answered and its events reported', async () => {
  const { reported, received, session, exit } = await playTurn('ask');
  assert.deepEqual(received, [
    { id: 1, type: 'prompt', message: 'Make a page' },
    { type: 'extension_ui_response', id: 'ui-1', value: 'alpha' },
  ]);
  // Each event is reduced to its most telling field: a status to its label, a text to its delta,
  // the others to their type.
  assert.deepEqual(
    reported.map(({ type, label, delta }) => label ?? delta ?? type),
    [
      ...['initializing', 'working', 'thinking', 'tool_use', 'tool_result'],
      ...['streaming', 'Hello ', 'from ', 'the ', 'agent.', 'usage'],
    ],
  );
  assert.deepEqual(reported[4], {
    type: 'tool_result',
    toolUseId: 'call-1',
    content: 'index.html',
    isError: false,
  });
  assert.equal(reported.at(-1)?.['costUsd'], 0.5);
  assert.equal(session.completedSuccessfully?.(), true);
  assert.deepEqual(exit, [0, null]);
});

test('pi is ended when it stays after its turn, which still counts as finished', async (t) => {
  // The session reads this when the turn completes, so it must be set before the turn is played;
  // 50 ms replace the default wait of 5,000.
  process.env['PI_GRACEFUL_SHUTDOWN_MS'] = '50';
  t.after(() => delete process.env['PI_GRACEFUL_SHUTDOWN_MS']);
  const { session, exit } = await playTurn('stay');
  // No exit code but a signal: the process didn't leave by itself when its input ended. The
  // success was settled before that and stays.
  assert.deepEqual(exit, [null, 'SIGTERM']);
  assert.equal(session.completedSuccessfully?.(), true);
});

test('a rejected prompt fails the session', async () => {
  const { reported, session } = await playTurn('reject stay');
  // The rejection carries no reason here, hence "unknown".
  assert.deepEqual(reported.at(-1), { error: { message: 'prompt rejected: unknown' } });
  assert.equal(session.hasFatalError(), true);
});

test('a turn that its provider refuses fails, unless pi tries again', async () => {
  // The error is reported only after the wait for a retry notice has run out, which makes this
  // turn take at least a second.
  const refused = await playTurn('refused');
  assert.deepEqual(refused.reported.at(-1), { error: { message: '401 wrong key' } });
  assert.equal(refused.session.completedSuccessfully?.(), false);
  // The retry notice cancels the pending failure, and the next end of the turn completes the
  // session.
  const retried = await playTurn('refused retry');
  assert.equal(retried.reported.at(-1)?.['type'], 'usage');
  assert.equal(retried.session.completedSuccessfully?.(), true);
});

test('an abort is told to pi once', async () => {
  const { received, session } = await playTurn('silent', (running, endInput) => {
    // The first call leaves the running state, so the second returns before it writes. Aborting
    // doesn't close the input; the test does that to let the process end.
    running.abort();
    running.abort();
    endInput();
  });
  // The prompt took id 1 and is skipped; the abort takes the next id.
  assert.deepEqual(received.slice(1), [{ id: 2, type: 'abort' }]);
  // An aborted turn is neither a success nor a failure.
  assert.equal(session.completedSuccessfully?.(), false);
  assert.equal(session.hasFatalError(), false);
});

test('interface requests get the answer that lets pi go on', () => {
  // Each request stands beside the fields its reply must add; undefined means that nothing may be
  // written, as for a mere notice or a request without an id.
  const cases: [Record<string, unknown>, unknown][] = [
    [{ id: 1, method: 'notify' }, undefined],
    [{ method: 'confirm' }, undefined],
    [{ id: 1, method: 'confirm' }, { confirmed: true }],
    [{ id: 1, method: 'select', options: [{ label: 'A', value: 'a' }] }, { value: 'A' }],
    [{ id: 1, method: 'select', params: { options: [7] } }, { value: '' }],
    [{ id: 1, method: 'input', params: {} }, { cancelled: true }],
  ];
  for (const [request, fields] of cases) {
    const stdin = new PassThrough({ encoding: 'utf8' });
    replyExtensionUi(stdin, request);
    // Gives null when nothing was written.
    const written: string | null = stdin.read();
    const reply = fields && { type: 'extension_ui_response', id: 1, ...fields };
    assert.deepEqual(written ? JSON.parse(written) : undefined, reply);
  }
});

test('failures inside the stream are told with their record, and costs alone are no usage', () => {
  // Each record stands beside the message of its one error event, or undefined when it must yield
  // no event.
  const cases: [Record<string, unknown>, string | undefined][] = [
    [{ type: 'message_update', assistantMessageEvent: { type: 'error', delta: 'x' } }, 'x'],
    [{ type: 'auto_retry_end', success: false }, 'Auto-retry exhausted'],
    [{ type: 'auto_retry_end', success: true }, undefined],
    [{ type: 'extension_error', error: '' }, 'Extension error'],
    [{ type: 'turn_end', message: { usage: { cost: { total: 1 } } } }, undefined],
  ];
  for (const [event, message] of cases) {
    const sent: unknown[] = [];
    const send = (_name: string, data: object) => sent.push(data);
    mapPiRpcEvent(event, send, { startedAt: 0, firstTokenSeen: false });
    // The raw field holds the whole record, not just the part that told of the error.
    assert.deepEqual(sent, message ? [{ type: 'error', message, raw: event }] : []);
  }
});

test('a prompt takes images of the upload folder until their count or size is reached', async () => {
  const uploads = path.join(folder, 'uploads');
  // A folder with an image's ending passes the check of the name but is no file.
  await mkdir(path.join(uploads, 'folder.png'), { recursive: true });
  const image = async (name: string, bytes: number) => {
    await writeFile(path.join(uploads, name), Buffer.alloc(bytes));
    return path.join(uploads, name);
  };
  const outside = path.join(folder, 'outside.png');
  await writeFile(outside, 'secret');
  const link = path.join(uploads, 'link.png');
  // The link lies in the upload folder while its target doesn't; the resolved path is what counts.
  await symlink(outside, link);

  const eightMiB = 8 * 1024 * 1024;
  // Of the 20 MiB allowed, the first two images leave 4 MiB. The third needs 8 and is skipped, yet
  // the 1 KiB image after it still fits. The upper-case ending of the first is accepted.
  const paths = [
    ...[outside, link, path.join(uploads, 'folder.png'), path.join(uploads, 'gone.png'), ''],
    await image('notes.txt', 1),
    await image('1.PNG', eightMiB),
    await image('2.jpg', eightMiB),
    await image('3.gif', eightMiB),
    await image('4.webp', 1024),
  ];
  assert.deepEqual(
    collectImages(paths, uploads).map(({ mimeType }) => mimeType),
    ['image/png', 'image/jpeg', 'image/webp'],
  );
  const small = path.join(uploads, '4.webp');
  // Repeated paths aren't merged: each counts, and the eleventh is no longer read.
  assert.equal(collectImages(Array(12).fill(small), uploads).length, 10);
});

test('the model table gives one option a provider and model', () => {
  // The comment and the heading are dropped, the repeated "acme fast" gives one option and "lone"
  // has no model. The default option comes first.
  const table = '# models\nprovider model context\nacme fast 8k\nacme fast 16k\nother fast\nlone\n';
  assert.deepEqual(
    parsePiModels(table)?.map(({ id }) => id),
    ['default', 'acme/fast', 'other/fast'],
  );
  // A heading without rows gives null rather than a list with just the default.
  assert.equal(parsePiModels('provider model\n'), null);
});
