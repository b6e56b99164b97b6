/*
 * Decides which settings can be stored and in what form. `withUpdate` takes the keys of an update
 * one by one and applies the matching entry of `RULES` to a copy of the settings. A cleaner
 * answers undefined for an unacceptable value, whereas null is a value to store where the setting
 * allows it. Stored files pass through the same rules as updates, laid over empty settings, so a
 * bad value on disk drops out when it is read.
 */
import { isRecord, trimmed } from '@vantrel/platform/records';
import { type AgentCliEnv, validateAgentCliEnv } from './agent-cli-env.ts';

/** The user's settings. An absent key has no value; each reader applies its own default. */
export type AppConfig = {
  onboardingCompleted?: boolean;
  agentId?: string | null;
  agentModels?: Record<string, AgentModelPreference>;
  agentCliEnv?: AgentCliEnv;
  skillId?: string | null;
  designSystemId?: string | null;
  disabledSkills?: string[];
  disabledDesignSystems?: string[];
  installationId?: string | null;
  telemetry?: TelemetryConsent;
  /** When the user decided about their privacy, in milliseconds since the epoch. */
  privacyDecisionAt?: number | null;
  orbit?: OrbitSettings;
  customInstructions?: string | null;
};

export type AgentModelPreference = { model?: string; reasoning?: string };

export type TelemetryConsent = {
  metrics?: boolean;
  content?: boolean;
  artifactManifest?: boolean;
};

/** The daily digest: `time` is HH:MM, `templateSkillId` the skill it follows. */
export type OrbitSettings = { enabled: boolean; time: string; templateSkillId?: string | null };

const CUSTOM_INSTRUCTIONS_LIMIT = 5000;
const DEFAULT_ORBIT_TIME = '08:00';
const TELEMETRY_KEYS = ['metrics', 'content', 'artifactManifest'] as const;
const AGENT_MODEL_KEYS: readonly string[] = ['model', 'reasoning'];

/**
 * `K` ties a cleaner's result to the type of its own setting, so a cleaner for another kind of
 * value does not compile.
 */
type Rule<K extends keyof AppConfig> = {
  /** The value to store; undefined when it is not acceptable. */
  clean(value: unknown): AppConfig[K];
  /** Whether an unacceptable value leaves the stored one or removes it. */
  otherwise: 'keep' | 'remove';
};

/**
 * The table is also the list of known keys, and its type demands an entry for each key of
 * `AppConfig`. With `remove`, null deletes a record such as `telemetry`, because its cleaner does
 * not accept null.
 */
const RULES: { [K in keyof Required<AppConfig>]: Rule<K> } = {
  onboardingCompleted: { clean: booleanOf, otherwise: 'keep' },
  agentId: { clean: textOrNull, otherwise: 'keep' },
  agentModels: { clean: cleanAgentModels, otherwise: 'remove' },
  agentCliEnv: { clean: validateAgentCliEnv, otherwise: 'remove' },
  skillId: { clean: textOrNull, otherwise: 'keep' },
  designSystemId: { clean: textOrNull, otherwise: 'keep' },
  disabledSkills: { clean: textList, otherwise: 'remove' },
  disabledDesignSystems: { clean: textList, otherwise: 'remove' },
  installationId: { clean: textOrNull, otherwise: 'keep' },
  telemetry: { clean: cleanTelemetry, otherwise: 'remove' },
  privacyDecisionAt: { clean: momentOrNull, otherwise: 'remove' },
  orbit: { clean: validateOrbit, otherwise: 'remove' },
  customInstructions: { clean: shortTextOrNull, otherwise: 'keep' },
};

/** The settings with an update laid over them; keys that are no settings are passed over. */
export function withUpdate(config: AppConfig, update: Record<string, unknown>): AppConfig {
  // The copy is shallow and the caller's object stays unchanged. Records are replaced, not merged:
  // `telemetry: { content: true }` laid over `{ metrics: true }` leaves only `content`.
  const result = { ...config };
  for (const [key, value] of Object.entries(update)) {
    if (isSettingsKey(key)) applyConfigValue(result, key, value);
  }
  return result;
}

