/*
 * Tests how MCP server entries are sanitised, stored and put into the agents' forms, and that the
 * built-in templates are valid. The pure functions are checked against literal values. The storage
 * test works on real files in a temporary folder of its own, with the console mocked so that the
 * log can be examined.
 */
import assert from 'node:assert/strict';
import { mkdtemp, readdir, readFile, rm, stat, writeFile } from 'node:fs/promises';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { test } from 'node:test';
import { buildAcpMcpServers, buildClaudeMcpJson } from './agent-forms.ts';
import { type McpServerEntry, sanitizeMcpConfig, sanitizeMcpServer } from './server-entry.ts';
import { readMcpConfig, writeMcpConfig } from './server-list.ts';
import { MCP_TEMPLATES } from './templates.ts';

test('an entry keeps what its transport can use', () => {
  // Pairs of input and expected entry, undefined where the input must be dropped. The first has no
  // transport, so it counts as stdio and loses its url; the second is remote and loses its
  // command.
  const cases: [object, object | undefined][] = [
    [
      {
        id: ' a ',
        command: ' npx ',
        args: ['', 1, 'x'],
        env: { A: ' ', ' ': 'x', B: 'b' },
        url: 'x',
      },
      {
        id: 'a',
        transport: 'stdio',
        enabled: true,
        command: 'npx',
        args: ['', 'x'],
        env: { B: 'b' },
      },
    ],
    [
      { id: 'b', transport: 'http', url: 'HTTPS://Example.com:443', enabled: false, command: 'x' },
      { id: 'b', transport: 'http', enabled: false, url: 'https://example.com/' },
    ],
    [{ id: 'c', transport: 'STDIO', command: 'x' }, undefined],
    [{ id: 'c', transport: 'sse', url: 'ftp://example.com' }, undefined],
    [{ id: '-c', command: 'x' }, undefined],
    [{ id: 'c'.repeat(65), command: 'x' }, undefined],
    [{ id: 'c', command: ' ' }, undefined],
  ];
  // The input serves as the failure message, which tells the cases of the loop apart.
  for (const [given, entry] of cases) {
    assert.deepEqual(sanitizeMcpServer(given), entry, JSON.stringify(given));
  }
  // Ids are case-sensitive: x and X both stay, and the second x, with c2, gives way to the first.
  const servers = ['x', 'X', 'x'].map((id, index) => ({ id, command: `c${index}` }));
  const kept = sanitizeMcpConfig({ servers }).servers;
  assert.deepEqual(
    kept.map((entry) => 'command' in entry && entry.command),
    ['c0', 'c1'],
  );
});

test('agents get the servers in their own form, the user’s authorisation before the token', () => {
  const local = { transport: 'stdio', enabled: true, command: 'npx' } as const;
  const remote = { transport: 'http', enabled: true, url: 'https://example.com/' } as const;
  const servers: McpServerEntry[] = [
    { id: 'local', ...local, env: { KEY: 'k' } },
    { id: 'constructor', ...remote },
    { id: 'own', ...remote, headers: { authorization: 'Basic x' } },
    { id: 'blank', ...remote, headers: { authorization: ' ', 'X-Team': 't' } },
  ];
  // The server named constructor gets no token on purpose: its id is also an inherited member of
  // plain objects, and must not bring in a header.
  const tokens = new Map(['local', 'own', 'blank'].map((id) => [id, 'token']));
  const { url } = remote;
  // The lower-case authorization of "own" counts as the user's and stays. That of "blank" is empty
  // once trimmed, so the token takes its place.
  assert.deepEqual(buildClaudeMcpJson(servers, tokens).mcpServers, {
    local: { command: 'npx', env: { KEY: 'k' } },
    constructor: { type: 'http', url },
    own: { type: 'http', url, headers: { authorization: 'Basic x' } },
    blank: { type: 'http', url, headers: { 'X-Team': 't', Authorization: 'Bearer token' } },
  });
  // The remote servers are left out of this form, and absent args become an empty list.
  assert.deepEqual(buildAcpMcpServers(servers), [
    {
      type: 'stdio',
      name: 'local',
      command: 'npx',
      args: [],
      env: [{ name: 'KEY', value: 'k' }],
    },
  ]);
});

test('a list that a hand edit broke is kept, and its keys stay out of the log', async (t) => {
  const folder = await mkdtemp(join(tmpdir(), 'vx-mcp-'));
  t.after(() => rm(folder, { recursive: true }));
  // Kept in a variable because its calls are examined below; the warnings are only silenced.
  const log = t.mock.method(console, 'error', () => {});
  t.mock.method(console, 'warn', () => {});
  const file = join(folder, 'mcp-config.json');
  // The stray x breaks the JSON right behind the secret, where a parser's message would quote it.
  await writeFile(file, '{"servers":[{"env":{"KEY":"secret" x}}]}');
  assert.deepEqual(await readMcpConfig(folder), { servers: [] });
  assert.doesNotMatch(JSON.stringify(log.mock.calls[0]?.arguments), /secret/);

  // It is the write that sets the broken file aside, so it must come before the search for the
  // kept copy.
  await writeMcpConfig(folder, { servers: [{ id: 'a', command: 'x' }] });
  const kept = (await readdir(folder)).find((name) => /\.corrupt-\d+$/.test(name));
  // If no copy was found, the name becomes the text "undefined" and the read rejects, so the test
  // still fails.
  assert.match(await readFile(join(folder, String(kept)), 'utf8'), /secret/);
  assert.equal((await readMcpConfig(folder)).servers.length, 1);
  // The mask leaves the permission bits, as mode also holds the file type.
  assert.equal((await stat(file)).mode & 0o777, 0o600);
});

test('every template makes a valid entry', () => {
  for (const { id, ...template } of MCP_TEMPLATES) {
    assert.ok(sanitizeMcpServer({ id, ...template }), id);
    assert.ok(URL.canParse(template.homepage), id);
  }
  // A set drops repeats, so this fails on a duplicate id as well as on a changed number of
  // templates; whoever adds one must raise the 39.
  assert.equal(new Set(MCP_TEMPLATES.map(({ id }) => id)).size, 39);
});
