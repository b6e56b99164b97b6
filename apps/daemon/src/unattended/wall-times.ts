/** Two digits of hours, a colon, two digits of minutes. */
export function isValidWallTime(value: unknown): value is string {
  return typeof value === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(value);
}

/** Whether wall times can be found in it. */
export function isKnownTimeZone(zone: unknown): zone is string {
  if (typeof zone !== 'string') return false;
  try {
    new Intl.DateTimeFormat('en-US', { timeZone: zone });
    // Which knows fewer names: "JST", for one, is none to it.
    Temporal.Now.zonedDateTimeISO(zone);
    return true;
  } catch {
    return false;
  }
}

/** The machine's time zone of this moment; it changes when its user travels. */
export function localTimeZone(): string {
  // The runtime keeps the zone that it started in until the variable is touched.
  const { TZ } = process.env;
  if (TZ === undefined) delete process.env['TZ'];
  else process.env['TZ'] = TZ;
  const zone = Temporal.Now.timeZoneId();
  // An empty TZ, as some containers have it, names no zone; their clocks show UTC.
  return isKnownTimeZone(zone) ? zone : 'UTC';
}

/** Less is a correction, after which a time that has been served would come a second time. */
const CLOCK_WAS_WRONG_MS = 15 * 60_000;

/**
 * Runs the task whenever the machine has moved to another time zone or its clock, which was ahead,
 * is put right, and once when a time is first waited for: until then the zones, which take eight
 * megabytes, aren't looked at.
 */
export function onLocalClockChange(isWaiting: () => boolean, task: () => void): void {
  let known: string | undefined;
  let lookedAt = 0;
  setInterval(() => {
    const now = Date.now();
    const wasAhead = lookedAt - now > CLOCK_WAS_WRONG_MS;
    lookedAt = now;
    if (!isWaiting()) return;
    const zone = localTimeZone();
    if (zone === known && !wasAhead) return;
    known = zone;
    task();
  }, 60_000).unref();
}

/**
 * The moment after which to look for the next time once `served` has come: a corrected clock must not
 * bring that one again, and one that was far ahead must not hold back all until its wrong date.
 */
export function afterServed(served: number, now = Date.now()): Temporal.Instant {
  const wasWrong = served - now > CLOCK_WAS_WRONG_MS;
  return Temporal.Instant.fromEpochMilliseconds(wasWrong ? now : Math.max(now, served));
}

export const isAfter = (one: Temporal.Instant, other: Temporal.Instant): boolean =>
  Temporal.Instant.compare(one, other) > 0;

/**
 * When a day's clocks in the zone show the time: twice the same instant on most days, two instants
 * where clocks are turned back over it. A time that clocks skip comes later by what they skip.
 */
export function wallTimeInstants(
  date: Temporal.PlainDate,
  time: string,
  zone: string,
): [first: Temporal.Instant, last: Temporal.Instant] {
  const wall = date.toPlainDateTime(time);
  const last = wall.toZonedDateTime(zone, { disambiguation: 'later' });
  const first = last.toPlainDateTime().equals(wall)
    ? wall.toZonedDateTime(zone, { disambiguation: 'earlier' })
    : last;
  return [first.toInstant(), last.toInstant()];
}

/** An instant as YYYY-MM-DD HH:MM on the clock of the zone. */
export function formatLocalProjectTimestamp(
  instant: Temporal.Instant | string,
  zone = localTimeZone(),
): string {
  const local = Temporal.Instant.from(instant).toZonedDateTimeISO(zone).toPlainDateTime();
  return local.toString({ smallestUnit: 'minute' }).replace('T', ' ');
}
