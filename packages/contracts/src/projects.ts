/**
 * Free-form; its writers own it and nothing checks it on the way in. Keys with a meaning:
 * `kind`, `baseDir`, `importedFrom`, `fromTrustedPicker`, `linkedDirs`, `entryFile`, `templateId`,
 * `skipDiscoveryBrief`, `trigger`, `intent`, `routineId`, `critiqueTheaterEnabled`.
 */
export type ProjectMetadata = Record<string, unknown>;

/** All times of these records are milliseconds since the epoch, unless they are text. */
export type Project = {
  id: string;
  name: string;
  skillId: string | null;
  designSystemId: string | null;
  pendingPrompt?: string;
  metadata?: ProjectMetadata;
  appliedPluginSnapshotId?: string;
  customInstructions?: string;
  createdAt: number;
  updatedAt: number;
};

export type ProjectStatusValue =
  'not_started' | 'queued' | 'running' | 'awaiting_input' | 'succeeded' | 'failed' | 'canceled';

export type ProjectStatus = { value: ProjectStatusValue; updatedAt?: number; runId?: string };

export type ProjectTemplate = {
  id: string;
  name: string;
  description?: string;
  sourceProjectId?: string;
  files: ProjectTemplateFile[];
  createdAt: number;
};

export type ProjectTemplateFile = { name: string; content: string };

export type Conversation = {
  id: string;
  projectId: string;
  title: string | null;
  createdAt: number;
  updatedAt: number;
  /** Absent until an assistant message has a run status. */
  latestRun?: ConversationRunSummary;
};

export type ConversationRunSummary = {
  status: string;
  startedAt?: number;
  endedAt?: number;
  durationMs?: number;
};

/**
 * The fields of type `unknown` are kept exactly as the client wrote them; their usual forms are
 * lists of `MessageEvent`, `MessageAttachment`, preview comments and `ProjectFile`.
 */
export type ChatMessage = {
  id: string;
  /** "user" or "assistant". */
  role: string;
  content: string;
  agentId?: string;
  agentName?: string;
  runId?: string;
  runStatus?: string;
  lastRunEventId?: string;
  events?: unknown;
  attachments?: unknown;
  commentAttachments?: unknown;
  producedFiles?: unknown;
  feedback?: unknown;
  createdAt: number;
  startedAt?: number;
  endedAt?: number;
};

/** One step of an answer as the client stores it with the message; not an `AgentEvent`. */
export type MessageEvent =
  | { kind: 'text' | 'thinking'; text: string }
  | { kind: 'tool_use'; id: string; name: string; input: unknown }
  | { kind: 'tool_result'; toolUseId: string; content: string; isError: boolean }
  | { kind: 'status'; label: string }
  | { kind: 'usage'; durationMs?: number };

export type MessageAttachment = {
  path: string;
  name: string;
  kind: 'image' | 'file';
  size?: number;
};

export type PreviewCommentStatus =
  'open' | 'attached' | 'applying' | 'needs_review' | 'resolved' | 'failed';

export type ElementPosition = { x: number; y: number; width: number; height: number };

/** One element of a group ("pod") that a comment is pinned to. */
export type PodMember = {
  elementId: string;
  selector: string;
  label: string;
  text: string;
  position: ElementPosition;
  htmlHint: string;
};

export type PreviewComment = {
  id: string;
  projectId: string;
  conversationId: string;
  filePath: string;
  elementId: string;
  selector: string;
  label: string;
  text: string;
  position: ElementPosition;
  htmlHint: string;
  selectionKind: 'element' | 'pod';
  memberCount?: number;
  podMembers?: PodMember[];
  note: string;
  status: PreviewCommentStatus;
  createdAt: number;
  updatedAt: number;
};

/** The files open in the editor, in order, and the active one. */
export type ProjectTabs = { tabs: string[]; active: string | null };

/** Marks a project file as a designed result; stored beside it as "<file>.artifact.json". */
export type ArtifactManifest = {
  version: number;
  kind: string;
  title: string;
  /** Project-relative name of the file described. */
  entry: string;
  renderer: string;
  status: string;
  exports: string[];
  /** Relative to the folder of the entry file, with "/" separators. */
  supportingFiles?: string[];
  /** ISO 8601 in UTC, as is `updatedAt`; an inferred manifest has neither. */
  createdAt?: string;
  updatedAt?: string;
  sourceSkillId?: string;
  designSystemId?: string;
  metadata?: Record<string, unknown>;
};

export type ProjectFile = {
  /** Project-relative, with "/" separators on every platform. */
  name: string;
  /** Always the same as `name`. */
  path: string;
  /** Only on entries of a listing. */
  type?: 'file';
  size: number;
  mtime: number;
  kind: string;
  mime: string;
  artifactKind?: string;
  artifactManifest?: ArtifactManifest | null;
};
