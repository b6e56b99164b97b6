import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { isRecord, listOf, trimmed } from '@vantrel/platform/records';

export interface AgentLogin {
  apiKey: string;
  source: 'oauth-hermes' | 'oauth-codex' | 'codex-auth';
}

/** The OpenAI login of a coding agent of the same user. */
export async function resolveOpenAIOAuthCredential(home: string): Promise<AgentLogin | undefined> {
  const [hermes, codex] = await Promise.all(
    ['.hermes', '.codex'].map((folder) => readLogin(join(home, folder, 'auth.json'))),
  );
  const pool = memberAt(hermes, 'credential_pool', 'openai-codex');
  const candidates: [AgentLogin['source'], unknown][] = [
    ['oauth-hermes', memberAt(hermes, 'providers', 'openai-codex', 'tokens', 'access_token')],
    ...listOf(pool).map((item): [AgentLogin['source'], unknown] => [
      'oauth-hermes',
      memberAt(item, 'access_token'),
    ]),
    ['oauth-codex', memberAt(codex, 'tokens', 'access_token')],
    ['codex-auth', memberAt(codex, 'OPENAI_API_KEY')],
  ];
  for (const [source, value] of candidates) {
    const apiKey = trimmed(value);
    if (apiKey) return { apiKey, source };
  }
  return undefined;
}

/** Another program's file: whatever is wrong with it, it holds no login for us. */
async function readLogin(file: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(file, 'utf8'));
  } catch {
    return undefined;
  }
}

function memberAt(value: unknown, ...path: string[]): unknown {
  return path.reduce<unknown>((at, key) => (isRecord(at) ? at[key] : undefined), value);
}
