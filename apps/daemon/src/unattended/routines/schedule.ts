/*
 * Checks schedules and targets that come from outside, and works out when a schedule fires next.
 * Validation narrows unknown values for the callers, and the search runs it again because stored
 * schedules can be damaged. Hourly schedules are then searched minute by minute on the local
 * clock, the others day by day in their own zone. Neither search looks ahead without limit.
 */
import { isRecord, textOf } from '@vantrel/platform/records';
import {
  isAfter,
  isKnownTimeZone,
  isValidWallTime,
  localTimeZone,
  wallTimeInstants,
} from '../wall-times.ts';

export type RoutineSchedule =
  /** Every hour, on the clock of this machine. */
  | { kind: 'hourly'; minute: number }
  /** "weekdays" are Monday to Friday. */
  | { kind: 'daily' | 'weekdays'; time: string; timezone: string }
  /** 0 is Sunday. */
  | { kind: 'weekly'; weekday: number; time: string; timezone: string };

export type RoutineTarget = { mode: 'create_each_run' } | { mode: 'reuse'; projectId: string };

export function validateSchedule(schedule: unknown): asserts schedule is RoutineSchedule {
  if (!isRecord(schedule)) throw new Error('schedule is required');
  const { kind, minute, time, timezone, weekday } = schedule;
  // The first problem found is the one reported: for a weekly schedule the time, then the zone,
  // then the weekday.
  switch (kind) {
    case 'hourly':
      if (isWholeNumber(minute, 59)) return;
      throw new Error('hourly.minute must be an integer 0-59');
    case 'daily':
    case 'weekdays':
    case 'weekly':
      if (!isValidWallTime(time)) throw new Error(`Invalid time: ${time}`);
      if (!isKnownTimeZone(timezone)) throw new Error(`Invalid timezone: ${timezone}`);
      // Daily and weekday schedules are done here; only a weekly one has a weekday to check.
      if (kind !== 'weekly' || isWholeNumber(weekday, 6)) return;
      throw new Error('weekly.weekday must be 0-6');
    default:
      throw new Error(`Unsupported schedule kind: ${kind}`);
  }
}

export function validateTarget(target: unknown): asserts target is RoutineTarget {
  if (!isRecord(target)) throw new Error('target is required');
  const { mode, projectId } = target;
  if (mode === 'reuse') {
    // Checks only that an id is given; whether the project exists is for callers with a database
    // to find out.
    if (!textOf(projectId)) throw new Error('Reuse target requires a projectId');
  } else if (mode !== 'create_each_run') {
    throw new Error(`Unsupported routine target mode: ${mode}`);
  }
}

const isWholeNumber = (value: unknown, most: number) =>
  typeof value === 'number' && Number.isInteger(value) && value >= 0 && value <= most;

/** When a schedule fires next, strictly after `now`; none for a stored one that isn't valid. */
export function nextRunAtForSchedule(
  schedule: unknown,
  now: Temporal.Instant,
  localZone = localTimeZone(),
): Temporal.Instant | undefined {
  try {
    // Also narrows the type, which the lines after the try block depend on.
    validateSchedule(schedule);
  } catch {
    return undefined;
  }
  if (schedule.kind === 'hourly') return nextHourlyRunAt(schedule.minute, now, localZone);
  return nextWallTimeMatching(schedule.timezone, schedule.time, weekdayTest(schedule), now);
}

type WeekdayTest = (weekday: number) => boolean;

function weekdayTest(schedule: Exclude<RoutineSchedule, { kind: 'hourly' }>): WeekdayTest {
  switch (schedule.kind) {
    case 'daily':
      return () => true;
    case 'weekdays':
      return (weekday) => weekday >= 1 && weekday <= 5;
    case 'weekly':
      return (weekday) => weekday === schedule.weekday;
  }
}

function nextWallTimeMatching(
  zone: string,
  time: string,
  accepts: WeekdayTest,
  now: Temporal.Instant,
): Temporal.Instant | undefined {
  // The date in the schedule's zone, which can differ from the one on this machine.
  const today = now.toZonedDateTimeISO(zone).toPlainDate();
  // From yesterday, since a time skipped just before midnight comes after it.
  for (let days = -1; days < 14; days++) {
    // Runs from -1 to 13. A weekly time that has already passed today is found at 7.
    const date = today.add({ days });
    // Temporal counts Monday as 1 and Sunday as 7; the remainder makes Sunday 0, as schedules have
    // it.
    if (!accepts(date.dayOfWeek % 7)) continue;
    // A date can have two such instants when clocks go back. With 05:30Z and 06:30Z, and `now` at
    // 05:30Z, the second one is taken.
    const next = wallTimeInstants(date, time, zone).find((instant) => isAfter(instant, now));
    if (next) return next;
  }
  return undefined;
}

/** Minute by minute, since some zones change their clocks by half an hour. */
function nextHourlyRunAt(
  minute: number,
  now: Temporal.Instant,
  zone: string,
): Temporal.Instant | undefined {
  // Candidates are whole minutes, and the first is the one after the current: from 04:45:30 the
  // search begins at 04:46, so it never returns `now` itself.
  const current = now.round({ smallestUnit: 'minute', roundingMode: 'floor' });
  // An hour isn't enough. Where 02:00 jumps to 02:30, minute 15 comes at 01:15 and then at 03:15,
  // 90 minutes later.
  for (let minutes = 1; minutes <= 120; minutes++) {
    const candidate = current.add({ minutes });
    if (candidate.toZonedDateTimeISO(zone).minute === minute) return candidate;
  }
  return undefined;
}
