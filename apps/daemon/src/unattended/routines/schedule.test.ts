/*
 * Checks the fire times of routines and of the daily digest against fixed instants, most of them
 * around clock changes, and the messages for invalid input. Wall times in the cases belong to the
 * named zone, while start and expected times are in UTC. The two kinds of schedule differ on
 * purpose in one case: a time that the clock shows twice fires a routine twice but the digest
 * once.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { nextDailyRunAt } from '../digest/orbit-service.ts';
import { localTimeZone } from '../wall-times.ts';
import { nextRunAtForSchedule, validateSchedule, validateTarget } from './schedule.ts';

type Zone = string;
/**
 * Each time in `next` becomes the starting point for finding the one after it. `localZone` matters
 * to hourly schedules only, as the others name their zone.
 */
type Fires = [schedule: object, now: string, next: string[], localZone?: Zone];

const daily = (time: string, timezone: Zone) => ({ kind: 'daily', time, timezone });
const weekly = (weekday: number, time: string, timezone: Zone) => ({
  kind: 'weekly',
  weekday,
  time,
  timezone,
});
const hourly = (minute: number) => ({ kind: 'hourly', minute });

// In Berlin 02:30 doesn't exist on 29 March 2026, so the routine fires at 01:30Z, which is 03:30
// there; the next day 02:30 is 00:30Z. In New York 01:30 comes at 05:30Z and, after the clock goes
// back, at 06:30Z.
test('a schedule fires when a person in its zone expects it, clock changes included', () => {
  // In Nuuk the clock jumps from 23:00 on the 28th to midnight, so the skipped 23:30 falls at
  // 00:30 on the 29th. Armed at 00:10, the search has to look at the day before to find it. On
  // Lord Howe the clock goes back by 30 minutes at 15:00Z, so minute 50 comes at 14:50Z and again
  // at 15:20Z.
  const cases: Record<string, Fires> = {
    'later the same day': [
      daily('09:00', 'Asia/Tokyo'),
      '2026-03-01T23:00Z',
      ['2026-03-02T00:00Z'],
    ],
    'at the very time': [daily('09:00', 'UTC'), '2026-03-02T09:00Z', ['2026-03-03T09:00Z']],
    'a skipped time comes an hour later, the next day in time': [
      daily('02:30', 'Europe/Berlin'),
      '2026-03-28T12:00Z',
      ['2026-03-29T01:30Z', '2026-03-30T00:30Z'],
    ],
    'a repeated time comes twice': [
      daily('01:30', 'America/New_York'),
      '2026-10-31T12:00Z',
      ['2026-11-01T05:30Z', '2026-11-01T06:30Z', '2026-11-02T06:30Z'],
    ],
    'armed late on the eve of the change': [
      daily('23:15', 'Europe/Berlin'),
      '2026-03-28T22:30Z',
      ['2026-03-29T21:15Z'],
    ],
    'weekly, armed late on the eve of the change': [
      weekly(0, '23:15', 'Europe/Berlin'),
      '2026-03-28T22:30Z',
      ['2026-03-29T21:15Z', '2026-04-05T21:15Z'],
    ],
    'skipped just before midnight, armed after it': [
      daily('23:30', 'America/Nuuk'),
      '2026-03-29T01:10Z',
      ['2026-03-29T01:30Z', '2026-03-30T00:30Z'],
    ],
    'weekdays leave the weekend out': [
      { ...daily('09:00', 'UTC'), kind: 'weekdays' },
      '2026-03-06T08:00Z',
      ['2026-03-06T09:00Z', '2026-03-09T09:00Z'],
    ],
    'hourly, by the local minute': [
      hourly(15),
      '2026-03-02T04:45Z',
      ['2026-03-02T05:45Z'],
      'Asia/Kolkata',
    ],
    'hourly, where clocks change by half an hour': [
      hourly(50),
      '2026-04-04T14:30Z',
      ['2026-04-04T14:50Z', '2026-04-04T15:20Z', '2026-04-04T16:20Z'],
      'Australia/Lord_Howe',
    ],
  };
  for (const [name, [schedule, start, expected, localZone = 'UTC']] of Object.entries(cases)) {
    let now = Temporal.Instant.from(start);
    for (const next of expected) {
      const fires = nextRunAtForSchedule(schedule, now, localZone);
      assert.equal(fires?.toString(), Temporal.Instant.from(next).toString(), name);
      // An undefined result has already failed the assertion above; the fallback only satisfies
      // the type.
      now = fires ?? now;
    }
  }
  // A stored zone that isn't known gives no fire time instead of an error.
  assert.equal(
    nextRunAtForSchedule(daily('09:00', 'Mars/Olympus'), Temporal.Now.instant()),
    undefined,
  );
});

test('the digest comes once a day, also when clocks change', () => {
  // The third case starts at the first 02:30 of the night when Berlin's clocks go back. The second
  // 02:30, an hour later, is passed over and the next day's comes out.
  const cases: [time: string, now: string, zone: Zone, next: string][] = [
    ['08:00', '2026-03-02T08:00Z', 'UTC', '2026-03-03T08:00Z'],
    ['02:30', '2026-03-29T00:30Z', 'Europe/Berlin', '2026-03-29T01:30Z'],
    ['02:30', '2026-10-25T00:30Z', 'Europe/Berlin', '2026-10-26T01:30Z'],
    ['23:15', '2026-03-28T22:30Z', 'Europe/Berlin', '2026-03-29T21:15Z'],
  ];
  for (const [time, now, zone, next] of cases) {
    const fires = nextDailyRunAt(time, Temporal.Instant.from(now), zone);
    assert.equal(fires.toString(), Temporal.Instant.from(next).toString());
  }
});

test('a machine that names no time zone is on UTC', (t) => {
  const { TZ } = process.env;
  t.after(() => {
    // Assigning undefined to an environment variable would store the text "undefined", so an unset
    // one has to be deleted.
    if (TZ === undefined) delete process.env['TZ'];
    else process.env['TZ'] = TZ;
  });
  process.env['TZ'] = '';
  assert.equal(localTimeZone(), 'UTC');
});

test('an impossible schedule or target is refused with the reason', () => {
  const time = '09:00';
  // Times need two-digit hours below 24, zone abbreviations such as JST are refused, and a minute
  // given as text isn't converted.
  const schedules: [unknown, RegExp][] = [
    [undefined, /^schedule is required$/],
    [hourly(59.5), /^hourly\.minute must be an integer 0-59$/],
    [{ kind: 'hourly', minute: '30' }, /^hourly\.minute/],
    [daily('9:00', 'UTC'), /^Invalid time: 9:00$/],
    [daily('24:00', 'UTC'), /^Invalid time: 24:00$/],
    [{ kind: 'daily', time }, /^Invalid timezone: undefined$/],
    [daily(time, 'JST'), /^Invalid timezone: JST$/],
    [weekly(7, time, 'UTC'), /^weekly\.weekday must be 0-6$/],
    [{ kind: 'monthly' }, /^Unsupported schedule kind: monthly$/],
  ];
  for (const [schedule, message] of schedules) {
    // Given an object with a pattern, `assert.throws` tests the message against it.
    assert.throws(() => validateSchedule(schedule), { message });
  }
  const targets: [unknown, RegExp][] = [
    [null, /^target is required$/],
    [{ mode: 'reuse' }, /^Reuse target requires a projectId$/],
    [{ mode: 'keep' }, /^Unsupported routine target mode: keep$/],
  ];
  for (const [target, message] of targets) {
    assert.throws(() => validateTarget(target), { message });
  }
});
