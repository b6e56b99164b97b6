export interface AgentAuthStatus {
  status: 'ok' | 'missing' | 'unknown';
  message?: string;
}

const CURSOR_AUTH_GUIDANCE =
  'Cursor Agent is not authenticated. Run `cursor-agent login`, then `cursor-agent status`, and retry. For automation, ensure CURSOR_API_KEY is set in the Vantrel process environment.';

const CURSOR_AUTH_FAILURE =
  /authentication required|not authenticated|not logged in|unauthenticated|agent login|cursor_api_key/i;

export const cursorAuthGuidance = (): string => CURSOR_AUTH_GUIDANCE;

export function isCursorAuthFailureText(text: string | null | undefined): boolean {
  return text ? CURSOR_AUTH_FAILURE.test(text) : false;
}

/** Recognises a missing login in what an agent printed; only Cursor Agent's is known. */
export function classifyAgentAuthFailure(
  agentId: string,
  text: string | null | undefined,
): AgentAuthStatus | null {
  if (agentId !== 'cursor-agent' || !isCursorAuthFailureText(text)) return null;
  return { status: 'missing', message: CURSOR_AUTH_GUIDANCE };
}
