import { redactSecrets } from '@vantrel/platform/redaction';
import { withoutSecrets } from '@vantrel/platform/secret-redaction';
import { apiKeysOf } from '../launch/environment.ts';
import type { ProcessEnv } from '../types.ts';

export interface FailedAgentProcess {
  agentId: string;
  exitCode: number | null;
  signal: string | null;
  stderrTail?: string;
  stdoutTail?: string;
  /** The environment that the process was started with. */
  env?: ProcessEnv;
}

export interface FailureDiagnosis {
  message: string;
  detail: string;
  retryable: true;
}

interface Explanation {
  message: string;
  detail: string;
}

const OUTPUT_SUMMARY_CHARS = 240;

const LOGIN_FAILURE = [
  /\b401\b/,
  /apikeysource["'\s:]+none/i,
  /(?:auth|credential|token).*(?:fail|invalid|missing|expired|not found|none|unauthorized)/i,
  /unauthorized|invalid api key|missing api key|could not authenticate|authentication failed/i,
];
const MODEL_NOT_AVAILABLE = [
  /selected model is not available|current plan or region/i,
  /model.*(?:not available|not supported|unsupported|not found|not have access|no access)/i,
];
const OTHER_ENVIRONMENT = [/credential manager|\bwsl\b|powershell|native windows/i];
const CONFIGURATION = /config|profile|session|credential|oauth/i;
const STALE = /stale|corrupt|expired|different|missing|not found|invalid/i;

const CHECK_ENDPOINT =
  'Check ANTHROPIC_BASE_URL, proxy credentials, endpoint authentication environment, and model access. Remove the custom endpoint only if you want to retry with standard Claude Code auth.';
const LOG_IN_TO_PROFILE = 'Re-run `claude` and `/login` for that profile, then retry Vantrel.';

/** Explains a failed Claude Code process in words its user can act on; null when it can't. */
export function diagnoseClaudeCliFailure(failed: FailedAgentProcess): FailureDiagnosis | null {
  if (failed.agentId !== 'claude' || (failed.exitCode === 0 && !failed.signal)) return null;
  const explanation = explain(failed);
  return explanation && withContext(explanation.message, explanation.detail, failed);
}

/** Adds what the process printed and how it was configured, without any secret. */
export function withContext(
  message: string,
  detail: string,
  failed: FailedAgentProcess,
): FailureDiagnosis {
  const output = withoutSecrets(outputOf(failed), apiKeysOf(failed.env));
  const summary = redactSecrets(output).replace(/\s+/g, ' ').trim().slice(-OUTPUT_SUMMARY_CHARS);
  const profile = envValue(failed.env, 'CLAUDE_CONFIG_DIR');
  const parts = [
    message,
    detail,
    summary && `Claude output: ${summary}`,
    profile && `Effective CLAUDE_CONFIG_DIR: ${profile}.`,
    // The endpoint itself may carry a credential.
    hasCustomEndpoint(failed) && 'ANTHROPIC_BASE_URL is set for this Claude Code process.',
  ];
  return {
    message: redactSecrets(message),
    detail: redactSecrets(parts.filter(Boolean).join(' ')),
    retryable: true,
  };
}

/** The first explanation that fits, from the plainest sign to the vaguest. */
function explain(failed: FailedAgentProcess): Explanation | null {
  const output = outputOf(failed);
  const shows = (patterns: RegExp[]) => patterns.some((pattern) => pattern.test(output));
  const customEndpoint = hasCustomEndpoint(failed);
  const profileSet = envValue(failed.env, 'CLAUDE_CONFIG_DIR') !== undefined;

  if (shows(LOGIN_FAILURE)) {
    return customEndpoint ? endpointRefusesLogin : loginFailed(profileSet);
  }
  if (shows(MODEL_NOT_AVAILABLE) && customEndpoint) return endpointLacksModel;
  if (shows(OTHER_ENVIRONMENT)) return otherEnvironment;
  if (CONFIGURATION.test(output) && STALE.test(output)) {
    return profileSet ? configuredProfileFailed : staleProfile;
  }
  if (!output.trim() && failed.exitCode === 1) return silentExit(customEndpoint, profileSet);
  if (/anthropic_base_url/i.test(output) && customEndpoint) return endpointFailed;
  return null;
}

const endpointRefusesLogin: Explanation = {
  message: 'Claude Code could not authenticate with the configured custom Anthropic endpoint.',
  detail: CHECK_ENDPOINT,
};

function loginFailed(profileSet: boolean): Explanation {
  const cause = profileSet
    ? 'The configured Claude config directory may contain stale or expired auth state.'
    : 'If you use multiple Claude profiles, set CLAUDE_CONFIG_DIR in Settings so Vantrel spawns the same profile that works in your terminal.';
  return {
    message:
      'Claude Code could not authenticate. Run `claude`, use `/login`, then retry the Vantrel request.',
    detail: `The spawned Claude Code process exited before producing a response. ${cause}`,
  };
}

const endpointLacksModel: Explanation = {
  message:
    'Claude Code could not access the selected model through the configured custom endpoint.',
  detail:
    'The custom ANTHROPIC_BASE_URL or proxy may not expose the model Claude Code selected. Change the model, fix the endpoint/proxy, or remove ANTHROPIC_BASE_URL and retry with standard Claude Code auth.',
};

const otherEnvironment: Explanation = {
  message: 'Claude Code appears to be using credentials from a different local environment.',
  detail:
    'Re-authenticate Claude Code in the same Windows, WSL, or shell environment that Vantrel uses. On native Windows, check Windows Credential Manager if `/login` does not repair the session.',
};

const configuredProfileFailed: Explanation = {
  message: 'Claude Code failed while using the configured Claude profile.',
  detail: LOG_IN_TO_PROFILE,
};

const staleProfile: Explanation = {
  message: 'Claude Code may be using a different or stale local profile than your terminal.',
  detail:
    'Run `claude` and `/login`, or set CLAUDE_CONFIG_DIR in Settings when you use multiple Claude profiles.',
};

function silentExit(customEndpoint: boolean, profileSet: boolean): Explanation {
  if (customEndpoint) {
    return {
      message:
        'Claude Code exited before producing diagnostics while using a custom Anthropic endpoint.',
      detail: CHECK_ENDPOINT,
    };
  }
  if (profileSet) {
    return {
      message:
        'Claude Code exited before producing diagnostics while using the configured Claude profile.',
      detail: LOG_IN_TO_PROFILE,
    };
  }
  return {
    message: 'Claude Code exited before producing diagnostics.',
    detail:
      'Run `claude`, use `/login`, and retry. If you use multiple Claude profiles, set CLAUDE_CONFIG_DIR in Settings so Vantrel uses the same profile as your terminal.',
  };
}

const endpointFailed: Explanation = {
  message: 'Claude Code failed while using a custom Anthropic endpoint.',
  detail:
    'Check the ANTHROPIC_BASE_URL endpoint, proxy, model access, and authentication settings, then retry.',
};

const outputOf = ({ stderrTail, stdoutTail }: FailedAgentProcess): string =>
  [stderrTail, stdoutTail].filter(Boolean).join('\n');

const hasCustomEndpoint = ({ env }: FailedAgentProcess): boolean =>
  envValue(env, 'ANTHROPIC_BASE_URL') !== undefined;

/** A variable's value by its name in any letter case; a blank one counts as unset. */
function envValue(env: ProcessEnv = {}, name: string): string | undefined {
  const key = Object.keys(env).find((candidate) => candidate.toUpperCase() === name);
  return (key && env[key]?.trim()) || undefined;
}
