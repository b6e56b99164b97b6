/*
 * Turns a due routine into an unattended agent run. The handler reads the settings afresh, picks
 * an agent, settles which project to use and hands everything to `startUnattendedRun`. It returns
 * as soon as the run has started, with a promise for its end, and whatever goes wrong earlier
 * rejects the handler.
 */
import { randomUUID } from 'node:crypto';
import { readAppConfig } from '../../settings/app-config.ts';
import { getProject } from '../../store/projects.ts';
import { chooseAgent, startUnattendedRun, type UnattendedServices } from '../unattended-run.ts';
import { formatLocalProjectTimestamp } from '../wall-times.ts';
import type { RoutineRunHandler } from './routine-service.ts';

export function createRoutineRunHandler(services: UnattendedServices): RoutineRunHandler {
  const { db, paths } = services;
  return async ({ routine, trigger, startedAt }) => {
    const settings = await readAppConfig(paths.RUNTIME_DATA_DIR);
    const agentId = await chooseAgent(settings, routine.agentId);
    // Thrown before anything has started, so the routine service records no run.
    if (!agentId) {
      throw new Error('No available agent is configured. Choose an agent in Settings first.');
    }
    const { name, prompt, skillId, target } = routine;
    const designSystemId = settings.designSystemId ?? null;
    const stamp = formatLocalProjectTimestamp(Temporal.Instant.fromEpochMilliseconds(startedAt));
    const title = `${name} · ${stamp}`;

    // The project was there when the routine was saved but can have been deleted since.
    if (target.mode === 'reuse' && !getProject(db, target.projectId)) {
      throw new Error(`Routine target project ${target.projectId} not found`);
    }
    // Only a run outside reuse mode carries `newProject`, under an id made up for this run, so two
    // runs of one routine never share such a project.
    const project =
      target.mode === 'reuse'
        ? { projectId: target.projectId }
        : {
            projectId: `routine-${randomUUID()}`,
            newProject: { kind: 'other', intent: 'routine', routineId: routine.id, trigger },
          };

    const run = startUnattendedRun(
      services,
      {
        by: 'routine',
        trigger,
        agentId,
        ...project,
        title,
        startedAt,
        prompt,
        systemPrompt: unattendedInstructions(name),
        skillId,
        designSystemId,
      },
      settings,
    );
    // `completion` stays pending while the agent works; the service waits for it separately to
    // update the row of the run.
    return {
      projectId: project.projectId,
      conversationId: run.conversationId,
      agentRunId: run.agentRunId,
      completion: run.ended.then(({ status }) => ({
        status,
        summary: `Routine "${name}" ${status}.`,
      })),
    };
  };
}

/**
 * The name is put into the text as it is, inside double quotes.
 */
const unattendedInstructions = (name: string) =>
  `You are running an unattended, scheduled routine named "${name}".
Nobody is there to answer: ask no follow-up questions, emit no \`question-form\` element and wait for no input. Pick reasonable defaults and finish the task.`;
