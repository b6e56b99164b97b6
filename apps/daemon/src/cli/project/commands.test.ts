/*
 * Runs the CLI as a separate process against a fake daemon and checks exit codes, both outputs and
 * the handling of event streams. Each test sets the shared `answer` before it starts the CLI, so
 * the tests and the cases within them must run one after another. The daemon lives for the whole
 * file and keeps the list of requests it received.
 */
import assert from 'node:assert/strict';
import type { ServerResponse } from 'node:http';
import { after, before, test } from 'node:test';
import { runCommand } from '@vantrel/platform/processes';
import { type ProviderRequest, sendJson, startFakeProvider } from '../../testing/model-provider.ts';
import { runVx, VX } from '../testing/run-vx.ts';

// A daemon that answers as each test wants.
let answer: (request: ProviderRequest, response: ServerResponse) => unknown;
let daemon: Awaited<ReturnType<typeof startFakeProvider>>;
before(async () => {
  // The arrow looks `answer` up at each request; passing `answer` itself would hand over the
  // undefined value it has at this point.
  daemon = await startFakeProvider((request, response) => answer(request, response));
});
after(() => daemon.stop());

const vx = (...args: string[]) => runVx(args, { url: daemon.url });

test('each failure ends with its exit code', async () => {
  const refusal = (code: string) => ({ error: { code, message: 'no', data: { a: 1 } } });
  const line = (code: string) => `{"error":{"code":"${code}","message":"no","data":{"a":1}}}\n`;
  const start = ['run', 'start', '--project', 'p'];
  // Each case holds the arguments, the daemon's status and body, then the expected exit code and
  // standard error. `snapshot-stale` is in the exit table and gives 72; `NOT_FOUND` is not, so the
  // result is `project-not-found` and 68. A plain `{ error: 'bad' }` on a run's start has no code
  // at all and ends with 1.
  const cases: [string[], number, unknown, number, string][] = [
    [['project', 'info', 'p'], 404, refusal('NOT_FOUND'), 68, line('project-not-found')],
    [['run', 'info', 'r'], 409, refusal('snapshot-stale'), 72, line('snapshot-stale')],
    [
      ['project', 'create'],
      409,
      refusal('capabilities-required'),
      66,
      line('capabilities-required'),
    ],
    [start, 422, refusal('missing-input'), 67, line('missing-input')],
    [start, 400, { error: 'bad' }, 1, 'POST /api/runs failed: 400 {"error":"bad"}\n'],
    [
      ['files', 'delete', 'p', 'x'],
      404,
      { error: 'gone' },
      64,
      '{"error":{"code":"daemon-not-running","message":"HTTP 404: {\\"error\\":\\"gone\\"}","data":{}}}\n',
    ],
  ];
  for (const [args, status, body, exitCode, message] of cases) {
    answer = (_request, response) => sendJson(response, status, body);
    const { code, stderr } = await vx(...args);
    assert.deepEqual({ code, stderr }, { code: exitCode, stderr: message });
  }
});

test('wrong usage is told before any request', async () => {
  // Compared again at the end: an unchanged count shows that none of these calls reached the
  // daemon.
  const asked = daemon.requests.length;
  // Without the `m` flag `/^$/` matches only empty text: here the usage goes to standard output.
  // No words at all end with 2, a request for help with 0.
  const cases: [string[], number, RegExp][] = [
    [['run'], 2, /^$/],
    [['run', 'list', '--help'], 0, /^$/],
    [['project', '--json', 'list'], 2, /^unknown subcommand: vx project --json$/m],
    [['project', 'info'], 2, /^Usage: vx project info <id>$/m],
    [['run', 'start'], 2, /^--project <projectId> is required$/m],
    [['project', 'create', '--inputs', '{'], 2, /^--inputs must be valid JSON: /],
    // As a URL this would name the project itself.
    [['files', 'delete', 'p', '..'], 2, /^invalid name: \.\.$/m],
  ];
  for (const [args, exitCode, message] of cases) {
    const { code, stderr } = await vx(...args);
    assert.equal(code, exitCode, args.join(' '));
    assert.match(stderr, message);
  }
  assert.equal(daemon.requests.length, asked);
});

test('long output arrives whole', async () => {
  // A million characters are more than a pipe usually holds at once. If the process ended before
  // its output drained, the JSON would be cut short and fail to parse.
  const projects = [{ id: 'p', name: 'x'.repeat(1_000_000) }];
  answer = (_request, response) => sendJson(response, 200, { projects });
  const { code, stdout } = await vx('project', 'list', '--json');
  assert.equal(code, 0);
  assert.deepEqual(JSON.parse(stdout), { projects });
});

test('a run is followed to its end event, whatever pieces the stream comes in', async () => {
  answer = (_request, response) => {
    // The comment frame prints nothing, a frame without an event name counts as `message`, and
    // data that is not JSON is printed as a string.
    const frames = [
      ': keepalive\n\n',
      'id: 1\nevent: agent\ndata: {"delta":"é"}\n\n',
      'data: plain text\n\n',
      'event: end\ndata: {"status":"succeeded"}\n\n',
    ];
    const bytes = Buffer.from(frames.join(''));
    // `é` is the two bytes C3 A9 in UTF-8. The cut falls between them, so decoding each piece by
    // itself would spoil the letter.
    const middleOfLetter = bytes.indexOf(0xc3) + 1;
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    response.write(bytes.subarray(0, middleOfLetter));
    // The stream stays open: the end event alone ends the command.
    setTimeout(() => response.write(bytes.subarray(middleOfLetter)), 50);
  };
  const { code, stdout } = await vx('run', 'watch', 'r');
  assert.equal(code, 0);
  assert.deepEqual(stdout.trim().split('\n'), [
    '{"event":"agent","data":{"delta":"é"}}',
    '{"event":"message","data":"plain text"}',
    '{"event":"end","data":{"status":"succeeded"}}',
  ]);
});

test('a stream that ends before its run is a failure', async () => {
  answer = (_request, response) => {
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    // The connection closes in good order but no `end` event was sent, so the run's outcome is
    // unknown and the exit code is 1.
    response.end('event: start\ndata: {}\n\n');
  };
  const { code, stderr } = await vx('run', 'watch', 'r');
  assert.equal(code, 1);
  assert.equal(stderr, 'run watch failed: stream ended before the run did\n');
});

test('a reader that has seen enough ends the command quietly', async () => {
  answer = (_request, response) => {
    response.writeHead(200, { 'content-type': 'text/event-stream' });
    // Data keeps coming, so the CLI writes again after `head` has gone and meets the closed pipe.
    const sending = setInterval(() => response.write('data: 1\n\n'), 10);
    // Without this the timer would go on after the CLI has left and keep the test process alive.
    response.on('close', () => clearInterval(sending));
  };
  // `$0` and `$1` are the Node executable and the CLI's entry, passed after the script. The exit
  // code is echoed to standard error because standard output leads into `head`, which takes one
  // line.
  const script = '{ "$0" "$1" run watch r; echo "code $?" >&2; } | head -1';
  const result = await runCommand('sh', ['-c', script, process.execPath, VX], {
    env: { PATH: process.env['PATH'], VX_DAEMON_URL: daemon.url },
    timeoutMs: 20_000,
    maxOutputBytes: 10_000,
  });
  assert.equal(result.stdout, '{"event":"message","data":1}\n');
  assert.equal(result.stderr, 'code 0\n');
});
