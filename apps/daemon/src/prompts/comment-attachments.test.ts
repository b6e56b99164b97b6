/*
 * Feeds raw request values through the normaliser and the renderer together, so the expectations
 * cover both what is kept and how it is worded. One case reads the finished text section by
 * section; the other checks which comments vanish and what that does to the numbering.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { normalizeCommentAttachments } from './comment-attachments.ts';
import { renderCommentAttachmentHint } from './comment-hint.ts';

const target = { filePath: 'index.html', elementId: 'hero', selector: '#hero', comment: 'Bigger' };
const hintFor = (input: unknown) => renderCommentAttachmentHint(normalizeCommentAttachments(input));

test('comments are told in their order, with what each kind of target needs', () => {
  // Ten usable members, two more than the hint lists. The extra `x` put before them has no
  // selector, so it isn't counted.
  const members = Array.from({ length: 10 }, (_, index) => ({
    elementId: `e${index}`,
    selector: 's',
  }));
  const hint = hintFor([
    { ...target, order: 3, selectionKind: 'pod', podMembers: [{ elementId: 'x' }, ...members] },
    {
      ...target,
      order: 2,
      selector: '',
      comment: ' ',
      intent: 'Move\n it',
      selectionKind: 'visual',
      screenshotPath: 'mark.png',
    },
    {
      ...target,
      order: 0.4,
      label: 'Hero',
      currentText: `${'x'.repeat(160)}y`,
      pagePosition: { x: 1.6, y: '2', width: 30 },
    },
  ]);
  // Sections start at a blank line followed by a number. The comment with order 0.4 comes first,
  // as that is rounded to 0 and then raised to 1.
  const [opening = '', ...comments] = hint.split(/\n\n(?=\d+\. )/);
  assert.match(opening, /^\n\n<attached-preview-comments>\nScope: [^\n]+$/);
  assert.deepEqual(comments[0]?.split('\n'), [
    '1. hero',
    'targetKind: element',
    'file: index.html',
    'label: Hero',
    'selector: #hero',
    'position: x=2, y=0, width=30, height=0',
    `currentText: ${'x'.repeat(157)}...`,
    'htmlHint: (none)',
    'comment: Bigger',
  ]);
  assert.match(
    comments[1] ?? '',
    /comment: Move it\nscreenshot: mark\.png\nmarkKind: stroke\nintent: Move it$/,
  );
  assert.match(
    comments[2] ?? '',
    /memberCount: 10\nmember\.1: e0 \| \(unlabeled\) \| s\n.*member\.8: e7 [^\n]+\n<\/attached-preview-comments>$/s,
  );
});

test('a comment that an agent could not place is left out', () => {
  const unusable = [
    null,
    { ...target, filePath: ' ' },
    { ...target, comment: '' },
    { ...target, selector: '' },
    { ...target, selectionKind: 'visual' },
  ];
  assert.equal(hintFor(unusable), '');
  // The five dropped entries still take up positions, so the sixth entry's default id ends in 6.
  assert.equal(normalizeCommentAttachments([...unusable, target])[0]?.id, 'comment-6');
});
