/*
 * Defines the events of a critique panel once, as a map from event type to fields, and derives the
 * union type, the stream names and the runtime checks from it. On the way out, panelEventToSse
 * turns a typed event into a named frame. On the way in, isPanelEvent checks an unknown value
 * field by field against FIELD_CHECKS. It looks for the type inside the value, so the data of a
 * frame alone doesn't pass: the type has to be put back first.
 */
import {
  DEGRADED_REASONS,
  type DegradedReason,
  FAILED_CAUSES,
  type FailedCause,
  PANELIST_ROLES,
  PARSER_WARNING_KINDS,
  type PanelistRole,
  type ParserWarningKind,
  ROUND_DECISIONS,
  type RoundDecision,
  SHIP_STATUSES,
  type ShipStatus,
} from './critique.ts';

type PanelEventFields = {
  run_started: {
    protocolVersion: number;
    cast: PanelistRole[];
    maxRounds: number;
    threshold: number;
    scale: number;
  };
  panelist_open: { round: number; role: PanelistRole };
  panelist_dim: {
    round: number;
    role: PanelistRole;
    dimName: string;
    dimScore: number;
    dimNote: string;
  };
  panelist_must_fix: { round: number; role: PanelistRole; text: string };
  panelist_close: { round: number; role: PanelistRole; score: number };
  round_end: {
    round: number;
    composite: number;
    /** Must-fix items of the round. */
    mustFix: number;
    decision: RoundDecision;
    reason: string;
  };
  ship: {
    round: number;
    composite: number;
    status: ShipStatus;
    artifactRef: { projectId: string; artifactId: string };
    summary: string;
  };
  /** `adapter` is the agent's id. */
  degraded: { reason: DegradedReason; adapter: string };
  /** `bestRound` is 0 when no round completed. */
  interrupted: { bestRound: number; composite: number };
  failed: { cause: FailedCause };
  /** `position` is a character offset in the agent's output, 0 for the run as a whole. */
  parser_warning: { kind: ParserWarningKind; position: number };
};

export type PanelEventType = keyof PanelEventFields;

/** One event of a critique panel; `runId` is the chat run's. */
export type PanelEvent = {
  /**
   * Indexing the mapped type by its own keys turns it into a union, so testing `type` narrows the
   * rest: an event of type "failed" has a `cause`, one of type "panelist_open" has a `round` and a
   * `role`.
   */
  [Type in PanelEventType]: { type: Type; runId: string } & PanelEventFields[Type];
}[PanelEventType];

/**
 * `satisfies` refuses a name that is not an event type, but it doesn't notice a missing one. A
 * type added to PanelEventFields has to be added here by hand, or it gets no entry in
 * CRITIQUE_SSE_EVENT_NAMES and isPanelEvent refuses it.
 */
export const PANEL_EVENT_TYPE_LIST = [
  'run_started',
  'panelist_open',
  'panelist_dim',
  'panelist_must_fix',
  'panelist_close',
  'round_end',
  'ship',
  'degraded',
  'interrupted',
  'failed',
  'parser_warning',
] as const satisfies readonly PanelEventType[];

export type CritiqueSseEventName = `critique.${PanelEventType}`;

/**
 * Runs while the module loads, which works because sseName is a hoisted function declaration; as a
 * `const` arrow further down it would not exist yet.
 */
export const CRITIQUE_SSE_EVENT_NAMES: readonly CritiqueSseEventName[] =
  PANEL_EVENT_TYPE_LIST.map(sseName);

export type PanelEventFrame = {
  event: CritiqueSseEventName;
  data: { runId: string; [field: string]: unknown };
};

/** The event as the event streams carry it: its type becomes the event's name. */
export function panelEventToSse(panelEvent: PanelEvent): PanelEventFrame {
  // The type travels only in the event's name, while `runId` stays with the data: `panelist_open`
  // of round 1 becomes "critique.panelist_open" with `runId`, `round` and `role`.
  const { type, ...data } = panelEvent;
  return { event: sseName(type), data };
}

