/*
 * Turns an untyped request into the texts and the folder slug of a skill, or throws an error whose
 * code tells the kind of refusal. Fields are read first, a missing one counting as empty, and
 * checked afterwards. The order of the checks decides which message a request with several faults
 * gets.
 */
import { recordOf, textOf } from '@vantrel/platform/records';
import { type SkillText, slugifySkillName } from './skill-markdown.ts';
import { withoutSkillRootPreamble } from './skill-root.ts';

export type SkillImportErrorCode = 'BAD_REQUEST' | 'CONFLICT' | 'NOT_FOUND' | 'INTERNAL_ERROR';

export class SkillImportError extends Error {
  readonly code: SkillImportErrorCode;
  constructor(code: SkillImportErrorCode, message: string) {
    super(message);
    this.name = 'SkillImportError';
    this.code = code;
  }
}

/** Checks what a client wants written as a skill. */
export function readSkillInput(input: unknown): SkillText & { slug: string } {
  const given = recordOf(input);
  const text = (key: string) => textOf(given[key]) ?? '';
  const name = text('name').trim();
  // Stripped before the check for an empty body, so a text of nothing but preamble is refused.
  const body = withoutSkillRootPreamble(text('body'));
  const slug = slugifySkillName(name);
  const refuse = (message: string) => new SkillImportError('BAD_REQUEST', message);
  if (!name) throw refuse('skill name required');
  if (!body.trim()) throw refuse('skill body required');
  if (!slug) throw refuse('skill name must produce a valid slug (a-z, 0-9, dash)');
  if (name.includes('\n')) throw refuse('skill name must be a single line');
  const triggers = Array.isArray(given['triggers']) ? given['triggers'] : [];
  return {
    name,
    description: text('description'),
    body,
    triggers: triggers.filter((item) => typeof item === 'string').map(oneLine),
    slug,
  };
}

/**
 * Takes the spaces around a line break along with it: "two \n lines" becomes "two lines".
 */
const oneLine = (text: string) => text.trim().replace(/\s*\n\s*/g, ' ');
