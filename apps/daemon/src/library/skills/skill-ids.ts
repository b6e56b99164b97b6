/*
 * Works out which skill an id means. Lookups go through the alias map first, so an old id finds
 * the skill under its current one. The id of an example card has the form parent:key and can be
 * split again.
 */
import type { SkillRecord } from './skill-record.ts';

/** Ids that old projects still carry. */
export const SKILL_ID_ALIASES: ReadonlyMap<string, string> = new Map([
  ['editorial-collage', 'vantrel-landing'],
  ['editorial-collage-deck', 'vantrel-landing-deck'],
]);

export const resolveSkillId = (id: string): string => SKILL_ID_ALIASES.get(id) ?? id;

export function findSkillById(
  skills: readonly SkillRecord[],
  id: string | null | undefined,
): SkillRecord | undefined {
  if (!id) return undefined;
  const current = resolveSkillId(id);
  return skills.find((skill) => skill.id === current);
}

export function isSafeExampleKey(key: string): boolean {
  return /^[A-Za-z0-9_-][A-Za-z0-9._-]*$/.test(key);
}

/** The skill and the example page that a card's id names. */
export function splitDerivedSkillId(
  id: string,
): { parentId: string; childKey: string } | undefined {
  const colon = id.indexOf(':');
  const childKey = id.slice(colon + 1);
  // Keys can't hold a colon, so "deck:one" splits into deck and one, while "a:b:c" is refused.
  if (colon <= 0 || !isSafeExampleKey(childKey)) return undefined;
  return { parentId: id.slice(0, colon), childKey };
}
