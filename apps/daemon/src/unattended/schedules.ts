import { insertRoutineRun, listRoutines, updateRoutineRun } from '../store/routines.ts';
import { createOrbitRunHandler, createOrbitTemplateResolver } from './digest/orbit-run.ts';
import { OrbitService } from './digest/orbit-service.ts';
import { routineDbRowToContract } from './routines/routine-record.ts';
import { createRoutineRunHandler } from './routines/routine-run.ts';
import { RoutineService } from './routines/routine-service.ts';
import type { UnattendedServices } from './unattended-run.ts';
import { onLocalTimeZoneChange } from './wall-times.ts';

export interface Schedules {
  orbitService: OrbitService;
  routineService: RoutineService;
}

export function createSchedules(services: UnattendedServices): Schedules {
  const { db, paths } = services;
  return {
    orbitService: new OrbitService(
      paths.RUNTIME_DATA_DIR,
      // Agents can't register live artifacts yet.
      createOrbitRunHandler(services, async () => []),
      createOrbitTemplateResolver(paths),
    ),
    routineService: new RoutineService(
      {
        list: () => listRoutines(db).map((row) => routineDbRowToContract(row)),
        insertRun: (run) => insertRoutineRun(db, run),
        updateRun: (id, outcome) => updateRoutineRun(db, id, outcome),
      },
      createRoutineRunHandler(services),
    ),
  };
}

/** The routines run by themselves from here on, the daily digest once it knows its settings. */
export function startSchedules({ orbitService, routineService }: Schedules): void {
  routineService.start();
  onLocalTimeZoneChange(() => {
    orbitService.rearm();
    routineService.rescheduleAll();
  });
}

export function stopSchedules({ orbitService, routineService }: Schedules): void {
  orbitService.stop();
  routineService.stop();
}
