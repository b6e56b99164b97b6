/*
 * Turns the untyped comment list of a request into typed attachments of three kinds, told apart by
 * `selectionKind`. A record is first read into the fields that the kinds share, then checked, and
 * then given the fields of its own kind. Bad values fall back to defaults where there is one; a
 * record that lacks something essential is dropped. What remains is sorted by order at the end.
 */
import type { ElementPosition, PodMember } from '@vantrel/contracts/projects';
import { isRecord, recordOf, trimmed } from '@vantrel/platform/records';

const MARK_KINDS = ['click', 'click+stroke', 'stroke'] as const;
export type MarkKind = (typeof MARK_KINDS)[number];

/** Something that the user marked in the preview, and what they say of it. */
export type CommentAttachment = CommentTarget &
  ({ selectionKind: 'element' } | PodSelection | VisualMark);

interface CommentTarget {
  id: string;
  /** From 1; the agent works through the comments in this order. */
  order: number;
  filePath: string;
  elementId: string;
  /** Only a visual mark may lack one. */
  selector: string;
  label: string;
  comment: string;
  currentText: string;
  pagePosition: ElementPosition;
  htmlHint: string;
  source: 'board-batch' | 'saved-comment';
}

interface PodSelection {
  selectionKind: 'pod';
  /** May exceed the members that came along. */
  memberCount: number;
  podMembers: PodMember[];
}

interface VisualMark {
  selectionKind: 'visual';
  screenshotPath: string;
  markKind: MarkKind;
  intent: string;
}

type Given = Record<string, unknown>;

/** The comments of a request, in their order; those that lack what an agent needs are left out. */
export function normalizeCommentAttachments(input: unknown): CommentAttachment[] {
  if (!Array.isArray(input)) return [];
  // Positions count dropped entries too, so a default id or order tells the place in the request.
  // Equal orders keep the request's sequence, as the sort is stable.
  return input
    .flatMap((item, index) => (isRecord(item) ? (readAttachment(item, index + 1) ?? []) : []))
    .sort((one, other) => one.order - other.order);
}

function readAttachment(given: Given, position: number): CommentAttachment | undefined {
  const { order } = given;
  // A given order is rounded and raised to at least 1: 0.4 gives 1 and 2.6 gives 3. An empty
  // comment borrows the intent, so a mark whose words stand only there passes the comment check
  // below.
  const target: CommentTarget = {
    id: trimmed(given['id']) || `comment-${position}`,
    order: isFiniteNumber(order) ? Math.max(1, Math.round(order)) : position,
    filePath: trimmed(given['filePath']),
    elementId: trimmed(given['elementId']),
    selector: trimmed(given['selector']),
    label: trimmed(given['label']),
    comment: trimmed(given['comment']) || compactString(given['intent'], 220),
    currentText: compactString(given['currentText'], 160),
    pagePosition: readPosition(given['pagePosition']),
    htmlHint: compactString(given['htmlHint'], 180),
    source: given['source'] === 'board-batch' ? 'board-batch' : 'saved-comment',
  };
  if (!target.filePath || !target.elementId || !target.comment) return undefined;
  // Visual marks return before the selector check, so they may lack a selector. Without a
  // screenshot they are dropped, even if they have one.
  if (given['selectionKind'] === 'visual') {
    const mark = readVisualMark(given);
    return mark.screenshotPath ? { ...target, ...mark } : undefined;
  }
  if (!target.selector) return undefined;
  // An absent or unfamiliar kind counts as an element.
  return given['selectionKind'] === 'pod'
    ? { ...target, ...readPod(given) }
    : { ...target, selectionKind: 'element' };
}

function readVisualMark(given: Given): VisualMark {
  // An unknown kind falls back to strokes, and the default intent below follows from that.
  const markKind = MARK_KINDS.find((kind) => kind === given['markKind']) ?? 'stroke';
  return {
    selectionKind: 'visual',
    screenshotPath: trimmed(given['screenshotPath']),
    markKind,
    intent: compactString(given['intent'], 220) || visualAnnotationIntent(markKind),
  };
}

function readPod({ podMembers: members, memberCount: count }: Given): PodSelection {
  const podMembers = normalizeAttachmentPodMembers(members);
  // Usable members outweigh the claimed count, which matters only when none are left: then 4.6
  // gives 5 and -2 gives 0.
  const memberCount = podMembers.length || Math.max(0, rounded(count));
  return { selectionKind: 'pod', memberCount, podMembers };
}

export function normalizeAttachmentPodMembers(input: unknown): PodMember[] {
  if (!Array.isArray(input)) return [];
  return input
    .filter(isRecord)
    .map((member) => ({
      elementId: trimmed(member['elementId']),
      selector: trimmed(member['selector']),
      label: trimmed(member['label']),
      text: compactString(member['text'], 160),
      position: readPosition(member['position']),
      htmlHint: compactString(member['htmlHint'], 180),
    }))
    .filter(({ elementId, selector }) => elementId && selector);
}

/** What the marks on a screenshot mean when the user doesn't say. */
export function visualAnnotationIntent(markKind: MarkKind): string {
  switch (markKind) {
    case 'click':
      return 'The blue focus box surrounds the element the user picked; change that part first.';
    case 'click+stroke':
      return 'The blue focus box and the red strokes together identify the part to change.';
    case 'stroke':
      return 'The red strokes identify the region the user wants changed.';
  }
}

function readPosition(value: unknown): ElementPosition {
  const { x, y, width, height } = recordOf(value);
  return { x: rounded(x), y: rounded(y), width: rounded(width), height: rounded(height) };
}

/**
 * Nothing is converted: the string '2' isn't a finite number, so as a coordinate it becomes 0.
 */
const isFiniteNumber = (value: unknown): value is number => Number.isFinite(value);
const rounded = (value: unknown) => (isFiniteNumber(value) ? Math.round(value) : 0);

/**
 * The limit includes the three dots: with limit 160, a text of 161 characters keeps 157, while one
 * of 160 stays whole. Whitespace is collapsed before measuring, so the result is a single line.
 */
function compactString(value: unknown, limit: number): string {
  const text = trimmed(value).replace(/\s+/g, ' ');
  return text.length > limit ? `${text.slice(0, limit - 3)}...` : text;
}