function isSettingsKey(key: string): key is keyof AppConfig {
  // `in` would also accept inherited names such as `constructor`, for which there is no rule to
  // run.
  return Object.hasOwn(RULES, key);
}

function applyConfigValue<K extends keyof AppConfig>(config: AppConfig, key: K, value: unknown) {
  const rule: Rule<K> = RULES[key];
  const cleaned = rule.clean(value);
  // Null passes this test and is stored; only undefined counts as unacceptable.
  if (cleaned !== undefined) config[key] = cleaned;
  else if (rule.otherwise === 'remove') delete config[key];
}

function cleanAgentModels(value: unknown): AppConfig['agentModels'] {
  if (!isRecord(value)) return undefined;
  // Bad entries drop out singly: `{ a: {}, b: { model: 'm', x: 1 } }` keeps `a`. When none is left
  // the whole value is unacceptable, which removes the stored record.
  const entries = Object.entries(value).filter(
    (entry): entry is [string, AgentModelPreference] =>
      !isPrototypeName(entry[0]) && isModelPreference(entry[1]),
  );
  return entries.length > 0 ? Object.fromEntries(entries) : undefined;
}

function isModelPreference(value: unknown): value is AgentModelPreference {
  // An empty record passes, since `every` holds for no entries. One unknown field or one value
  // that is not text rejects the whole preference.
  return (
    isRecord(value) &&
    Object.entries(value).every(
      ([field, text]) => AGENT_MODEL_KEYS.includes(field) && typeof text === 'string',
    )
  );
}

function isPrototypeName(name: string): boolean {
  // On a plain object these names already reach inherited members, so they cannot serve as
  // ordinary keys.
  return name === '__proto__' || name === 'constructor';
}

function cleanTelemetry(value: unknown): TelemetryConsent | undefined {
  if (!isRecord(value)) return undefined;
  // Only real booleans count, so a text such as `'yes'` is not taken as consent. Other keys are
  // left out.
  const given = TELEMETRY_KEYS.filter((key) => typeof value[key] === 'boolean');
  return given.length > 0
    ? Object.fromEntries(given.map((key) => [key, value[key] === true]))
    : undefined;
}

/** Any record gives a whole schedule; `templateSkillId` only when the record names it. */
export function validateOrbit(value: unknown): OrbitSettings | undefined {
  if (!isRecord(value)) return undefined;
  const { enabled, time, templateSkillId } = value;
  // Each field falls back by itself: `{ enabled: true, time: '24:00' }` stays enabled and gets
  // 08:00. `enabled` needs a real true. A blank `templateSkillId` becomes null, which keeps
  // "cleared" distinct from "not given".
  return {
    enabled: enabled === true,
    time:
      typeof time === 'string' && /^([01]\d|2[0-3]):[0-5]\d$/.test(time)
        ? time
        : DEFAULT_ORBIT_TIME,
    ...('templateSkillId' in value ? { templateSkillId: trimmed(templateSkillId) || null } : {}),
  };
}

function booleanOf(value: unknown): boolean | undefined {
  return typeof value === 'boolean' ? value : undefined;
}

function textOrNull(value: unknown): string | null | undefined {
  return typeof value === 'string' || value === null ? value : undefined;
}

function shortTextOrNull(value: unknown): string | null | undefined {
  // Too long a text is cut, not refused: 6000 UTF-16 units become the first 5000. Null passes
  // through `textOrNull`.
  return typeof value === 'string' ? value.slice(0, CUSTOM_INSTRUCTIONS_LIMIT) : textOrNull(value);
}

function textList(value: unknown): string[] | undefined {
  // One item that is not text refuses the whole list. Order and duplicates stay, an empty list is
  // acceptable, and the array is handed on without a copy.
  return Array.isArray(value) && value.every((item) => typeof item === 'string')
    ? value
    : undefined;
}

function momentOrNull(value: unknown): number | null | undefined {
  // Zero is a valid moment; negative numbers, NaN and Infinity are not.
  const isMoment = typeof value === 'number' && Number.isFinite(value) && value >= 0;
  return isMoment || value === null ? value : undefined;
}
