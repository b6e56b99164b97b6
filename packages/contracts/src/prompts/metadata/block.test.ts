/*
 * Checks the rendered metadata block as text, from single choice lines to fenced references. Two
 * helpers cut the output down to its body or its choice lines; tests of longer sections look for
 * fragments or the exact ending of the whole block.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { renderMetadataBlock } from './block.ts';

/**
 * Five lines come before the first choice: two blank ones, the heading, the introduction and
 * another blank one.
 */
const lines = (metadata: Record<string, unknown>) =>
  renderMetadataBlock(metadata).split('\n').slice(5);
/**
 * Keeps bullets of the form "- **member**: ", which leaves out rules and other prose.
 */
const choices = (metadata: Record<string, unknown>) =>
  lines(metadata).filter((line) => /^- \*\*\w+\*\*: /.test(line));

// The cases pin how each type is read: a text "true" is no flag and a text "5" is no length, so
// both become questions, while an empty fidelity counts as chosen. An empty voice on a sound
// effect adds no line.
test('a choice is written as known or as a question, by the test of its member', () => {
  assert.equal(renderMetadataBlock(undefined), '');
  const cases: [Record<string, unknown>, string[]][] = [
    [{ kind: 'deck' }, ['kind**: deck', 'speakerNotes**: (unknown — ask: include speaker notes?)']],
    [{ kind: 'deck', speakerNotes: false }, ['kind**: deck', 'speakerNotes**: false']],
    [
      { kind: 'deck', speakerNotes: 'true' },
      ['kind**: deck', 'speakerNotes**: (unknown — ask: include speaker notes?)'],
    ],
    [
      { kind: 'prototype', platform: 'desktop', fidelity: '' },
      ['kind**: prototype', 'platform**: desktop', 'fidelity**: '],
    ],
    [
      { kind: 'video', videoModel: 'veo-3', videoLength: '5', videoAspect: null },
      [
        'kind**: video',
        'videoModel**: veo-3',
        'lengthSeconds**: (unknown — ask: 3s / 5s / 10s)',
        'aspectRatio**: (unknown — ask: 16:9, 9:16, 1:1)',
      ],
    ],
    [
      { kind: 'audio', audioKind: 'sfx', audioModel: 'audiocraft', audioDuration: 4, voice: '' },
      ['kind**: audio', 'audioKind**: sfx', 'audioModel**: audiocraft', 'durationSeconds**: 4'],
    ],
  ];
  for (const [metadata, expected] of cases) {
    assert.deepEqual(
      choices(metadata),
      expected.map((choice) => `- **${choice}`),
    );
  }
});

// The two rules are independent: one responsive target brings the contract, two targets of any
// kind bring the cross-platform rule, and "responsive" with "desktop" brings both.
test('targets decide between the responsive contract and the cross-platform rule', () => {
  const rules = (platformTargets: string[]) =>
    lines({ kind: 'deck', platformTargets }).flatMap(
      (line) => line.match(/responsive web contract|cross-platform deliverable rule/g) ?? [],
    );
  assert.deepEqual(rules(['responsive']), ['responsive web contract']);
  assert.deepEqual(rules(['iOS', 'Android']), ['cross-platform deliverable rule']);
  assert.equal(rules(['responsive', 'desktop']).length, 2);
});

test('a reference prompt is fenced safely and cut', () => {
  // Three backticks and 4093 letters make 4096 characters. Breaking the fence adds two zero-width
  // spaces, making 4098, so a cut at 4000 leaves out 98; cutting before breaking would report 96.
  const promptTemplate = {
    prompt: `\`\`\`${'x'.repeat(4093)}`,
    tags: ['neon', 'rain'],
    aspect: '1:1',
  };
  const block = renderMetadataBlock({ kind: 'image', promptTemplate });
  assert.ok(
    block.includes('### Reference prompt template — "untitled"\naspect: 1:1 · tags: neon, rain\n'),
  );
  assert.ok(block.includes('```text\n`\u200b`\u200b`xxx'));
  assert.ok(block.endsWith('xxx\n… (truncated 98 chars)\n```'));
  assert.ok(!block.includes('referenceTemplate'));
});

test('a saved template shows its files, long ones cut', () => {
  // The lengths sit on both sides of the limit: 12000 characters pass whole, and 12001 lose one
  // and gain the notice.
  const files = [
    { name: 'a.html', content: 'a'.repeat(12000) },
    { name: 'b.html', content: 'b'.repeat(12001) },
  ];
  const block = renderMetadataBlock({ kind: 'template' }, { name: 'Base', files });
  assert.ok(block.includes('### Template reference — "Base"\n'));
  assert.ok(block.includes(`#### \`a.html\`\n\`\`\`html\n${'a'.repeat(12000)}\n\`\`\`\n\n#### `));
  assert.ok(block.endsWith('b\n<!-- … truncated (1 chars omitted) -->\n```'));
});

test('mentioned plugins need an id or a title', () => {
  // A missing title falls back to the id, titles are trimmed and a blank description is left out.
  // The entry with only a description and the number are skipped.
  const contextPlugins = [{ id: 'x' }, { title: ' T ', description: ' ' }, { description: 'D' }, 7];
  assert.ok(
    renderMetadataBlock({ kind: 'deck', contextPlugins }).endsWith('snapshot.\n- x (`x`)\n- T'),
  );
});
