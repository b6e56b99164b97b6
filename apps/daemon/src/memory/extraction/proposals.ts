/*
 * Covers both ends of the talk with the model: it builds the text that is sent and reads entries
 * out of the answer. Reading is lenient about the wrapping and strict about each item, so an
 * unusable answer gives an empty list, not an error. The check for known entries completes it, for
 * use before writing.
 */
import type { MemoryType } from '@vantrel/contracts/protocol';
import { recordOf } from '@vantrel/platform/records';
import { isMemoryType, type MemoryEntrySummary } from '../entry.ts';
import { startOf } from './cut-text.ts';

/**
 * Applies to the user's message and the reply separately; the existing memory is not cut here.
 */
const MAX_MESSAGE_CHARS = 4000;
const MAX_PROPOSALS = 6;

export interface PayloadParts {
  userMessage: string;
  assistantMessage: string;
  /** The memory as prompts show it. */
  currentMemory: string;
}

export function renderUserPayload(parts: PayloadParts): string {
  const { userMessage, assistantMessage, currentMemory } = parts;
  // Added below only if the reply isn't blank, so the model sees no empty section.
  const reply = ['', '## Assistant reply', startOf(assistantMessage, MAX_MESSAGE_CHARS)];
  return [
    '## Existing memory',
    currentMemory.trim() ? currentMemory : '(empty)',
    '',
    '## User message',
    startOf(userMessage, MAX_MESSAGE_CHARS),
    ...(assistantMessage.trim() ? reply : []),
    '',
    'Return ONLY the JSON object described in the system prompt — no prose, no fences.',
  ].join('\n');
}

export interface ProposedEntry {
  type: MemoryType;
  name: string;
  description: string;
  body: string;
}

/** The usable proposals in a model's answer. Models wrap their JSON in fences and prose. */
export function parseEntries(answer: string): ProposedEntry[] {
  const { entries } = parseObject(withoutFence(answer.trim()));
  if (!Array.isArray(entries)) return [];
  // Cut after the unusable items are gone, so that they don't take the place of good ones.
  return entries.flatMap(readProposal).slice(0, MAX_PROPOSALS);
}

function withoutFence(text: string): string {
  if (!text.startsWith('```')) return text;
  return text
    .replace(/^```(?:json)?\s*/i, '')
    .replace(/```$/, '')
    .trim();
}

function parseObject(text: string): Record<string, unknown> {
  // Without any brace this is slice(-1, 0), an empty text, which fails to parse like other
  // non-JSON.
  const span = text.slice(text.indexOf('{'), text.lastIndexOf('}') + 1);
  // The whole text comes first; the span from the first to the last brace is tried only if that
  // doesn't parse.
  for (const json of [text, span]) {
    try {
      const value: unknown = JSON.parse(json);
      return recordOf(value);
    } catch {
      // The next form may parse; an answer without JSON proposes nothing.
    }
  }
  return {};
}

function readProposal(item: unknown): ProposedEntry[] {
  const { type, name, description, body } = recordOf(item);
  if (!isMemoryType(type) || !isFilled(name) || !isFilled(body)) return [];
  // A missing description is no reason to drop the proposal; it becomes an empty text.
  return [{ type, name, description: String(description || ''), body }];
}

const isFilled = (value: unknown): value is string =>
  typeof value === 'string' && value.trim() !== '';

/** Whether an entry of the same type and name exists. */
export function alreadyKnown(
  existing: readonly MemoryEntrySummary[],
  { type, name }: Pick<ProposedEntry, 'type' | 'name'>,
): boolean {
  // Trimmed and lower-cased on both sides: " Role" and "role " are the same name, but only within
  // one type.
  const key = name.trim().toLowerCase();
  return existing.some((entry) => entry.type === type && entry.name.trim().toLowerCase() === key);
}
