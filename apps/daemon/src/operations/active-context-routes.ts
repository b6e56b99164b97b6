/*
 * Remembers in memory which project and file the user looks at, one value for all pages together.
 * A POST replaces or clears it, and a GET gives it back with the project's name and its age. The
 * value lives in the closure of the register function, so a restart forgets it.
 */
import { recordOf, textOf } from '@vantrel/platform/records';
import type { Router } from 'express';
import type { RouteContext } from '../context.ts';
import { sameOriginOnly } from '../http/gates.ts';

export const ACTIVE_CONTEXT_TTL_MS = 5 * 60_000;

/** The project, and perhaps the file, that the user looks at. */
export interface ActiveContext {
  projectId: string;
  fileName: string | null;
  /** When the user interface last said so, in milliseconds since the epoch. */
  ts: number;
}

export const isFresh = (context: ActiveContext, now: number) =>
  now - context.ts <= ACTIVE_CONTEXT_TTL_MS;

type ActiveContextRoutesContext = Pick<RouteContext, 'db' | 'http' | 'projectStore'>;

export function registerActiveContextRoutes(
  app: Router,
  { db, http, projectStore }: ActiveContextRoutesContext,
): void {
  let active: ActiveContext | undefined;

  const ownPagesOnly = sameOriginOnly(http.resolvedPortRef);

  app.post('/api/active', ownPagesOnly, (request, response) => {
    const body = recordOf(request.body);
    // Just the literal false clears; the string "false" goes on to the projectId check.
    if (body['active'] === false) {
      active = undefined;
      return response.json({ active: false });
    }
    const projectId = textOf(body['projectId']);
    if (!projectId) {
      return http.sendApiError(response, 400, 'BAD_REQUEST', 'projectId is required');
    }
    active = { projectId, fileName: textOf(body['fileName']) ?? null, ts: Date.now() };
    response.json({ active: true, ...active });
  });

  app.get('/api/active', ownPagesOnly, (_request, response) => {
    // One clock reading serves both the check and ageMs, so a reported age can't exceed the limit.
    const now = Date.now();
    if (!active || !isFresh(active, now)) {
      // No timer runs: an expired context is dropped when someone next asks.
      active = undefined;
      return response.json({ active: false });
    }
    // A project that the store doesn't find gives a null name, and the context stays active.
    const projectName = projectStore.getProject(db, active.projectId)?.name ?? null;
    response.json({ active: true, ...active, projectName, ageMs: now - active.ts });
  });
}