export function isPanelEvent(value: unknown): value is PanelEvent {
  if (!isFields(value)) return false;
  // Searching the list, rather than indexing FIELD_CHECKS with the raw value, keeps out inherited
  // names such as "constructor" and narrows `type` for the lookup below.
  const type = PANEL_EVENT_TYPE_LIST.find((known) => known === value['type']);
  if (!type || !isNonEmptyText(value['runId'])) return false;
  const checks: Record<string, Check> = FIELD_CHECKS[type];
  // Walks the expected fields, not those of the value: a missing field reads as undefined and
  // fails its check, while an extra field is ignored and stays on the value.
  if (!Object.entries(checks).every(([field, check]) => check(value[field]))) return false;
  // The one rule that spans two fields. Both have passed their checks as numbers by now, so
  // `Number` only satisfies the compiler. With a scale of 10, thresholds of 8 and 10 pass and 11
  // fails.
  return type !== 'run_started' || Number(value['threshold']) <= Number(value['scale']);
}

function sseName(type: PanelEventType): CritiqueSseEventName {
  return `critique.${type}`;
}

type Check = (value: unknown) => boolean;

/**
 * Arrays pass as well, but a plain one has none of the named fields read afterwards and fails
 * there.
 */
const isFields = (value: unknown): value is Record<string, unknown> =>
  typeof value === 'object' && value !== null;
const isText: Check = (value) => typeof value === 'string';
const isNonEmptyText: Check = (value) => typeof value === 'string' && value !== '';
/**
 * `Number.isFinite` refuses NaN and Infinity. Zero and fractions pass, and no upper limit is
 * checked.
 */
const isScore: Check = (value) => typeof value === 'number' && Number.isFinite(value) && value >= 0;
const isCount: Check = (value) => isScore(value) && Number.isInteger(value);
/**
 * Rounds use this check and so start at 1, which leaves 0 free to mean "no round" in `bestRound`.
 */
const isPositive: Check = (value) => isCount(value) && value !== 0;
const isOneOf =
  (words: readonly unknown[]): Check =>
  (value) =>
    words.includes(value);
const isRole = isOneOf(PANELIST_ROLES);

/**
 * The type demands a check for each field of each event, so a field added to PanelEventFields
 * doesn't compile until it has one here.
 */
const FIELD_CHECKS: { [Type in PanelEventType]: Record<keyof PanelEventFields[Type], Check> } = {
  run_started: {
    protocolVersion: isPositive,
    // An empty cast is refused, and one unknown role refuses the whole event; a role listed twice
    // passes.
    cast: (value) => Array.isArray(value) && value.length > 0 && value.every(isRole),
    maxRounds: isPositive,
    threshold: isScore,
    scale: isPositive,
  },
  panelist_open: { round: isPositive, role: isRole },
  panelist_dim: {
    round: isPositive,
    role: isRole,
    dimName: isText,
    dimScore: isScore,
    dimNote: isText,
  },
  panelist_must_fix: { round: isPositive, role: isRole, text: isText },
  panelist_close: { round: isPositive, role: isRole, score: isScore },
  round_end: {
    round: isPositive,
    composite: isScore,
    mustFix: isCount,
    decision: isOneOf(ROUND_DECISIONS),
    reason: isText,
  },
  ship: {
    round: isPositive,
    composite: isScore,
    status: isOneOf(SHIP_STATUSES),
    artifactRef: (value) =>
      isFields(value) && isNonEmptyText(value['projectId']) && isNonEmptyText(value['artifactId']),
    summary: isText,
  },
  degraded: { reason: isOneOf(DEGRADED_REASONS), adapter: isText },
  interrupted: { bestRound: isCount, composite: isScore },
  failed: { cause: isOneOf(FAILED_CAUSES) },
  parser_warning: { kind: isOneOf(PARSER_WARNING_KINDS), position: isCount },
};
