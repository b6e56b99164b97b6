import assert from 'node:assert/strict';
import { test } from 'node:test';
import { diagnoseClaudeCliFailure } from './claude-failure.ts';

const CUSTOM_ENDPOINT = { ANTHROPIC_BASE_URL: 'https://proxy.example/v1' };
const PROFILE = { claude_config_dir: ' /home/me/work-profile ' };

function diagnose(
  output: string,
  env: Record<string, string> = {},
  exitCode: number | null = 1,
  agentId = 'claude',
) {
  const signal = exitCode === null ? 'SIGKILL' : null;
  return diagnoseClaudeCliFailure({ agentId, exitCode, signal, stderrTail: output, env });
}

test('the cause is told by what Claude Code printed and how it was configured', () => {
  const cases: [string, Record<string, string>, RegExp][] = [
    ['API Error: 401', CUSTOM_ENDPOINT, /authenticate with the configured custom/],
    ['{"apiKeySource":"none"}', {}, /^Claude Code could not authenticate\. Run/],
    ['selected model is not available', CUSTOM_ENDPOINT, /access the selected model/],
    ['Run this in PowerShell', {}, /different local environment/],
    ['session\nnot found', {}, /stale local profile/],
    ['session\nnot found', PROFILE, /failed while using the configured Claude profile/],
    [' \n', CUSTOM_ENDPOINT, /producing diagnostics while using a custom Anthropic endpoint/],
    ['', PROFILE, /producing diagnostics while using the configured Claude profile/],
    ['', {}, /exited before producing diagnostics\.$/],
    ['see ANTHROPIC_BASE_URL', CUSTOM_ENDPOINT, /failed while using a custom Anthropic endpoint/],
  ];
  for (const [output, env, message] of cases) {
    assert.match(diagnose(output, env)?.message ?? '', message, output);
  }
});

test('what it cannot explain stays unexplained', () => {
  assert.equal(diagnose('401', {}, 0), null);
  assert.equal(diagnose('401', {}, 1, 'codex'), null);
  assert.equal(diagnose('', {}, 2), null);
  assert.equal(diagnose('', {}, null), null);
  assert.equal(diagnose('selected model is not available'), null);
  assert.equal(diagnose('error 4012'), null);
});

test('the detail shows the end of the output and the profile, but no secret and no endpoint', () => {
  const key = `sk-ant-${'a1'.repeat(20)}`;
  const given = { ANTHROPIC_API_KEY: 'odd~key:1' };
  const output = `${'early '.repeat(60)}\n401   for\n${key} odd~key:1 at last`;
  const { detail = '' } = diagnose(output, { ...CUSTOM_ENDPOINT, ...PROFILE, ...given }) ?? {};
  assert.match(detail, /401 for \[REDACTED:sk_key\] \[REDACTED\] at last Effective/);
  assert.match(
    detail,
    /Effective CLAUDE_CONFIG_DIR: \/home\/me\/work-profile\. ANTHROPIC_BASE_URL/,
  );
  assert.ok(!detail.includes(key));
  assert.ok(!detail.includes('proxy.example'));
  assert.equal(detail.match(/early/g)?.length, 32);
});
