/*
 * Words the normalised comments for the agent as one tagged block: a scope line, then a numbered
 * section per comment in the order given. Within a section, the lines common to the kinds come
 * first and those of its own kind last. An empty label, text or HTML hint is spelled out rather
 * than left blank.
 */
import type { CommentAttachment } from './comment-attachments.ts';

const SHOWN_POD_MEMBERS = 8;

/** The preview comments of a turn, in words; empty without any. */
export function renderCommentAttachmentHint(attachments: readonly CommentAttachment[]): string {
  if (attachments.length === 0) return '';
  // The two empty strings make the block bring its own blank line, since `composeFinalPrompt`
  // joins it to the preceding text without a separator.
  return [
    '',
    '',
    '<attached-preview-comments>',
    'Scope: treat each attachment as the default target of the refinement. For a visual mark, inspect the screenshot and change the marked region first. Keep unrelated areas unchanged.',
    ...attachments.flatMap(linesOf),
    '</attached-preview-comments>',
  ].join('\n');
}

function linesOf(attachment: CommentAttachment): string[] {
  const { selectionKind, selector, pagePosition: at } = attachment;
  return [
    '',
    `${attachment.order}. ${attachment.elementId}`,
    `targetKind: ${selectionKind}`,
    `file: ${attachment.filePath}`,
    `label: ${attachment.label || '(unlabeled)'}`,
    ...(selectionKind === 'visual' ? [] : [`selector: ${selector}`]),
    `position: x=${at.x}, y=${at.y}, width=${at.width}, height=${at.height}`,
    `currentText: ${attachment.currentText || '(empty)'}`,
    `htmlHint: ${attachment.htmlHint || '(none)'}`,
    `comment: ${attachment.comment}`,
    ...selectionLines(attachment),
  ];
}

function selectionLines(attachment: CommentAttachment): string[] {
  switch (attachment.selectionKind) {
    case 'visual':
      // A mark's selector is optional and stands here at the end; the other kinds have theirs
      // among the common lines.
      return [
        `screenshot: ${attachment.screenshotPath}`,
        `markKind: ${attachment.markKind}`,
        `intent: ${attachment.intent}`,
        ...(attachment.selector ? [`selector: ${attachment.selector}`] : []),
      ];
    case 'pod':
      // The count can be higher than the number of lines below it: ten members give `memberCount:
      // 10`, then `member.1` to `member.8`.
      return [
        `memberCount: ${attachment.memberCount}`,
        ...attachment.podMembers
          .slice(0, SHOWN_POD_MEMBERS)
          .map(
            ({ elementId, label, selector }, index) =>
              `member.${index + 1}: ${elementId} | ${label || '(unlabeled)'} | ${selector}`,
          ),
      ];
    case 'element':
      return [];
  }
}
