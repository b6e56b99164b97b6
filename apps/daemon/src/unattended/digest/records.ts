/*
 * Holds the shapes that a digest run passes through: a request goes to the agent handler, which
 * answers with a start; the result promised there is turned into the summary that is stored.
 */
import type { RunTrigger } from '../unattended-run.ts';

/** The skill that a digest follows. */
export interface OrbitTemplate {
  id: string;
  name: string;
  examplePrompt: string;
  dir: string;
  body: string;
  designSystemRequired: boolean;
}

export interface OrbitRunRequest {
  trigger: RunTrigger;
  /** ISO 8601 in UTC. */
  startedAt: string;
  prompt: string;
  systemPrompt: string;
  template: OrbitTemplate | null;
}

export interface OrbitRunStart {
  projectId: string;
  agentRunId: string;
  /** Settles when the agent has ended. */
  completion: Promise<OrbitAgentResult>;
}

export interface OrbitAgentResult {
  agentRunId: string;
  /**
   * Wider than the three values of `OrbitResult`: "canceled", for one, is recorded as "skipped".
   */
  status: string;
  artifactId?: string;
  artifactProjectId?: string;
  summary: string;
}

/** What is kept of a digest run. */
export interface OrbitRunSummary {
  id: string;
  startedAt: string;
  completedAt: string;
  trigger: RunTrigger;
  /**
   * The configured id stays here even when no such template was found.
   */
  templateSkillId: string | null;
  connectorsChecked: number;
  connectorsSucceeded: number;
  connectorsFailed: number;
  connectorsSkipped: number;
  agentRunId: string;
  artifactId?: string;
  artifactProjectId?: string;
  results: OrbitResult[];
  markdown: string;
}

export interface OrbitResult {
  connectorId: string;
  connectorName: string;
  /**
   * The optional members get no line in the markdown when absent.
   */
  accountLabel?: string;
  status: 'succeeded' | 'failed' | 'skipped';
  toolTitle?: string;
  toolName?: string;
  summary: string;
  error?: string;
}
