import type { AgentAuthStatus } from '../diagnosis/cursor-login.ts';
import { AGENT_INSTALL_LINKS, type AgentInstallLinks } from '../install-links.ts';
import { type AgentDef, DEFAULT_MODEL_OPTION, type ModelOption } from '../types.ts';

/** What of a definition the user interface gets to see. */
export type PublishedAgentDef = Omit<
  AgentDef,
  | 'buildArgs'
  | 'listModels'
  | 'fetchModels'
  | 'fallbackModels'
  | 'helpArgs'
  | 'capabilityFlags'
  | 'fallbackBins'
  | 'maxPromptArgBytes'
  | 'env'
>;

export interface DetectedAgent extends PublishedAgentDef, AgentInstallLinks {
  models: ModelOption[];
  /** An executable was found and could be started. */
  available: boolean;
  /** The executable that was found, which may be a wrapper of what is started. */
  path?: string;
  /** Null when the program runs but didn't tell. */
  version?: string | null;
  authStatus?: AgentAuthStatus['status'];
  authMessage?: string;
}

export function stripFns(def: AgentDef): PublishedAgentDef {
  const {
    buildArgs: _buildArgs,
    listModels: _listModels,
    fetchModels: _fetchModels,
    fallbackModels: _fallbackModels,
    helpArgs: _helpArgs,
    capabilityFlags: _capabilityFlags,
    fallbackBins: _fallbackBins,
    maxPromptArgBytes: _maxPromptArgBytes,
    env: _env,
    ...published
  } = def;
  return published;
}

export function unavailableAgent(def: AgentDef): DetectedAgent {
  return {
    ...stripFns(def),
    models: builtInModels(def),
    available: false,
    ...installMetaForAgent(def.id),
  };
}

export const builtInModels = (def: AgentDef): ModelOption[] => [
  ...(def.fallbackModels ?? [DEFAULT_MODEL_OPTION]),
];

export function installMetaForAgent(agentId: string): AgentInstallLinks {
  const links = AGENT_INSTALL_LINKS[agentId];
  const installUrl = sanitizeHttpsUrl(links?.installUrl);
  const docsUrl = sanitizeHttpsUrl(links?.docsUrl);
  return { ...(installUrl && { installUrl }), ...(docsUrl && { docsUrl }) };
}

/** The address in its normal form; none when it isn't an https one. */
export function sanitizeHttpsUrl(value: string | undefined): string | undefined {
  const url = value ? URL.parse(value) : null;
  return url?.protocol === 'https:' ? url.href : undefined;
}
