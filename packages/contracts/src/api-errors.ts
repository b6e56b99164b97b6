export const API_ERROR_CODES = [
  // Requests and the API as a whole
  'BAD_REQUEST',
  'UNAUTHORIZED',
  'FORBIDDEN',
  'NOT_FOUND',
  'CONFLICT',
  'PAYLOAD_TOO_LARGE',
  'UNSUPPORTED_MEDIA_TYPE',
  'VALIDATION_FAILED',
  'AGENT_UNAVAILABLE',
  'AGENT_AUTH_REQUIRED',
  'AGENT_EXECUTION_FAILED',
  'AGENT_PROMPT_TOO_LARGE',
  'PROJECT_NOT_FOUND',
  'FILE_NOT_FOUND',
  'ARTIFACT_NOT_FOUND',
  'ARTIFACT_REGRESSION',
  'UPSTREAM_UNAVAILABLE',
  'RATE_LIMITED',
  'DESKTOP_AUTH_PENDING',
  // Tool endpoints for running agents
  'TOOL_TOKEN_MISSING',
  'TOOL_TOKEN_INVALID',
  'TOOL_TOKEN_EXPIRED',
  'TOOL_ENDPOINT_DENIED',
  'TOOL_OPERATION_DENIED',
  // Live artifacts
  'LIVE_ARTIFACT_NOT_FOUND',
  'LIVE_ARTIFACT_INVALID',
  'LIVE_ARTIFACT_STORAGE_FAILED',
  'LIVE_ARTIFACT_REFRESH_UNAVAILABLE',
  'LIVE_ARTIFACT_REFRESH_TIMEOUT',
  'REFRESH_LOCKED',
  'REFRESH_TIMED_OUT',
  'REFRESH_FAILED',
  'OUTPUT_TOO_LARGE',
  'TEMPLATE_BINDING_INVALID',
  'REDACTION_REQUIRED',
  // Connectors
  'CONNECTOR_NOT_FOUND',
  'CONNECTOR_NOT_CONNECTED',
  'CONNECTOR_DISABLED',
  'CONNECTOR_TOOL_NOT_FOUND',
  'CONNECTOR_SAFETY_DENIED',
  'CONNECTOR_INPUT_SCHEMA_MISMATCH',
  'CONNECTOR_RATE_LIMITED',
  'CONNECTOR_OUTPUT_TOO_LARGE',
  'CONNECTOR_EXECUTION_FAILED',
  'INTERNAL_ERROR',
] as const;

/** Further fields of an error; a sender may add its own. */
export type ApiErrorInit = {
  details?: unknown;
  /** False: repeating the request fails the same way. Absent: no statement. */
  retryable?: boolean;
  [field: string]: unknown;
};

/** `code` is normally one of `API_ERROR_CODES`, but readers accept any. */
export type ApiError = ApiErrorInit & { code: string; message: string };

export type ApiErrorResponse = { error: ApiError };

/** One entry of the `issues` that a validation failure carries in its `details`. */
export type ApiValidationIssue = { path: string; message: string; code?: string };

export type ApiValidationDetails = { kind: 'validation'; issues: ApiValidationIssue[] };

export function createApiError(code: string, message: string, init: ApiErrorInit = {}): ApiError {
  return { code, message, ...init };
}

export function createApiErrorResponse(error: ApiError): ApiErrorResponse {
  return { error };
}
