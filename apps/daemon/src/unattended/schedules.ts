/*
 * Builds the two services that start agent runs by themselves, and starts and stops them together.
 * The modules that carry out a run are imported inside callbacks handed to `onDemand`, not with
 * the static imports above. Once started, both services share one watch on the machine's clock,
 * which has them plan their next times anew.
 */
import { onDemand } from '@vantrel/platform/on-demand';
import { insertRoutineRun, listRoutines, updateRoutineRun } from '../store/routines.ts';
import { OrbitService } from './digest/orbit-service.ts';
import { routineDbRowToContract } from './routines/routine-record.ts';
import { RoutineService } from './routines/routine-service.ts';
import type { UnattendedServices } from './unattended-run.ts';
import { onLocalClockChange } from './wall-times.ts';

export interface Schedules {
  orbitService: OrbitService;
  routineService: RoutineService;
}

export function createSchedules(services: UnattendedServices): Schedules {
  const { db, paths } = services;
  const digest = () => import('./digest/orbit-run.ts');
  return {
    orbitService: new OrbitService(
      paths.RUNTIME_DATA_DIR,
      // Agents can't register live artifacts yet.
      onDemand(async () => (await digest()).createOrbitRunHandler(services, async () => [])),
      onDemand(async () => (await digest()).createOrbitTemplateResolver(paths)),
    ),
    routineService: new RoutineService(
      {
        list: () => listRoutines(db).map((row) => routineDbRowToContract(row)),
        insertRun: (run) => insertRoutineRun(db, run),
        updateRun: (id, outcome) => updateRoutineRun(db, id, outcome),
      },
      onDemand(async () => {
        const { createRoutineRunHandler } = await import('./routines/routine-run.ts');
        return createRoutineRunHandler(services);
      }),
    ),
  };
}

/** The routines run by themselves from here on, the daily digest once it knows its settings. */
export function startSchedules({ orbitService, routineService }: Schedules): void {
  routineService.start();
  // One waiting service is enough; while neither waits, the watch leaves the time zone alone.
  const isWaiting = () => orbitService.isWaiting || routineService.isWaiting;
  onLocalClockChange(isWaiting, () => {
    // Also reached at the first tick that finds a service waiting, as no zone is known by then, so
    // both must bear this call without any change of the clock.
    orbitService.rearm();
    routineService.rescheduleAll();
  });
}

export function stopSchedules({ orbitService, routineService }: Schedules): void {
  orbitService.stop();
  routineService.stop();
}
