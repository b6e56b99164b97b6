/*
 * Settles a skill's mode, surface, platform and scenario, from its settings where they are usable
 * and otherwise from its own words. `searchText` makes the lower-case text that the patterns are
 * tried on. The mode comes first, because the surface and the platform both depend on it.
 */
import type { FrontmatterValue } from '@vantrel/platform/front-matter';
import { trimmed } from '@vantrel/platform/records';

const MODES = [
  'image',
  'video',
  'audio',
  'deck',
  'design-system',
  'template',
  'prototype',
] as const;
export type SkillMode = (typeof MODES)[number];

export const KNOWN_SURFACES = ['web', 'image', 'video', 'audio'] as const;
export type SkillSurface = (typeof KNOWN_SURFACES)[number];

type Value = FrontmatterValue | undefined;

// The first pattern that matches decides. A word boundary binds only the alternative it stands at.

const MODE_PATTERNS: readonly (readonly [SkillMode, RegExp])[] = [
  ['image', /\bimage|poster|illustration|photography|图片|海报|插画/],
  ['video', /\bvideo|motion|shortform|animation|视频|动效|短片/],
  ['audio', /\baudio|music|jingle|tts|sound|音频|音乐|配音|音效/],
  ['deck', /\bppt|deck|slide|presentation|幻灯|投影/],
  ['design-system', /\bdesign[- ]system|\bdesign\.md|\bdesign tokens/],
  ['template', /\btemplate\b/],
];

/**
 * Most of these match inside longer words too: `aspect` contains `spec` and gives `product`. Order
 * settles ties, so "a brand proposal" is `marketing`, not `sales`.
 */
const SCENARIO_PATTERNS: readonly (readonly [string, RegExp])[] = [
  ['finance', /finance|invoice|expense|budget|p&l|revenue/],
  ['hr', /\bhr\b|onboarding|payroll|employee|人事/],
  ['marketing', /marketing|campaign|brand|landing/],
  ['engineering', /runbook|incident|deploy|engineering|sre|api/],
  ['product', /spec|prd|roadmap|product manager|product team/],
  ['design', /design system|moodboard|mockup|ui kit/],
  ['sales', /sales|quote|proposal|lead/],
  ['operations', /operations|ops|logistics|inventory/],
];

const MOBILE_PATTERN = /mobile|phone|ios|android|手机|移动端/;

/** What a skill says about itself, in lower case, for settings that it leaves out. */
export function searchText(description: Value, body: string): string {
  // The patterns have no case flag and are written in lower case, so text that skips this step
  // could miss them.
  return `${textForm(description)}\n${body}`.toLowerCase();
}

function textForm(value: Value): string {
  if (Array.isArray(value)) return value.map(textForm).join(',');
  // Objects and null add nothing to the text, while numbers and booleans are searched as written.
  return value === undefined || typeof value === 'object' ? '' : String(value);
}

export function normalizeMode(value: Value, haystack: string): SkillMode {
  // The setting must match exactly. `Deck` is not a mode, so the words decide.
  return MODES.find((mode) => mode === value) ?? inferMode(haystack);
}

export function inferMode(haystack: string): SkillMode {
  return MODE_PATTERNS.find(([, pattern]) => pattern.test(haystack))?.[0] ?? 'prototype';
}

export function normalizeSurface(value: Value, mode: SkillMode): SkillSurface {
  const given = trimmed(value).toLowerCase();
  // The surface follows the mode if they share a name: `video` gives `video`, while `deck` gives
  // `web`.
  return (
    KNOWN_SURFACES.find((surface) => surface === given) ??
    KNOWN_SURFACES.find((surface) => surface === mode) ??
    'web'
  );
}

export function normalizePlatform(
  value: Value,
  mode: SkillMode,
  haystack: string,
): 'desktop' | 'mobile' | null {
  // A stated platform holds for any mode, but only prototypes have one inferred.
  if (value === 'desktop' || value === 'mobile') return value;
  if (mode !== 'prototype') return null;
  return MOBILE_PATTERN.test(haystack) ? 'mobile' : 'desktop';
}

export function normalizeScenario(value: Value, haystack: string): string {
  const given = trimmed(value).toLowerCase();
  // Any text is accepted, not just the names in the table.
  if (given) return given;
  return SCENARIO_PATTERNS.find(([, pattern]) => pattern.test(haystack))?.[0] ?? 'general';
}
