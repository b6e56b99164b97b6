/*
 * Sample requests, responses, stream events and records that agree with one another, most of them
 * set around one project, `tea-house`. Samples with a declared type are checked by the compiler,
 * while the others are plain literals that nothing here holds to a contract. The error samples go
 * through the same constructors as real errors, so their shape follows any change there.
 */
import type { AgentEvent } from './agent-events.ts';
import { type ApiValidationDetails, createApiError, createApiErrorResponse } from './api-errors.ts';
import type { ProjectFile } from './projects.ts';

// One sample of each main shape of the API, for whoever writes a client.

export const exampleChatRequest = {
  agentId: 'claude',
  message: 'Make the hero calmer and give the page more air.',
  currentPrompt: 'Make the hero calmer and give the page more air.',
  systemPrompt: 'You are designing a landing page.',
  projectId: 'tea-house',
  attachments: ['mood-board.png'],
  model: 'default',
  reasoning: null,
};

/**
 * `mtime` is in milliseconds since the Unix epoch, unlike the ISO text in `createdAt` of the live
 * artifact below.
 */
export const exampleProjectFile: ProjectFile = {
  name: 'index.html',
  path: 'index.html',
  type: 'file',
  size: 4096,
  mtime: 1_767_225_600_000,
  kind: 'html',
  mime: 'text/html; charset=utf-8',
};

/**
 * Kept apart for its annotation: inside the untyped list below, a misspelt field would compile.
 */
const exampleAgentEvent: AgentEvent = { type: 'text_delta', delta: 'The hero is calmer now.' };

/**
 * The `agent` event carries a whole `AgentEvent`, its `type` included, while `stdout` carries
 * plain text in `chunk`.
 */
export const exampleChatSseEvents = [
  { event: 'start', data: { bin: 'claude', cwd: '/home/ada/.vx/projects/tea-house' } },
  { event: 'agent', data: exampleAgentEvent },
  { event: 'stdout', data: { chunk: 'Done.\n' } },
  { event: 'end', data: { code: 0 } },
];

/**
 * Text comes directly as `delta` here, without the inner `type` of the chat stream.
 */
export const exampleProxySseEvents = [
  { event: 'start', data: { model: 'gpt-5' } },
  { event: 'delta', data: { delta: 'A calmer hero could begin with' } },
  { event: 'end', data: { code: 0 } },
];

/**
 * Not retryable, because the same request would lack its message again.
 */
export const exampleApiErrorResponse = createApiErrorResponse(
  createApiError('BAD_REQUEST', 'Missing message', { retryable: false }),
);

/**
 * `details` of an error is `unknown`, so this annotation is what checks the shape of the issues.
 */
const exampleValidationDetails: ApiValidationDetails = {
  kind: 'validation',
  issues: [
    {
      path: 'document.templatePath',
      message: 'document.templatePath must be template.html',
      code: 'INVALID_TEMPLATE_PATH',
    },
  ],
};

/**
 * The further fields are spread beside `code` and `message`, which puts the issues at
 * `error.details.issues`.
 */
export const exampleLiveArtifactValidationErrorResponse = createApiErrorResponse(
  createApiError('LIVE_ARTIFACT_INVALID', 'Live artifact validation failed', {
    details: exampleValidationDetails,
    retryable: false,
  }),
);

export const exampleHealthResponse = { ok: true, service: 'daemon' };

export const exampleLiveArtifactCreateInput = {
  title: 'Open issues',
  slug: 'open-issues',
  preview: { type: 'html', entry: 'index.html' },
  document: {
    format: 'html_template_v1',
    templatePath: 'template.html',
    generatedPreviewPath: 'index.html',
    dataPath: 'data.json',
    dataJson: { repository: 'tea-house', open: 12 },
  },
};

export const exampleLiveArtifactUpdateInput = { title: 'Open issues this week', pinned: true };

/**
 * `preview` and `document` are the very objects of the create sample, so changing them in one
 * place changes both samples.
 */
export const exampleLiveArtifact = {
  schemaVersion: 1,
  id: 'open-issues',
  projectId: 'tea-house',
  title: exampleLiveArtifactCreateInput.title,
  slug: exampleLiveArtifactCreateInput.slug,
  status: 'active',
  pinned: false,
  preview: exampleLiveArtifactCreateInput.preview,
  refreshStatus: 'idle',
  createdAt: '2026-01-01T00:00:00.000Z',
  updatedAt: '2026-01-01T00:00:00.000Z',
  document: exampleLiveArtifactCreateInput.document,
};

/**
 * One constant for the tool and the three lists that refer to it, so that the names can't drift
 * apart.
 */
const exampleToolName = 'github.github_get_issue';

export const exampleConnectorDetail = {
  id: 'github',
  name: 'GitHub',
  provider: 'composio',
  category: 'Developer',
  status: 'connected',
  accountLabel: 'ada',
  tools: [
    {
      name: exampleToolName,
      title: 'Get an issue',
      inputSchemaJson: { type: 'object', properties: { issue_number: { type: 'integer' } } },
      safety: { sideEffect: 'read', approval: 'auto', reason: 'Only reads issues.' },
      refreshEligible: true,
      curation: { useCases: ['personal_daily_digest'], reason: 'Shows what changed overnight.' },
    },
  ],
  allowedToolNames: [exampleToolName],
  curatedToolNames: [exampleToolName],
  featuredToolNames: [exampleToolName],
  auth: { provider: 'composio', configured: true },
};
