/*
 * Turns loosely typed front matter values into the settings that a skill record holds. A value
 * that doesn't fit becomes null or drops out of its list instead of raising an error, so a badly
 * written setting costs a skill no more than that setting. The functions keep no state and can be
 * called in any order.
 */
import type { FrontmatterValue } from '@vantrel/platform/front-matter';
import { trimmed } from '@vantrel/platform/records';

type Value = FrontmatterValue | undefined;

const SLUG = /^[a-z0-9][a-z0-9-]*$/;
const MAX_CATEGORY_LENGTH = 64;
const MAX_PROMPT_LENGTH = 320;
const FIRST_SENTENCE = /^.+?[.!?。！？](?:\s|$)/;

const keyword = (value: Value) => trimmed(value).toLowerCase();

export function normalizeCategory(value: Value): string | null {
  const category = keyword(value);
  // The test comes before the cut, so a slug of 70 characters is kept as its first 64.
  return SLUG.test(category) ? category.slice(0, MAX_CATEGORY_LENGTH) : null;
}

export function normalizeCraftRequires(value: Value): string[] {
  if (!Array.isArray(value)) return [];
  return [...new Set(value.map(keyword).filter((slug) => SLUG.test(slug)))];
}

export function normalizeDefaultFor(value: Value): string[] {
  if (!value) return [];
  const items = Array.isArray(value) ? value : [value];
  // Scalars become text, so [1, true] gives ['1', 'true']; nested lists and maps are dropped.
  return items.filter((item) => item === null || typeof item !== 'object').map(String);
}

/** The weight with which a skill is put forward; `true` weighs 1. */
export function normalizeFeatured(value: Value): number | null {
  if (value === true) return 1;
  // A blank string is left as it is and ends as null, since Number would make it 0.
  const weight = typeof value === 'string' && value.trim() ? Number(value) : value;
  return typeof weight === 'number' && Number.isFinite(weight) ? weight : null;
}

export function normalizeFidelity(value: Value): 'wireframe' | 'high-fidelity' | null {
  return value === 'wireframe' || value === 'high-fidelity' ? value : null;
}

export function normalizeBoolHint(value: Value): boolean | null {
  if (typeof value === 'boolean') return value;
  const word = keyword(value);
  if (['true', 'yes', '1'].includes(word)) return true;
  return ['false', 'no', '0'].includes(word) ? false : null;
}

export function normalizeCritiquePolicy(value: Value): 'required' | 'opt-in' | 'opt-out' | null {
  const policy = keyword(value);
  return policy === 'required' || policy === 'opt-in' || policy === 'opt-out' ? policy : null;
}

/** What a user could ask for to try the skill: its own example, else how it is described. */
export function derivePrompt(examplePrompt: Value, description: string): string {
  const example = trimmed(examplePrompt);
  if (example) return example;
  const text = description.trim().replace(/\s+/g, ' ');
  // The mark must be followed by a space or the end: "Version 1.5 works. More" gives "Version 1.5
  // works."
  return (FIRST_SENTENCE.exec(text)?.[0].trim() ?? text).slice(0, MAX_PROMPT_LENGTH);
}
