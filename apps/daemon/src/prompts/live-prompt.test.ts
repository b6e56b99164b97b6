/*
 * Pins the exact text of a turn, separators included: first how the instruction parts are joined,
 * then how the request and its extras follow them.
 */
import assert from 'node:assert/strict';
import { test } from 'node:test';
import { composeFinalPrompt, composeLiveInstructionPrompt } from './live-prompt.ts';

test('an override has the last word, and only once', () => {
  const prompt = composeLiveInstructionPrompt({
    daemonSystemPrompt: 'Design.\n',
    runtimeToolPrompt: 'DRAW',
    clientSystemPrompt: 'Be brief.\n\nDRAW',
    finalPromptOverride: '\nDRAW\n',
  });
  // The tool prompt held nothing but the override, so once that is removed it leaves no empty
  // section or doubled rule behind.
  assert.equal(prompt, 'Design.\n\n---\n\nBe brief.\n\n---\n\nDRAW');
});

test('the request follows the instructions and names what came with it', () => {
  const turn = {
    instructions: 'Design.',
    linkedDirs: ['/code'],
    message: '',
    attachments: ['a.md', 'b.md'],
    commentHint: '\n\nCOMMENTS',
    images: ['/up/1.png', '/up/2.png'],
  };
  const rest =
    '\n\nLinked code folders (read-only reference code the user wants you to see):\n- `/code`\n\n---\n# User request\n\n(No extra typed instruction.)\n\nAttached project files: `a.md`, `b.md`\n\nCOMMENTS\n\n@/up/1.png @/up/2.png';
  assert.equal(composeFinalPrompt(turn), `# Instructions (read first)\n\nDesign.${rest}`);
  // Linked folders still get a heading when there are no instructions.
  assert.equal(composeFinalPrompt({ ...turn, instructions: '' }), `# Instructions${rest}`);
});
