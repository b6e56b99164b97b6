import type { Project } from '@vantrel/contracts/projects';
import type { Response } from 'express';
import type { EventSinks, ProjectEventSink } from '../http/event-sinks.ts';
import type { CreateSseResponse } from '../http/event-stream.ts';
import type { FileSubscription, subscribe } from './files/watchers.ts';

export interface ProjectEventSources {
  projectsRoot: string;
  createSseResponse: CreateSseResponse;
  activeProjectEventSinks: EventSinks['activeProjectEventSinks'];
  subscribeFileEvents: typeof subscribe;
}

/** Streams what happens in a project, and to its files, until the client leaves. */
export function streamProjectEvents(
  response: Response,
  project: Project,
  sources: ProjectEventSources,
): void {
  const { projectsRoot, createSseResponse, activeProjectEventSinks, subscribeFileEvents } = sources;
  const stream = createSseResponse(response);
  const sink: ProjectEventSink = (event) => stream.send(event.type, event);
  const sinks = activeProjectEventSinks.get(project.id) ?? new Set();
  activeProjectEventSinks.set(project.id, sinks.add(sink));

  let files: FileSubscription | undefined;
  response.once('close', () => {
    // A watcher that can't be closed has nobody to tell.
    files?.unsubscribe().catch(() => {});
    sinks.delete(sink);
    if (sinks.size === 0 && activeProjectEventSinks.get(project.id) === sinks) {
      activeProjectEventSinks.delete(project.id);
    }
  });

  try {
    files = subscribeFileEvents(projectsRoot, project.id, sink, { metadata: project.metadata });
    files.ready.then(() => stream.send('ready', { projectId: project.id }));
  } catch {
    // A project without a folder of its own still has other events.
  }
}
