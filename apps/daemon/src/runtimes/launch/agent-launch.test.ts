import assert from 'node:assert/strict';
import {
  chmodSync,
  mkdirSync,
  mkdtempSync,
  realpathSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { homedir, tmpdir } from 'node:os';
import path from 'node:path';
import { after, test } from 'node:test';
import { getAgentDef } from '../registry.ts';
import type { AgentDef } from '../types.ts';
import { applyAgentLaunchEnv, resolveAgentLaunch } from './agent-launch.ts';
import { spawnEnvForAgent } from './environment.ts';
import type { Machine } from './machine.ts';

const root = realpathSync(mkdtempSync(path.join(tmpdir(), 'vx-launch-')));
after(() => rmSync(root, { recursive: true }));

const at = (...segments: string[]) => path.join(root, ...segments);

function program(file: string, mode = 0o755): string {
  mkdirSync(path.dirname(file), { recursive: true });
  writeFileSync(file, '#!/usr/bin/env node\n');
  chmodSync(file, mode);
  return file;
}

function machine(searchPath: string, more: Partial<Machine> = {}, env = {}): Machine {
  const home = { VX_AGENT_HOME: at('home') };
  return {
    platform: 'linux',
    arch: 'x64',
    ...more,
    env: { PATH: searchPath, ...home, ...env },
  };
}

function agent(id: string): AgentDef {
  const def = getAgentDef(id);
  assert(def);
  return def;
}

test('the search path gives files, not folders, under absolute paths, also for a second name', () => {
  mkdirSync(at('a', 'qwen'), { recursive: true });
  const qwen = program(at('b', 'qwen'));
  const relative = path.relative(process.cwd(), at('b'));
  const launch = resolveAgentLaunch(agent('qwen'), {}, machine(`${at('a')}::${relative}`));
  assert.deepEqual([launch.launchPath, launch.childPathPrepend], [qwen, [at('b')]]);

  const opencode = program(at('home', '.opencode', 'bin', 'opencode'));
  assert.equal(resolveAgentLaunch(agent('opencode'), {}, machine('')).launchPath, opencode);
  assert.equal(resolveAgentLaunch(agent('gemini'), {}, machine('')).launchPath, null);
});

test('an executable from the settings wins when it can be one', () => {
  const found = program(at('found', 'claude'));
  const configured = program(at('own', 'my-claude'));
  const resolve = (file: string) =>
    resolveAgentLaunch(agent('claude'), { CLAUDE_BIN: file }, machine(at('found')));

  const launch = resolve(` ${configured} `);
  assert.deepEqual([launch.selectedPath, launch.pathResolvedPath], [configured, found]);
  const notExecutable = program(at('own', 'text'), 0o644);
  const fromHome = path.relative(homedir(), configured);
  assert.equal(resolve(`~/${fromHome}`).selectedPath, configured);
  for (const refused of ['own/my-claude', at('own'), notExecutable, ' ', at('none')]) {
    assert.equal(resolve(refused).selectedPath, found, refused);
  }
});

test('Windows: folders come before extensions, extensions in the order of PATHEXT', () => {
  const [exe, com] = [program(at('w1', 'claude.EXE')), program(at('w2', 'claude.COM'))];
  const windows = (folders: string) =>
    machine(folders, { platform: 'win32' }, { PATHEXT: '.COM;.EXE' });
  const resolve = (folders: string, settings = {}) =>
    resolveAgentLaunch(agent('claude'), settings, windows(folders)).selectedPath;

  assert.equal(resolve(`${at('w1')};${at('w2')}`), exe);
  const com1 = program(at('w1', 'claude.COM'));
  assert.equal(resolve(at('w1')), com1);
  assert.equal(resolve(at('w2'), { CLAUDE_BIN: program(at('w3', 'claude.cmd')) }), com);
});

test('Codex starts the native program behind its wrapper, also behind a link', () => {
  const wrapper = program(at('lib', 'node_modules', '@openai', 'codex', 'bin', 'codex.js'));
  mkdirSync(at('bin'));
  symlinkSync(wrapper, at('bin', 'codex'));
  const resolve = () => resolveAgentLaunch(agent('codex'), {}, machine(at('bin')));

  const plain = resolve();
  assert.deepEqual([plain.launchPath, plain.launchKind], [at('bin', 'codex'), 'selected']);
  assert.match(plain.diagnostic ?? '', /linux-x64\/x86_64-unknown-linux-musl; falling back/);

  const vendor = at(
    ...['lib', 'node_modules', '@openai', 'codex-linux-x64', 'vendor', 'x86_64-unknown-linux-musl'],
  );
  const native = program(path.join(vendor, 'codex', 'codex'));
  mkdirSync(path.join(vendor, 'path'));
  assert.deepEqual(resolve(), {
    configuredOverridePath: null,
    pathResolvedPath: at('bin', 'codex'),
    selectedPath: at('bin', 'codex'),
    launchPath: native,
    launchKind: 'codex-native',
    childPathPrepend: [at('bin'), path.join(vendor, 'path')],
    diagnostic: null,
  });
});

test("the launch's folders stand in front of PATH once, whatever Windows calls it", () => {
  const launch = { childPathPrepend: ['A'] };
  assert.deepEqual(applyAgentLaunchEnv({ PATH: 'B:A::C' }, launch, 'linux'), { PATH: 'A:B:C' });
  assert.deepEqual(applyAgentLaunchEnv({ Path: 'B;C' }, launch, 'win32'), { Path: 'A;B;C' });
});

test('Claude Code gets an Anthropic key only together with an endpoint', () => {
  const key = { anthropic_api_key: 'k' };
  const settings = { ANTHROPIC_API_KEY: 'k', CLAUDE_CONFIG_DIR: '~/cfg', OTHER: 1 };
  const config = { CLAUDE_CONFIG_DIR: path.join(homedir(), 'cfg') };
  const blank = { ANTHROPIC_BASE_URL: ' ' };
  const endpoint = { anthropic_base_url: 'https://models.example' };

  assert.deepEqual(spawnEnvForAgent('claude', { ...key, ...blank }, settings), {
    ...blank,
    ...config,
  });
  assert.deepEqual(spawnEnvForAgent('claude', { ...key, ...endpoint }, settings), {
    ...key,
    ...endpoint,
    ...config,
    ANTHROPIC_API_KEY: 'k',
  });
  assert.deepEqual(spawnEnvForAgent('codex', key, 'no record'), key);
});

test('Codex uses the key of its settings, and its own login whatever key is around', () => {
  const key = { OPENAI_API_KEY: 'k' };
  assert.deepEqual(spawnEnvForAgent('codex', key), key);
  assert.deepEqual(spawnEnvForAgent('codex', {}, key), { ...key, CODEX_API_KEY: 'k' });
});
