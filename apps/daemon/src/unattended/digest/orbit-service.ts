import { randomUUID } from 'node:crypto';
import { atWallClock } from '@vantrel/platform/wall-clock';
import type { AppConfig } from '../../settings/app-config.ts';
import type { RunTrigger } from '../unattended-run.ts';
import { afterServed, isAfter, localTimeZone, wallTimeInstants } from '../wall-times.ts';
import { buildOrbitPrompt, buildOrbitSystemPrompt } from './prompts.ts';
import type { OrbitRunRequest, OrbitRunStart, OrbitTemplate } from './records.ts';
import { summariseRun } from './run-summary.ts';
import { type OrbitSummaryStore, readSummaryStore, writeLastSummary } from './summary-store.ts';

export interface OrbitConfig {
  enabled: boolean;
  /** Local time, HH:MM. */
  time: string;
  /** Null for a digest without a template. */
  templateSkillId: string | null;
}

export interface OrbitStatus extends OrbitSummaryStore {
  config: OrbitConfig;
  running: boolean;
  nextRunAt: string | null;
}

export type OrbitRunIds = Pick<OrbitRunStart, 'projectId' | 'agentRunId'>;
export type OrbitRunHandler = (request: OrbitRunRequest) => Promise<OrbitRunStart>;
export type OrbitTemplateResolver = (skillId: string) => Promise<OrbitTemplate | null>;

const DEFAULT_ORBIT_CONFIG: OrbitConfig = {
  enabled: false,
  time: '08:00',
  templateSkillId: 'orbit-general',
};

/** The daily digest: one timer, and never more than one run. */
export class OrbitService {
  readonly #dataDir: string;
  readonly #startAgent: OrbitRunHandler;
  readonly #findTemplate: OrbitTemplateResolver;
  #config = DEFAULT_ORBIT_CONFIG;
  #armed: { fireAt: number; cancel: () => void } | undefined;
  #lastFireAt = 0;
  #starting: Promise<OrbitRunIds> | undefined;
  #inFlight: OrbitRunIds | undefined;

  constructor(dataDir: string, startAgent: OrbitRunHandler, findTemplate: OrbitTemplateResolver) {
    this.#dataDir = dataDir;
    this.#startAgent = startAgent;
    this.#findTemplate = findTemplate;
  }

  get isWaiting(): boolean {
    return this.#armed !== undefined;
  }

  /** Takes the stored settings; a run that is going on keeps those it began with. */
  configure(settings: AppConfig['orbit']): void {
    this.#config = { ...DEFAULT_ORBIT_CONFIG, ...settings };
    this.#reschedule();
  }

  async status(): Promise<OrbitStatus> {
    // Before the summaries are read: who is told that a run is over also gets to see its summary.
    const running = Boolean(this.#starting ?? this.#inFlight);
    const store = await readSummaryStore(this.#dataDir);
    return {
      config: this.#config,
      running,
      nextRunAt: this.#armed ? new Date(this.#armed.fireAt).toISOString() : null,
      ...store,
    };
  }

  /** Gives the run that is going on, or starts one. */
  start(trigger: RunTrigger): Promise<OrbitRunIds> {
    if (this.#inFlight) return Promise.resolve(this.#inFlight);
    this.#starting ??= this.#startRun(trigger).finally(() => {
      this.#starting = undefined;
    });
    return this.#starting;
  }

  /** Finds the fire time anew, as when the local clock shows another zone. */
  rearm(): void {
    if (this.#armed) this.#reschedule();
  }

  /** No more runs by themselves; one that is going on goes on. */
  stop(): void {
    this.#armed?.cancel();
    this.#armed = undefined;
  }

  #reschedule(): void {
    this.stop();
    if (!this.#config.enabled) return;
    const next = nextDailyRunAt(this.#config.time, afterServed(this.#lastFireAt));
    this.#armed = {
      fireAt: next.epochMilliseconds,
      cancel: atWallClock(next, () => this.#fire(next.epochMilliseconds)),
    };
  }

  #fire(fireAt: number): void {
    this.#armed = undefined;
    this.#lastFireAt = fireAt;
    // The end of the run arms the next day's time.
    this.start('scheduled').catch((error: unknown) => {
      console.error('[orbit] Scheduled run failed:', error);
      if (!this.#inFlight) this.#reschedule();
    });
  }

  async #startRun(trigger: RunTrigger): Promise<OrbitRunIds> {
    const startedAt = new Date().toISOString();
    const { templateSkillId } = this.#config;
    const template = templateSkillId
      ? await this.#findTemplate(templateSkillId).catch(() => null)
      : null;
    const { projectId, agentRunId, completion } = await this.#startAgent({
      trigger,
      startedAt,
      prompt: buildOrbitPrompt(startedAt, template),
      systemPrompt: buildOrbitSystemPrompt(startedAt, template),
      template,
    });
    this.#inFlight = { projectId, agentRunId };
    const run = {
      id: `orbit-${randomUUID()}`,
      startedAt,
      trigger,
      templateSkillId: template?.id ?? templateSkillId,
    };
    void this.#recordOutcome(run, completion);
    return this.#inFlight;
  }

  async #recordOutcome(
    run: Omit<Parameters<typeof summariseRun>[0], 'completedAt'>,
    completion: OrbitRunStart['completion'],
  ): Promise<void> {
    try {
      const result = await completion;
      const completedAt = new Date().toISOString();
      await writeLastSummary(this.#dataDir, summariseRun({ ...run, completedAt }, result));
    } catch (error) {
      console.error('[orbit] Run failed:', error);
    }
    this.#inFlight = undefined;
    this.#reschedule();
  }
}

/** The next time that the local clock shows `time`; once on a day when it does so twice. */
export function nextDailyRunAt(
  time: string,
  now: Temporal.Instant,
  zone = localTimeZone(),
): Temporal.Instant {
  const today = now.toZonedDateTimeISO(zone).toPlainDate();
  const onDay = (days: number) => wallTimeInstants(today.add({ days }), time, zone)[0];
  // Yesterday's may be to come: a time skipped just before midnight comes after it.
  return [onDay(-1), onDay(0)].find((instant) => isAfter(instant, now)) ?? onDay(1);
}
