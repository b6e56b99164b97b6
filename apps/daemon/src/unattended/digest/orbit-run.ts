/*
 * Starts one unattended agent run for a digest request, in a new project of its own, and judges
 * afterwards what came of it. The handler settles the agent and the design system, stages the
 * template's folder, starts the run and hands back its ids without waiting for the agent. The
 * outcome follows as a promise, which looks among the project's live artifacts for the one that
 * this run registered. The resolver supplies the template that such a request carries.
 */
import { randomUUID } from 'node:crypto';
import { basename } from 'node:path';
import { listSkills } from '../../library/skills/list-skills.ts';
import { findSkillById } from '../../library/skills/skill-ids.ts';
import { stageActiveSkill } from '../../library/skills/stage-skill.ts';
import { ensureProject } from '../../projects/files/paths.ts';
import { readAppConfig } from '../../settings/app-config.ts';
import type { DaemonPaths } from '../../startup/folders.ts';
import {
  chooseAgent,
  startUnattendedRun,
  type UnattendedRun,
  type UnattendedServices,
} from '../unattended-run.ts';
import { formatLocalProjectTimestamp } from '../wall-times.ts';
import type { OrbitRunHandler, OrbitTemplateResolver } from './orbit-service.ts';
import { unattendedOrbitInstructions } from './prompts.ts';
import type { OrbitAgentResult, OrbitTemplate } from './records.ts';
import { buildOrbitNoLiveArtifactSummary } from './run-summary.ts';

/** What a digest run needs to know of a project's live artifacts. */
export type ListLiveArtifacts = (
  projectsRoot: string,
  projectId: string,
) => Promise<{ id: string; title: string; createdByRunId?: string }[]>;

const LIVE_ARTIFACT_SKILL = 'live-artifact';

export function createOrbitRunHandler(
  services: UnattendedServices,
  listLiveArtifacts: ListLiveArtifacts,
): OrbitRunHandler {
  const { paths } = services;
  return async ({ trigger, startedAt, prompt, systemPrompt, template }) => {
    // Read anew for each run, so a changed agent or design system counts from the next run on.
    const settings = await readAppConfig(paths.RUNTIME_DATA_DIR);
    const agentId = await chooseAgent(settings);
    if (!agentId) {
      throw new Error(
        'No available agent is configured for Riviv. Choose an agent in Settings first.',
      );
    }
    const projectId = `orbit-${randomUUID()}`;
    const title = `Riviv · ${formatLocalProjectTimestamp(startedAt)}`;
    // Only an explicit `false` drops the design system. Without a template the comparison sees
    // `undefined`, so the one from the settings applies, or null when none is set.
    const designSystemId =
      template?.designSystemRequired === false ? null : (settings.designSystemId ?? null);

    // First, since it waits for the disk: a run that is noted down is started at once.
    if (template) await stageTemplate(template, paths, projectId);
    const run = startUnattendedRun(
      services,
      {
        by: 'orbit',
        trigger,
        agentId,
        projectId,
        newProject: { kind: 'orbit', trigger },
        title,
        startedAt: Date.now(),
        prompt,
        systemPrompt: unattendedOrbitInstructions(systemPrompt, template),
        skillId: LIVE_ARTIFACT_SKILL,
        designSystemId,
      },
      settings,
    );
    // A function rather than a list: the artifact does not exist yet, so the lookup has to wait
    // until the agent has ended.
    const artifacts = () => listLiveArtifacts(paths.PROJECTS_DIR, projectId);
    return {
      projectId,
      agentRunId: run.agentRunId,
      completion: resultOf(run, projectId, artifacts),
    };
  };
}

/**
 * A refused staging only logs, since the system prompt carries the template's body as well. An
 * error thrown here rejects the handler before any run has started.
 */
async function stageTemplate(
  { dir }: OrbitTemplate,
  { PROJECTS_DIR }: DaemonPaths,
  projectId: string,
): Promise<void> {
  const folder = await ensureProject(PROJECTS_DIR, projectId);
  const result = await stageActiveSkill(folder, basename(dir), dir);
  if (result.staged) return;
  console.warn(
    `[vx] orbit template skill-stage skipped: ${result.reason}; falling back to prompt-embedded instructions`,
  );
}

/**
 * The artifact decides, not the agent's word: "succeeded" without one becomes "failed", while
 * "canceled" with one stays "canceled" and still names the artifact.
 */
async function resultOf(
  { agentRunId, ended }: UnattendedRun,
  projectId: string,
  listArtifacts: () => ReturnType<ListLiveArtifacts>,
): Promise<OrbitAgentResult> {
  const { status, answer } = await ended;
  const artifact = (await listArtifacts()).find(
    ({ createdByRunId }) => createdByRunId === agentRunId,
  );
  if (artifact) {
    return {
      agentRunId,
      status,
      artifactId: artifact.id,
      artifactProjectId: projectId,
      summary: `Agent ${status} and registered live artifact ${artifact.title}.`,
    };
  }
  return status === 'succeeded'
    ? { agentRunId, status: 'failed', summary: buildOrbitNoLiveArtifactSummary(answer) }
    : {
        agentRunId,
        status,
        summary: `Agent ${status} but did not register a live artifact for this Riviv run.`,
      };
}

/** Finds the skills that are made for digests. */
export function createOrbitTemplateResolver({
  ALL_SKILL_LIKE_ROOTS,
}: DaemonPaths): OrbitTemplateResolver {
  return async (skillId) => {
    // A skill of another scenario gives null, just like an unknown id.
    const skill = findSkillById(await listSkills(ALL_SKILL_LIKE_ROOTS), skillId);
    return skill?.scenario === 'orbit' ? skill : null;
  };
}
